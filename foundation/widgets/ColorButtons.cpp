/*
 * Offers buttons that show a colour and open QColorDialog to change it. QColorPushButton follows
 * the dialog live: each colour browsed there passes through OnCurrentColorChanged into SetColor
 * and out as currentColorChanged, which QColorSelector forwards. TColorButton waits for the
 * dialog's final answer and then emits clicked.
 */
#include "foundation/widgets/ColorButtons.h"

#include <QColorDialog>
#include <QGridLayout>
#include <QKeyEvent>
#include <QPainter>

#include "foundation/widgets/IconColouring.h"

namespace {

/// The keys that open a dialog; others move the focus or belong to the window.
bool IsOpening(const QKeyEvent* event) {
    return event->key() == Qt::Key_Space || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
}

}  // namespace

QColorPushButton::QColorPushButton(QWidget* parent) : QPushButton(parent) {}

void QColorPushButton::SetMargin(const int& pixels) {
    margin = pixels;
    update();
}

void QColorPushButton::SetRadius(const int& pixels) {
    radius = pixels;
    update();
}

void QColorPushButton::SetColor(const QColor& newColor, bool) {
    color = newColor;
    update();
}

void QColorPushButton::OnCurrentColorChanged(const QColor& newColor) {
    SetColor(newColor);
    emit currentColorChanged(color);
}

void QColorPushButton::Choose() {
    QColorDialog dialog(color);
    dialog.setWindowIcon(GetIcon("color--pencil"));
    connect(&dialog, &QColorDialog::currentColorChanged, this, &QColorPushButton::OnCurrentColorChanged);
    dialog.exec();
}

// The base class isn't called, so the press neither lowers the button nor leads to clicked;
// listeners have currentColorChanged.
void QColorPushButton::mousePressEvent(QMouseEvent*) {
    Choose();
}

void QColorPushButton::keyPressEvent(QKeyEvent* event) {
    if (IsOpening(event))
        Choose();
    else
        QPushButton::keyPressEvent(event);
}

void QColorPushButton::paintEvent(QPaintEvent* event) {
    QPushButton::paintEvent(event);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // A disabled button is painted grey, while the stored colour stays as it was.
    painter.setBrush(isEnabled() ? color : QColor(Qt::lightGray));
    painter.setPen(QPen(isEnabled() ? QColor(25, 25, 25) : QColor(Qt::darkGray), 0.5, Qt::SolidLine, Qt::SquareCap,
                        Qt::BevelJoin));
    // Each side moves inwards by the margin: with the default 5, a button of 30 by 30 gets a
    // swatch of 20 by 20.
    painter.drawRoundedRect(rect().adjusted(margin, margin, -margin, -margin), radius, radius);
}

QColorSelector::QColorSelector(QWidget* parent) : QFrame(parent), button(new QColorPushButton(this)) {
    auto* const layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(button, 0, 0, Qt::AlignLeft);
    button->setFixedWidth(30);
    connect(button, &QColorPushButton::currentColorChanged, this, &QColorSelector::currentColorChanged);
}

void TColorButton::setColor(QColor newColor) {
    // A cancelled dialog returns an invalid colour, so this check keeps the old swatch and colour.
    if (!newColor.isValid()) return;
    QPixmap swatch(16, 16);
    swatch.fill(newColor);
    setIcon(swatch);
    current = newColor;
}

void TColorButton::Choose() {
    setColor(QColorDialog::getColor(Qt::white));
    // Comes after a cancelled dialog too; color() is then unchanged.
    emit clicked(false);
}

void TColorButton::mousePressEvent(QMouseEvent* event) {
    QPushButton::mousePressEvent(event);
    Choose();
    // The modal dialog can swallow the mouse release, and the button would then stay down.
    setDown(false);
}

void TColorButton::keyPressEvent(QKeyEvent* event) {
    QPushButton::keyPressEvent(event);
    if (IsOpening(event)) Choose();
}
