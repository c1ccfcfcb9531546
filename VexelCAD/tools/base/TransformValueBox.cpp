/*
 * A number box that opens over its parent near a given place and takes the focus. Enter hands a
 * value other than zero to the callback; Escape or loss of focus closes the box without calling
 * it. It deletes itself, so it must be created with new.
 */
#include "VexelCAD/tools/base/TransformValueBox.h"

#include <QKeyEvent>
#include <algorithm>

#include "foundation/widgets/ScreenScale.h"

TransformValueBox::TransformValueBox(QWidget* parent, QPoint place, const QString& unit,
                                     std::function<void(double)> accept)
    : NumberBox(parent), m_accept(std::move(accept)) {
    setObjectName("transformValue");
    setRange(-10000, 10000);
    setDecimals(2);
    setSuffix(' ' + unit);
    setFixedWidth(adjustWidth(110));
    adjustSize();
    const QPoint beside = place + QPoint(adjustWidth(15), adjustHeight(10));
    // Keeps the box inside the parent: 110 wide at 250 in a parent of 300, it moves to 190. The
    // inner max keeps the upper bound from going below 0 when the parent is smaller than the box.
    move(std::clamp(beside.x(), 0, std::max(parent->width() - width(), 0)),
         std::clamp(beside.y(), 0, std::max(parent->height() - height(), 0)));
    show();
    setFocus();
    selectAll();
}

bool TransformValueBox::event(QEvent* event) {
    // The view has shortcuts of its own.
    if (event->type() == QEvent::ShortcutOverride) event->accept();
    return NumberBox::event(event);
}

void TransformValueBox::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) return Close();
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return NumberBox::keyPressEvent(event);
    // Turns text that is still being typed into value().
    interpretText();
    if (value() == 0) return;
    // Copied, and the box closed first, so that nothing here needs the box once the callback runs.
    const auto accept = m_accept;
    const double entered = value();
    Close();
    accept(entered);
}

void TransformValueBox::focusOutEvent(QFocusEvent* event) {
    NumberBox::focusOutEvent(event);
    Close();
}

void TransformValueBox::Close() {
    // Hiding can take the focus away and so lead here again; a repeated deleteLater still deletes
    // only once.
    hide();
    deleteLater();
}
