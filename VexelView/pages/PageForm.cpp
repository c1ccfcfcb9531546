/*
 * Makes the labels, buttons and chart frames of the pages. Each function names its widget, appends
 * it to the given layout and returns it for further settings; the layout hands it to the widget it
 * is installed on, which then owns it. The looks are mostly marked by dynamic properties, which a
 * style sheet can select by.
 */
#include "VexelView/pages/PageForm.h"

#include <QBoxLayout>
#include <QGraphicsView>
#include <QLabel>
#include <QToolButton>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

namespace page {

QVBoxLayout* Column(QWidget* page, const QString& title) {
    auto* const column = new QVBoxLayout(page);
    column->setContentsMargins(12, 10, 12, 8);
    column->setSpacing(8);
    if (!title.isEmpty()) Section(column, "label", title);
    return column;
}

QLabel* Section(QBoxLayout* column, const char* name, const QString& text) {
    QLabel* const label = Text(column, name, text);
    // Text() has just marked the label as a hint, which a heading isn't.
    label->setProperty("hintText", false);
    label->setProperty("mainFrameTitleSmall", true);
    return label;
}

QLabel* Text(QBoxLayout* column, const char* name, const QString& text) {
    auto* const label = Named(new QLabel(text), name);
    label->setWordWrap(true);
    label->setProperty("hintText", true);
    column->addWidget(label);
    return label;
}

QToolButton* Button(QBoxLayout* column, const char* name, const QString& text, bool checkable) {
    auto* const button = Named(new QToolButton, name);
    button->setText(text);
    button->setCheckable(checkable);
    button->setProperty("mainButton", true);
    // A tool button takes the focus only by Tab unless told otherwise; this lets a click give it
    // too.
    button->setFocusPolicy(Qt::StrongFocus);
    button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    column->addWidget(button);
    return button;
}

QToolButton* IconButton(QBoxLayout* row, const char* name, const QString& icon, const QString& hint, bool checkable) {
    auto* const button = Named(new QToolButton, name);
    button->setIcon(ThemedIcon(icon));
    button->setIconSize(adjustSz({20, 20}));
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    button->setCheckable(checkable);
    button->setFocusPolicy(Qt::StrongFocus);
    row->addWidget(button);
    return button;
}

QGraphicsView* Chart(QBoxLayout* column, const char* name, QGraphicsScene* chart) {
    auto* const view = Named(new QGraphicsView(chart), name);
    // A view doesn't own the scene it shows. As its child, the chart is deleted along with it.
    chart->setParent(view);
    view->setFrameShape(QFrame::NoFrame);
    view->setStyleSheet("background: transparent; border: none;");
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setRenderHint(QPainter::Antialiasing);
    // Without tracking, move events come only while a button is held, and a chart couldn't follow
    // the mouse.
    view->setMouseTracking(true);
    view->scale(0.89, 0.89);  // the labels of the last teeth reach beyond the column
    // A jaw chart 218 high becomes 194 at a scale of 0.89, so it fits without scroll bars.
    view->setFixedHeight(adjustHeight(204));
    column->addWidget(view);
    return view;
}

}  // namespace page
