/*
 * Puts an object tree into a panel that folds, searches, sorts, can be stretched and moves between
 * two parents. Nearly all changes end in UpdateHeight, which works out folding, size and place
 * anew from the tree's rows, the parent's size and the stored settings: clicks on the title, the
 * tree's HeightChanged, and resizes caught by eventFilter. ChooseParent comes before it when the
 * parent may change. The title's checked state says whether the panel is open, and m_chosen stops
 * UpdateHeight from deciding that itself.
 */
#include "foundation/widgets/objecttree/TObjectsTreeListWidget.h"

#include <QActionGroup>
#include <QEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QToolButton>
#include <QVBoxLayout>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/PanelDrag.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/ViewPanel.h"
#include "foundation/widgets/objecttree/ObjectTree.h"

static bool LiesOverView() {
    // Without a stored choice the panel belongs to the view.
    return ReadIntegerSetting("WidgetParent", "ObjectTree", 1) != 0;
}

TObjectsTreeListWidget::TObjectsTreeListWidget(QWidget* view, ObjectTree* tree, QWidget* area, QSize free)
    : QFrame(view),
      m_title(Named(new QToolButton, "objectsTreeTitle")),
      m_search(Named(new QLineEdit, "objectsTreeSearch")),
      m_move(Named(new QToolButton, "objectsTreeMove")),
      m_options(Named(new QToolButton, "objectsTreeOptions")),
      m_tree(tree),
      m_edge(Named(new QWidget, "objectsTreeEdge")),
      m_drag(new PanelDrag(*this, *m_title)),
      m_view(view),
      m_area(area),
      m_free(free) {
    // The name must be set before it is used in the style below; it is also the key under which
    // the height is stored.
    setObjectName("ObjectsTreeListWidget");
    setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    setStyleSheet(
        ViewPanelStyle(objectName()) +
        "#treeListWidget, #objectsTreeTitle, #objectsTreeMove, #objectsTreeOptions { background: transparent; "
        "border: none; }"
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
    auto* const head = new QHBoxLayout;
    head->addWidget(m_title);
    head->addWidget(m_search, 1);
    head->addWidget(m_move);
    head->addWidget(m_options);
    column->addLayout(head);
    column->addWidget(m_tree);
    column->addWidget(m_edge);
    m_edge->setFixedHeight(adjustHeight(6));
    m_edge->setCursor(Qt::SizeVerCursor);
    // Mouse moves on the edge reach eventFilter while a button is held, since the widget doesn't
    // track the mouse otherwise.
    m_edge->installEventFilter(this);
    m_search->setPlaceholderText(tr("Search"));
    m_search->setClearButtonEnabled(true);
    m_search->installEventFilter(this);
    for (const auto& [button, text, icon] :
         {std::tuple(m_move, tr("Move to another window"), "move_parent"), {m_options, tr("Options"), "list_group"}}) {
        button->setToolTip(text);
        button->setIcon(Icon(icon));
        button->setIconSize(adjustSz({18, 18}));
        button->setFocusPolicy(Qt::NoFocus);
    }
    const auto search = [this] {
        m_chosen = true;  // what was found stays in sight
        m_tree->FindAndExpandItem(m_search->text());
    };
    // Typing changes the text and starts a new search; Return repeats the same text, which makes
    // the tree go on to the next hit.
    connect(m_search, &QLineEdit::textChanged, this, search);
    connect(m_search, &QLineEdit::returnPressed, this, search);
    connect(m_options, &QToolButton::clicked, this, &TObjectsTreeListWidget::ShowOptions);
    connect(m_move, &QToolButton::clicked, this, [this] {
        WriteIntegerSetting("WidgetParent", "ObjectTree", !LiesOverView());
        ChooseParent();
    });
    // The signal clicked comes from the user alone. The setChecked in UpdateHeight doesn't emit it
    // and so can't pass for a choice.
    connect(m_title, &QToolButton::clicked, this, [this] {
        m_chosen = true;
        UpdateHeight();
    });
    connect(m_tree, &ObjectTree::HeightChanged, this, &TObjectsTreeListWidget::UpdateHeight);
    for (QWidget* const place : {m_view, m_area})
        if (place) place->installEventFilter(this);
    // Has to come last, because it leads to UpdateHeight, which touches all the parts made above.
    ChooseParent();
}

void TObjectsTreeListWidget::ChooseParent() {
    // Some layouts don't have the view.
    const bool inView = !m_area || (LiesOverView() && m_view->isVisibleTo(m_area));
    // A new parent hides the panel; UpdateHeight shows it again if there are rows.
    setParent(inView ? m_view : m_area);
    UpdateHeight();
}

void TObjectsTreeListWidget::KeepClearOf(QWidget* toolbar) {
    // The toolbar should share the view as its parent, since UpdateHeight compares its geometry
    // with a place in the view.
    m_toolbar = toolbar;
    toolbar->installEventFilter(this);
    UpdateHeight();
}

static int LeastRows() {
    return adjustHeight(60);
}

void TObjectsTreeListWidget::UpdateHeight() {
    const QWidget& under = *parentWidget();
    const int rows = m_tree->VisibleItemsHeight(), gap = adjustWidth(8);
    setVisible(rows > 0);
    // What the view shows is in its middle; a longer list would cover it.
    if (!m_chosen) m_title->setChecked(rows < under.height() / 8);
    const bool open = m_title->isChecked();
    m_title->setArrowType(open ? Qt::DownArrow : Qt::RightArrow);
    for (QWidget* const part : std::initializer_list<QWidget*>{m_tree, m_search, m_options, m_edge})
        part->setVisible(open);
    // Without an area there is nowhere else to go, so the button stays away.
    m_move->setVisible(open && m_area);
    const int least = LeastRows(), most = std::max(under.height() - adjustHeight(80), least);
    const int wish = ReadIntegerSetting("WidgetSizes", objectName(), std::max(under.height() / 2, least));
    // At normal scale in a view 800 high with nothing stored, the wish is 400 and the most is 720:
    // rows of 120 get 120, and rows of 500 get 400 and scroll. The least of 60 lifts a small wish
    // but never adds space below fewer rows.
    m_tree->setFixedHeight(std::min({rows, std::max(wish, least), most}));
    const int wanted = open ? std::max(adjustWidth(265), 200) : adjustWidth(110);
    // In a narrow parent the panel gives way: 250 wide with gaps of 8 and nothing kept free leaves
    // 234 of the 265 wanted. The outer max keeps the width from going negative.
    setFixedWidth(std::min(wanted, std::max(under.width() - 2 * gap - m_free.width(), 0)));
    // The place below is worked out from width() and height(), so the new size must be in force
    // first.
    adjustSize();
    const bool inView = &under == m_view;
    // Folded it fits beside the toolbar and above the slider.
    const QSize free = open || under.width() < adjustWidth(460) ? m_free : QSize(0, -gap / 2);
    const int right = under.width() - width() - gap;
    // The view of space, which it has left, is at the upper left.
    QPoint place(right, under.height() - height() - gap);
    if (inView) {
        place = {right - free.width(), gap + free.height()};
        if (m_toolbar && m_toolbar->geometry().intersects({place, size()}))
            place.setY(m_toolbar->geometry().bottom() + gap);
    }
    m_drag->Place(place);
    if (inView) raise();  // over all views there may lie a page, which stays before it
}

void TObjectsTreeListWidget::Stretch(int pixels) {
    // Counts from the height now seen, not from the stored wish, so a drag takes effect at once
    // even if the wish was larger than the rows. The upper limits aren't stored; UpdateHeight
    // applies them to the parent of the moment.
    WriteIntegerSetting("WidgetSizes", objectName(), std::max(m_tree->height() + pixels, LeastRows()));
    UpdateHeight();
}

void TObjectsTreeListWidget::ShowOptions() {
    auto* const menu = new QMenu(this);
    // popup returns at once, so the menu has to outlive this method and deletes itself when
    // closed, along with the group it owns.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto* const order = new QActionGroup(menu);
    for (const auto& [text, az] : {std::pair(tr("Sort A-Z"), true), {tr("Sort Z-A"), false}}) {
        QAction* const action = order->addAction(menu->addAction(text, [this, az = az] { m_tree->SortModel(az); }));
        action->setCheckable(true);
        // Before any sorting the optional is empty and equals neither value, so neither entry is
        // checked.
        action->setChecked(m_tree->IsSortedAZ() == az);
    }
    menu->addAction(tr("Delete selected"), m_tree, &ObjectTree::DeleteSelected)
        ->setEnabled(m_tree->selectionModel()->hasSelection());
    menu->popup(m_options->mapToGlobal(QPoint(0, m_options->height())));
}

bool TObjectsTreeListWidget::eventFilter(QObject* watched, QEvent* event) {
    if (watched == m_search) {
        // After the field loses the focus, Return starts again at the first hit.
        if (event->type() == QEvent::FocusOut) m_tree->ClearStoredSearchItemText();
    } else if (watched == m_edge) {
        if (event->type() == QEvent::MouseMove)
            Stretch(static_cast<QMouseEvent*>(event)->pos().y() - m_edge->height() / 2);
    } else if (watched == m_view && (event->type() == QEvent::Show || event->type() == QEvent::Hide)) {
        ChooseParent();
    } else if ((watched == parentWidget() || watched == m_toolbar) && event->type() == QEvent::Resize) {
        UpdateHeight();
    }
    // The events are only watched and still reach their widgets.
    return QFrame::eventFilter(watched, event);
}
