/*
 * Takes its size hints from the current page alone, and falls back to Qt's "no preference" values
 * when the stack is empty.
 */
#include "foundation/widgets/PageStack.h"

PageStack::PageStack(QWidget* parent) : QStackedWidget(parent) {
    // Layouts cache size hints, so a page change must make them ask again.
    connect(this, &QStackedWidget::currentChanged, this, [this] { updateGeometry(); });
}

QSize PageStack::sizeHint() const {
    return currentWidget() ? currentWidget()->sizeHint() : QSize();
}
QSize PageStack::minimumSizeHint() const {
    return currentWidget() ? currentWidget()->minimumSizeHint() : QSize();
}
bool PageStack::hasHeightForWidth() const {
    return currentWidget() && currentWidget()->hasHeightForWidth();
}
int PageStack::heightForWidth(int width) const {
    return currentWidget() ? currentWidget()->heightForWidth(width) : -1;
}
