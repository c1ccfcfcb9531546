/*
 * Keeps a tree of rows with three cells each and turns the mouse and keys into calls that derived
 * classes answer. Rebuild notes which rows are open, empties the model and lets the caller fill
 * it, with Fold putting the noted state back. ForEachObject then refreshes the rows without
 * children and works out the eyes of their parents from them. A press on an opacity bar starts a
 * fade that lasts through the moves until the release, with m_fading telling these events apart
 * from ordinary ones.
 */
#include "foundation/widgets/objecttree/ObjectTree.h"

#include <QHeaderView>
#include <QMouseEvent>
#include <QStandardItemModel>
#include <algorithm>
#include <cmath>

#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/objecttree/TTreeListWidgetDelegate.h"

ObjectTree::ObjectTree(QWidget* parent) : QTreeView(parent), m_model(new QStandardItemModel(this)) {
    setObjectName("treeListWidget");
    setModel(m_model);
    setItemDelegate(new TTreeListWidgetDelegate(this));
    setHeaderHidden(true);
    // VisibleItemsHeight relies on this, since it multiplies the height of the first row.
    setUniformRowHeights(true);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setFocusPolicy(Qt::ClickFocus);
    setFrameShape(NoFrame);
    setIndentation(adjustWidth(12));
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(this, &QTreeView::expanded, this, &ObjectTree::HeightChanged);
    connect(this, &QTreeView::collapsed, this, &ObjectTree::HeightChanged);
}

// Rows.

static QString PathOf(const QStandardItem* item) {
    // An object "Tooth" under "Teeth" gives "/Teeth/Tooth". Rows of the same name under one parent
    // share a path, and thus one remembered state.
    return item ? PathOf(item->parent()) + '/' + item->text() : QString();
}

void ObjectTree::Rebuild(const std::function<void()>& fill) {
    m_sorted.reset();
    // Just the rows present now are remembered: one that is missing from a rebuild comes back
    // later in its usual state.
    m_open.clear();
    const std::function<void(const QStandardItem*)> note = [&](const QStandardItem* parent) {
        for (int row = 0; row < parent->rowCount(); ++row)
            if (const QStandardItem* const item = parent->child(row); item->hasChildren()) {
                m_open[PathOf(item)] = isExpanded(item->index());
                note(item);
            }
    };
    // This has to come before the model is cleared, because the open state goes with the rows.
    note(m_model->invisibleRootItem());
    m_model->clear();
    // Clearing took the columns away as well, and the header can be set up below only for sections
    // that exist.
    m_model->setColumnCount(3);
    fill();
    // The eye is the last column and would otherwise take the spare width that belongs to the
    // name.
    header()->setStretchLastSection(false);
    header()->setMinimumSectionSize(1);
    header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    for (const auto& [column, width] : {std::pair(Opacity, 46), std::pair(Eye, 26)}) {
        header()->setSectionResizeMode(column, QHeaderView::Fixed);
        header()->resizeSection(column, adjustWidth(width));
    }
    emit HeightChanged();
}

QList<QStandardItem*> ObjectTree::Line(const QString& text) {
    // The cells stand in the order of Column. Update reads the opacity and eye cells of a row
    // without checking for null, so a row needs all three.
    return {new QStandardItem(text), new QStandardItem, new QStandardItem};
}

void ObjectTree::Fold(const QStandardItem& item, bool usuallyOpen) {
    // The item must already be in the model below its parents, since both its path and its index
    // depend on that.
    const auto known = m_open.find(PathOf(&item));
    setExpanded(item.index(), known == m_open.end() ? usuallyOpen : known->second);
}

