/*
 * Builds and drives a frameless progress window with a title, a bar and an optional cancel button.
 * Both constructors choose colours and window flags first, then set the pixmap, then create the
 * widgets, since each step uses the one before. Afterwards the owner calls setValue, which shows,
 * repaints or hides the window at once. A click on the button sets cancelRequested, which stops
 * further setValue calls, and the owner learns of it by IsCanceled or by the queued callback.
 */
#include "foundation/widgets/TProgressSplash.h"

#include <QLabel>
#include <QLayout>
#include <QMouseEvent>
#include <QPainter>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/ProgressLook.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/xSplitTextProgressBar.h"

TProgressSplash::TProgressSplash(QString text, QWidget* parent) {
    ConfigureWindow(parent);
    QPixmap pixmap(adjustSz({270, 64}));
    pixmap.fill(backgroundColor);
    setPixmap(pixmap);
    InitializeUi(text);
}

TProgressSplash::TProgressSplash(const QPixmap& pixmap, QWidget* parent) {
    ConfigureWindow(parent);
    setPixmap(pixmap);
    InitializeUi({});
}

// Runs before the rest of construction: the pixmap fill and the progress bar take their colours
// from here.
void TProgressSplash::ConfigureWindow(QWidget* parent) {
    backgroundColor = getRGBFromString(ReadStringSetting("ColorScheme", "ProgressBar", "41, 110, 179"));
    bandColor = getRGBFromString(ReadStringSetting("ColorScheme", "ProgressBarBand", "255, 255, 255"));
    const Qt::WindowFlags flags = Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint;
    if (!parent) {
        setWindowFlags(flags);
        return;
    }
    // The flags go along with the parent, as setParent without them would embed the splash in the
    // parent instead of leaving it a window.
    setParent(parent, flags);
    setWindowModality(Qt::WindowModal);
}

void TProgressSplash::InitializeUi(const QString& text) {
    const auto withSize = [](QWidget* widget, int height) {
        QFont font = widget->font();
        font.setWeight(QFont::Normal);
        font.setPixelSize(adjustHeight(12));
        widget->setFont(font);
        widget->setFixedHeight(adjustHeight(height));
    };
    mainLayout = new QVBoxLayout(this);
    mainLayout->setContentsMargins(adjustWidth(16), 0, adjustWidth(16), 0);
    mainLayout->setSpacing(adjustHeight(6));
    titleLabel = new QLabel(text, this);
    titleLabel->setAlignment(Qt::AlignCenter);
    withSize(titleLabel, 24);
    mainLayout->addWidget(titleLabel);
    progressBar = new xSplitTextProgressBar(backgroundColor, bandColor, this);
    progressBar->setRange(0, 100);
    progressBar->setValue(0);
    withSize(progressBar, 18);
    mainLayout->addWidget(progressBar);

    buttonLayout = new QHBoxLayout;
    buttonLayout->setSpacing(0);
    mainLayout->addLayout(buttonLayout);
    cancelButton = new TPButton(this);
    cancelButton->setObjectName("ProgressSplashCancelButton");
    cancelButton->setText(tr("Cancel"));
    cancelButton->setAutoDefault(false);
    buttonLayout->addStretch();
    buttonLayout->addWidget(cancelButton, 0, Qt::AlignVCenter);
    buttonLayout->addStretch();
    connect(cancelButton, &TPButton::clicked, this, &TProgressSplash::HandleCancelClicked);

    // Both calls use the progress bar and the cancel button, so they come after the widgets are
    // made.
    ApplyProgressStyle();
    UpdateLayout();
}

void TProgressSplash::ApplyProgressStyle() {
    setStyleSheet(progresslook::Style("QSplashScreen", backgroundColor, bandColor));
    progressBar->SetTextColors(backgroundColor, bandColor);
    progresslook::StyleCancelButton(cancelButton, backgroundColor, bandColor);
}

void TProgressSplash::UpdateLayout() {
    // At a scale of one the window is 64 + 6 = 70 high without the button and 64 + 32 = 96 with
    // it.
    setFixedSize(adjustWidth(270), adjustHeight(64) + adjustHeight(cancelEnabled ? 32 : 6));
    mainLayout->setAlignment(cancelEnabled ? Qt::Alignment() : Qt::AlignTop);
    buttonLayout->setContentsMargins(0, cancelEnabled ? adjustHeight(2) : 0, 0, cancelEnabled ? adjustHeight(5) : 0);
    cancelButton->setVisible(cancelEnabled);
}

void TProgressSplash::setTitle(QString text) {
    titleLabel->setText(text);
    raise();
}

void TProgressSplash::setSecondLine(QString text) {
    secondLineText = text;
    progressBar->SetCustomText(text);
}

void TProgressSplash::setValue(int value, bool keepAtEnd) {
    // Keeps the "Cancelling..." text in the bar and the window on screen while the work winds
    // down.
    if (cancelRequested) return;
    progressBar->setValue(value);
    progressBar->SetCustomText(secondLineText);
    // With keepAtEnd, 100 leaves the window open and 101 still hides it.
    if (value > 100 || (value == 100 && !keepAtEnd)) {
        hide();
        return;
    }
    if (!isVisible()) show();
    raise();
    // Paints now, without waiting for the event loop, which the running work may be holding up.
    // The qualified name bypasses QSplashScreen's own repaint.
    QWidget::repaint();
}

void TProgressSplash::setValueSlot(QString, double value) {
    setTitle(tr("Loading files..."));
    // Rounding down keeps 99.9 at 99, so the window doesn't hide before 100 is reached.
    setValue(static_cast<int>(std::floor(value)), false);
}

void TProgressSplash::setColor(QColor color) {
    SetProgressStyle(backgroundColor, color);
}

void TProgressSplash::SetProgressStyle(const QColor& background, const QColor& band) {
    backgroundColor = background;
    bandColor = band;
    ApplyProgressStyle();
}

void TProgressSplash::SetCancelEnabled(bool enabled) {
    if (enabled == cancelEnabled) return;
    cancelEnabled = enabled;
    // A switch in either direction clears the cancel and enables the button that
    // HandleCancelClicked disabled, so setValue works again.
    cancelRequested = false;
    cancelButton->setEnabled(true);
    UpdateLayout();
    update();
}

void TProgressSplash::HandleCancelClicked() {
    if (cancelRequested) return;
    cancelRequested = true;
    cancelButton->setEnabled(false);
    progressBar->SetCustomText(tr("Cancelling..."));
    QWidget::repaint();
    // Queued, so the callback runs after the click has been handled. If the splash is destroyed
    // before that, Qt drops the call. The callback is read when it runs, so one set after the
    // click still counts.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (cancelCallback) cancelCallback();
        },
        Qt::QueuedConnection);
}

void TProgressSplash::mousePressEvent(QMouseEvent* event) {
    // The base class isn't called because it would hide the splash on a click.
    event->accept();
}

void TProgressSplash::drawContents(QPainter* painter) {
    QLinearGradient gradient(0, 0, 0, height());
    gradient.setColorAt(0, backgroundColor.lighter(112));
    gradient.setColorAt(1, backgroundColor);
    painter->fillRect(rect(), gradient);
    QColor frame = bandColor;
    frame.setAlpha(96);
    painter->setPen(QPen(frame, 1));
    painter->setBrush(Qt::NoBrush);
    // A one pixel pen draws one pixel beyond the given width and height. At 270 wide the right
    // edge falls on column 269, still inside.
    painter->drawRect(0, 0, width() - 1, height() - 1);
}
