/*
 * Floats a foldable list of objects in the upper right corner of its parent. UpdateHeight() alone
 * works out whether it shows, whether it is open, its size and its place. It runs once at the
 * start, then after a click on the title, a new height of the tree or a resize of the parent, so
 * the parent must not be null.
 */
#include "VexelCAD/gui/objects/TObjectsTreeListWidget.h"

#include <QEvent>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/gui/objects/TTreeListWidget.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/ViewPanel.h"

TObjectsTreeListWidget::TObjectsTreeListWidget(QWidget* parent)
    : QFrame(parent), m_title(Named(new QToolButton, "objectsTreeTitle")), m_tree(new TTreeListWidget) {
    setObjectName("ObjectsTreeListWidget");
    setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    setStyleSheet(ViewPanelStyle(objectName()) +
                  "#treeListWidget, #objectsTreeTitle { background: transparent; border: none; }"
                  "#treeListWidget { selection-background-color: rgba(128, 128, 128, 80); }"
                  "#objectsTreeTitle { font-weight: 600; text-align: left; }");
    m_title->setText(tr("Objects"));
    m_title->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_title->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_title->setFocusPolicy(Qt::NoFocus);
    m_title->setCheckable(true);
    m_title->setChecked(true);
    m_title->setArrowType(Qt::DownArrow);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(adjustWidth(6), adjustHeight(4), adjustWidth(4), adjustHeight(4));
    column->setSpacing(adjustHeight(2));
    column->addWidget(m_title);
    column->addWidget(m_tree);
    connect(m_title, &QToolButton::clicked, this, [this] {
        // A checkable button has already toggled when clicked() comes; this flag keeps
        // UpdateHeight() from overruling it.
        m_chosen = true;
        UpdateHeight();
    });
    connect(m_tree, &TTreeListWidget::HeightChanged, this, &TObjectsTreeListWidget::UpdateHeight);
    parent->installEventFilter(this);
    UpdateHeight();
}

void TObjectsTreeListWidget::UpdateHeight() {
    const QWidget& under = *parentWidget();
    const int rows = m_tree->VisibleItemsHeight(), gap = adjustWidth(8);
    setVisible(rows > 0);
    // What the view shows is in its middle; a longer list would cover it.
    if (!m_chosen) m_title->setChecked(rows < under.height() / 8);
    // In a view 800 high, a list of 99 starts open and one of 100 starts folded.
    const bool open = m_title->isChecked();
    m_title->setArrowType(open ? Qt::DownArrow : Qt::RightArrow);
    m_tree->setVisible(open);
    // In a view 800 high, a list of 600 gets 400.
    m_tree->setFixedHeight(std::min(rows, std::max(under.height() / 2, adjustHeight(60))));
    const int wanted = open ? std::max(adjustWidth(265), 200) : adjustWidth(110);
    // With a gap of 8, a view 200 wide leaves 184; the 0 keeps a tiny view from giving a negative
    // width.
    setFixedWidth(std::min(wanted, std::max(under.width() - 2 * gap, 0)));
    adjustSize();
    // width() is right only after the resizing above.
    move(under.width() - width() - gap, gap);
}

bool TObjectsTreeListWidget::eventFilter(QObject* watched, QEvent* event) {
    // The parent has its new size by now, and still gets the event.
    if (event->type() == QEvent::Resize) UpdateHeight();
    return QFrame::eventFilter(watched, event);
}