void ObjectTree::Select(const QModelIndex& row) {
    // Adds to the selection; whoever wants this row alone clears the selection first.
    selectionModel()->select(row, QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

void ObjectTree::SetEye(QStandardItem& eye, bool shown) {
    eye.setData(shown ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
}

void ObjectTree::SetOpacity(QStandardItem& cell, double opacity) {
    cell.setData(opacity, OpacityValue);
    // Rounded because products may fall just short: 0.29 * 100 is slightly less than 29 and would
    // be cut to 28.
    cell.setToolTip(tr("Opacity: %1 %").arg(std::lround(opacity * 100)));
}

void ObjectTree::SetMark(QStandardItem& name, const QString& icon) {
    name.setData(icon, Mark);
}

void ObjectTree::ForEachObject(const Cells& update) {
    Update(m_model->invisibleRootItem(), update);
}

std::pair<int, int> ObjectTree::Update(QStandardItem* parent, const Cells& update) {
    int shown = 0, all = 0;
    for (int row = 0; row < parent->rowCount(); ++row) {
        QStandardItem &name = *parent->child(row), &eye = *parent->child(row, Eye);
        if (name.hasChildren()) {
            const auto [own, of] = Update(&name, update);
            // With 2 of 3 objects shown the eye is partly checked, with 0 unchecked, with 3
            // checked. A row gets here only with children, so the total is never 0.
            const Qt::CheckState state = own == 0 ? Qt::Unchecked : own == of ? Qt::Checked : Qt::PartiallyChecked;
            eye.setData(state, Qt::CheckStateRole);
            shown += own, all += of;
        } else {
            // The callback must have set the eye when it returns, as the next line counts it. A
            // row without children is taken for an object, whatever it stands for.
            update(name, *parent->child(row, Opacity), eye);
            shown += eye.checkState() == Qt::Checked;
            ++all;
        }
    }
    return {shown, all};
}

int ObjectTree::CountOpenRows(const QStandardItem* parent) const {
    int rows = parent->rowCount();
    for (int row = 0; row < parent->rowCount(); ++row)
        if (isExpanded(parent->child(row)->index())) rows += CountOpenRows(parent->child(row));
    // Two kinds, the first open with 3 objects and the second folded, make 2 + 3 = 5 rows.
    return rows;
}

int ObjectTree::VisibleItemsHeight() const {
    const int rows = CountOpenRows(m_model->invisibleRootItem());
    return rows == 0 ? 0 : rows * sizeHintForRow(0);
}

// Finding and sorting.

void ObjectTree::FindAndExpandItem(const QString& text) {
    const bool again = text == m_searched;
    m_searched = text;
    collapseAll();
    if (text.isEmpty()) return;
    const QList<QStandardItem*> found = m_model->findItems(text, Qt::MatchContains | Qt::MatchRecursive);
    if (found.isEmpty()) return;
    for (const QStandardItem* const item : found)
        for (QModelIndex row = item->index(); row.isValid(); row = row.parent()) expand(row);
    // Three hits are visited as 0, 1, 2, 0. The remainder also keeps the number in range when
    // there are fewer hits than last time.
    m_match = again ? (m_match + 1) % found.size() : 0;
    const QModelIndex row = found[m_match]->index();
    selectionModel()->clear();
    Select(row);
    scrollTo(row);
}

void ObjectTree::SortModel(bool az) {
    m_sorted = az;
    m_model->sort(Name, az ? Qt::AscendingOrder : Qt::DescendingOrder);
}

// The user's changes.

void ObjectTree::keyPressEvent(QKeyEvent* event) {
    event->key() == Qt::Key_Delete ? DeleteSelected() : QTreeView::keyPressEvent(event);
}

double ObjectTree::OpacityAt(int x) const {
    // The margin is the one the delegate paints with, so the value follows the painted bar under
    // the pointer.
    const double left = columnViewportPosition(Opacity) + TTreeListWidgetDelegate::BarMargin();
    const double width = columnWidth(Opacity) - 2 * TTreeListWidgetDelegate::BarMargin();
    // Snaps to steps of 0.05 and never gives less than that. For a bar from 204 that is 38 wide, x
    // = 210 gives 0.158 and so 0.15; a pointer beyond either end gives 0.05 or 1.
    return std::round(std::clamp((x - left) / width, 0.05, 1.) * 20) / 20;
}

void ObjectTree::mousePressEvent(QMouseEvent* event) {
    const QModelIndex index = indexAt(event->pos());
    // A right press ends here and leaves the selection alone; its menu comes with the release.
    if (event->button() != Qt::LeftButton || !index.isValid()) return;
    if (index.column() == Eye) return ToggleVisibility(index);
    if (!index.data(OpacityValue).isValid()) return QTreeView::mousePressEvent(event);
    m_fading = true;
    BeginFade(index);
    // A click without a drag sets the opacity too. The base class isn't told of the press, so
    // fading doesn't change the selection.
    Fade(OpacityAt(event->x()));
}

void ObjectTree::mouseMoveEvent(QMouseEvent* event) {
    m_fading ? Fade(OpacityAt(event->x())) : QTreeView::mouseMoveEvent(event);
}

void ObjectTree::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::RightButton)
        return ShowMenu(indexAt(event->pos()).siblingAtColumn(Name), event->globalPos());
    // Reads and clears the flag in one go, so a fade is ended once and other releases go to the
    // base class.
    if (!std::exchange(m_fading, false)) return QTreeView::mouseReleaseEvent(event);
    EndFade();
}
