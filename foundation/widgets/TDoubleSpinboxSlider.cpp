/*
 * Keeps a slider and a number box on one value and arranges them with their caption. The number
 * box decides: values set from outside and moves of the slider pass through it, and its rounded
 * value is what gets reported, while the slider is asked for the range. The arrange method builds
 * the rows, at construction, on the owner's wish, or when a resize finds the caption too long.
 * While the number has the keyboard, the widget also filters the events of the whole application
 * to finish a typed number in time.
 */
#include "foundation/widgets/TDoubleSpinboxSlider.h"

#include <QApplication>
#include <QLabel>
#include <QLayout>
#include <QMouseEvent>

#include "foundation/widgets/DoubleSliders.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"

// Unscaled widths; they go through adjustWidth where they are used.
static constexpr int sliderWidth = 95, areaWidth = 260;

TDoubleSpinboxSlider::TDoubleSpinboxSlider(QWidget* parent)
    : QWidget(parent),
      mainLayout(new QVBoxLayout(this)),
      rowLayout(new QHBoxLayout),
      valueLayout(new QHBoxLayout),
      sliderArea(new QWidget(this)),
      sliderAreaLayout(new QHBoxLayout(sliderArea)),
      nameLabel(new QLabel(this)),
      unitLabel(new QLabel(this)),
      slider(new xDoubleSlider(this)),
      spinBox(new NumberBox(this)) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    sliderArea->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    nameLabel->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    // A shortcut letter in the caption moves the keyboard to the number.
    nameLabel->setBuddy(spinBox);
    nameLabel->setMinimumWidth(1);  // a long one gets a row of its own
    unitLabel->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    unitLabel->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    slider->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    spinBox->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    spinBox->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    spinBox->setButtonSymbols(QAbstractSpinBox::NoButtons);
    spinBox->setKeyboardTracking(false);
    spinBox->installEventFilter(this);
    spinBox->setStyleSheet(
        "QDoubleSpinBox { background: transparent; padding: 1px 4px; }"
        "QDoubleSpinBox:!focus:!hover { border-color: transparent; }");
    xDoubleSlider::setStyleToSlider(sliderArea, {});

    mainLayout->setContentsMargins(0, 0, 0, 0);
    mainLayout->setSpacing(0);
    valueLayout->setContentsMargins(0, 0, 0, 1);
    valueLayout->setSpacing(adjustWidth(4));
    valueLayout->addWidget(spinBox, 50);
    valueLayout->addWidget(unitLabel, 50);
    // Forced, because hasRows is already false and nothing would be arranged otherwise.
    setDoubleRowLayout(false, true);

    connect(slider, &QDoubleSlider::valueChanged, this, [this](double value) {
        // Without the blocker the box would report the change too, and valueChanged would come
        // twice. The value is read back from the box because it rounds: with two decimals 0.4567
        // is reported as 0.46.
        const QSignalBlocker blocker(spinBox);
        spinBox->setValue(value);
        emit valueChanged(spinBox->value());
    });
    connect(spinBox, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this](double value) {
        slider->setValue(value, true);
        emit valueChanged(value);
    });
    connect(slider, &xDoubleSlider::pressed, this, &TDoubleSpinboxSlider::pressed);
    connect(slider, &xDoubleSlider::released, this, &TDoubleSpinboxSlider::released);
}

/// Not every button takes the keyboard from the number when it is pressed.
bool TDoubleSpinboxSlider::eventFilter(QObject* target, QEvent* event) {
    // The filter on the application is in place only while the number has the keyboard. The one
    // installed on the box in the constructor is what sees the focus come and go.
    if (target == spinBox && event->type() == QEvent::FocusIn) qApp->installEventFilter(this);
    if (target == spinBox && event->type() == QEvent::FocusOut) qApp->removeEventFilter(this);
    if (event->type() == QEvent::MouseButtonPress && spinBox->hasFocus()) {
        const auto* const pressed = qobject_cast<QWidget*>(target);
        // A filter runs before its target, so the typed number is taken over before the pressed
        // widget acts. Presses on the box or its inner line edit are left out, as the user is
        // still editing there. Targets that are not widgets, such as windows of type QWindow, give
        // null and are skipped.
        if (pressed && pressed != spinBox && !spinBox->isAncestorOf(pressed)) spinBox->interpretText();
    }
    return QWidget::eventFilter(target, event);
}

void TDoubleSpinboxSlider::setValue(double value) {
    // The box limits and rounds the value. If that changes its number, its signal moves the slider
    // and valueChanged is emitted.
    spinBox->setValue(value);
}
double TDoubleSpinboxSlider::getValue() const {
    return spinBox->value();
}
std::pair<double, double> TDoubleSpinboxSlider::getRange() const {
    return {slider->minimum(), slider->maximum()};
}

void TDoubleSpinboxSlider::setRange(double min, double max) {
    {
        const QSignalBlocker blocker(slider);  // the number decides what a narrower range makes of the value
        slider->setRange(min, max);
    }
    // The slider must have its new range by now, because the box may answer with a changed value.
    // With 80 shown and a new range of 0 to 50, the box goes to 50, moves the slider there and
    // valueChanged(50) comes before rangeChanged.
    spinBox->setRange(min, max);
    emit rangeChanged(min, max);
}

void TDoubleSpinboxSlider::setMinimum(double min) {
    // The other end is taken from the slider. To move both ends, setRange does it in one step.
    setRange(min, slider->maximum());
}
void TDoubleSpinboxSlider::setMaximum(double max) {
    setRange(slider->minimum(), max);
}

void TDoubleSpinboxSlider::setSingleStep(double step) {
    slider->setSingleStep(step);
    spinBox->setSingleStep(step);
}

void TDoubleSpinboxSlider::setDecimals(int decimals) {
    // This also sets how finely moves of the slider are rounded.
    spinBox->setDecimals(decimals);
}
int TDoubleSpinboxSlider::getDecimals() const {
    return spinBox->decimals();
}
void TDoubleSpinboxSlider::setLabel(QString text) {
    nameLabel->setText(text);
}
QString TDoubleSpinboxSlider::getLabel() const {
    return nameLabel->text();
}
void TDoubleSpinboxSlider::setUnit(QString text) {
    unitLabel->setText(text);
}
void TDoubleSpinboxSlider::hideLabel() {
    nameLabel->hide();
}

void TDoubleSpinboxSlider::setEnabled(bool enabled) {
    QWidget::setEnabled(enabled);
}

void TDoubleSpinboxSlider::setDoubleRowLayout(bool on, bool force) {
    // wantsRows is the owner's wish and hasRows what is laid out now; they differ when a long
    // caption got its own row.
    wantsRows = on;
    if (on != hasRows || force) arrange(on);
}

bool TDoubleSpinboxSlider::isLabelTooLong() const {
    if (nameLabel->isHidden()) return false;
    const int values = valueLayout->sizeHint().width() + rowLayout->spacing() + sliderAreaLayout->spacing();
    // At scale 1, with a width of 400 and 120 for the number, unit and gaps, the room is min(280,
    // 260) = 260. The slider keeps 95 of it, so a caption wider than 165 is too long.
    const int room = std::min(width() - values, adjustWidth(areaWidth));
    return nameLabel->sizeHint().width() > room - adjustWidth(sliderWidth);
}

void TDoubleSpinboxSlider::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    const bool rows = wantsRows || isLabelTooLong();
    // Arranging can cause another resize; stopping when nothing changes ends that circle.
    if (rows == hasRows) return;
    arrange(rows);
    // While the window holds back its painting, a label that changes its parent would miss that this ends.
    QMetaObject::invokeMethod(
        nameLabel, [this] { nameLabel->setUpdatesEnabled(true); }, Qt::QueuedConnection);
}

void TDoubleSpinboxSlider::arrange(bool rows) {
    hasRows = rows;
    // Everything is taken out first, since the caption may sit in either layout and a layout must
    // leave its parent before it is added again. Removing does not delete, and on the first call
    // it finds nothing.
    sliderAreaLayout->removeWidget(nameLabel);
    sliderAreaLayout->removeWidget(slider);
    rowLayout->removeWidget(sliderArea);
    rowLayout->removeItem(valueLayout);
    mainLayout->removeWidget(nameLabel);
    mainLayout->removeItem(rowLayout);

    rowLayout->setContentsMargins(0, 0, 0, 0);
    rowLayout->setSpacing(adjustWidth(3));
    sliderArea->setMaximumWidth(adjustWidth(rows ? 230 : areaWidth));
    sliderAreaLayout->setContentsMargins(0, 0, 0, 0);
    sliderAreaLayout->setSpacing(adjustWidth(3));
    // In one row the maximum equals the minimum below, so the slider stays at 95 and the caption
    // gets the rest. With rows it can grow until the 230 of its area stop it.
    slider->setMaximumWidth(adjustWidth(rows ? 300 : sliderWidth));
    slider->setMinimumWidth(adjustWidth(sliderWidth));  // they begin below one another
    if (rows)
        mainLayout->addWidget(nameLabel);
    else
        sliderAreaLayout->addWidget(nameLabel, 40);
    sliderAreaLayout->addWidget(slider, rows ? 0 : 60);
    rowLayout->addWidget(sliderArea, 80);
    rowLayout->addLayout(valueLayout, 20);
    mainLayout->addLayout(rowLayout);
}

void TDoubleSpinboxSlider::expandSlider() {
    sliderAreaLayout->setAlignment(Qt::AlignLeft);
    // The slider may now grow to 183 instead of 95. The number expands into the place of the
    // hidden unit and is aligned to the right.
    slider->setMaximumWidth(adjustWidth(183));
    unitLabel->hide();
    spinBox->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    spinBox->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
}
