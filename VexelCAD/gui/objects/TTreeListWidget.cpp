#include "VexelCAD/gui/objects/TTreeListWidget.h"

#include <QHeaderView>
#include <QMenu>
#include <QMouseEvent>
#include <QStandardItemModel>
#include <QThread>
#include <algorithm>
#include <functional>
#include <map>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/gui/objects/TTreeListWidgetDelegate.h"
#include "VexelCAD/views/menu/MeasureMenu.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "foundation/widgets/ScreenScale.h"

using Number = xVisualObjectNumberUndo;

TTreeListWidget::TTreeListWidget(QWidget* parent) : QTreeView(parent), m_model(new QStandardItemModel(this)) {
    setObjectName("treeListWidget");
    setModel(m_model);
    setItemDelegate(new TTreeListWidgetDelegate(this));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setFocusPolicy(Qt::ClickFocus);
    setFrameShape(NoFrame);
    setIndentation(adjustWidth(12));
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(this, &QTreeView::expanded, this, &TTreeListWidget::HeightChanged);
    connect(this, &QTreeView::collapsed, this, &TTreeListWidget::HeightChanged);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    xDocument::GetDocumentState()->xReconstructionNameChangeEventSource::Register(this);
    xDocument::GetDocumentState()->RegisterLambda(this, [this](void*, xMeasures::Event event) {
        if (event != xMeasures::Event::Completed) OnObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    });
    LoadObjects();
}

TTreeListWidget::~TTreeListWidget() {
    const auto& state = xDocument::GetDocumentState();
    if (!state) return;
    state->xObjectsChangeEventSource::Unregister(this);
    state->xReconstructionNameChangeEventSource::Unregister(this);
    state->UnregisterLambda(this);
}

/// What the row stands for, or -1. Files may number from 0.
static int NumberOf(const QVariant& stored) {
    return stored.isValid() ? stored.toInt() : -1;
}

// Following the document.

/// Many changes come in one go, some of them from a worker.
void TTreeListWidget::Later(void (TTreeListWidget::*update)()) {
    dispatch([this, update] { (this->*update)(); });
}

void TTreeListWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    if (std::exchange(m_waiting, true)) return;
    Later(&TTreeListWidget::LoadObjects);
}

void TTreeListWidget::OnObjectGroupsChange(IxObjectsChangeEvent* sender) {
    OnObjectsChange(sender, TVisualObjectEvent::Changed, -1);
}

void TTreeListWidget::OnReconstructionNameChange(IxReconstructionNameChangeEvent*, xReconstructionBase*) {
    OnObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
}

void TTreeListWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) {
    if (property != TVisualObjectProperty::Mesh) Later(&TTreeListWidget::UpdateCheckStates);
}

void TTreeListWidget::LoadObjects() {
    m_waiting = false;
    m_sorted.reset();
    std::map<QString, bool> open;
    const std::function<void(const QStandardItem*, const QString&)> note = [&](const QStandardItem* parent,
                                                                               const QString& path) {
        for (int row = 0; row < parent->rowCount(); ++row)
            if (const QStandardItem* const item = parent->child(row); item->hasChildren()) {
                open[path + item->text()] = isExpanded(item->index());
                note(item, path + item->text() + '/');
            }
    };
    note(m_model->invisibleRootItem(), {});
    const std::vector<xVisualObject*> selected = SelectedObjects();
    m_model->clear();
    m_model->setColumnCount(3);
    const auto line = [](const QString& text, int id) {
        QList<QStandardItem*> cells{new QStandardItem(text), new QStandardItem, new QStandardItem};
        for (QStandardItem* const cell : cells) cell->setData(id, ObjectId);
        return cells;
    };
    const auto fold = [&](const QStandardItem& item, const QString& path, bool usually) {
        const auto known = open.find(path + item.text());
        setExpanded(item.index(), known == open.end() ? usually : known->second);
    };
    if (const xDocument* const document = xDocument::GetInstance()) {
        const auto groups = document->GetObjectGroups();
        const auto isWorkflow = [](const auto& group) {
            return group->reconstruction &&
                   std::ranges::any_of(group->groups, [](const auto& kind) { return !kind.hidden; });
        };
        const bool several = std::ranges::count_if(groups, isWorkflow) > 1;
        for (const auto& group : groups) {
            QStandardItem* parent = m_model->invisibleRootItem();
            QString path;
            if (several && isWorkflow(group)) {
                const auto node = line(group->reconstruction->GetName(), -1);
                parent->appendRow(node);
                parent = node.front();
                path = parent->text() + '/';
            }
            for (const xObjectsSubGroup& kind : group->groups) {
                if (kind.hidden) continue;
                const auto heading = line(kind.name, -1);
                parent->appendRow(heading);
                for (const xVisualObject* const object : kind.objects) {
                    const auto row = line(object->GetDisplayText(), object->GetId());
                    heading.front()->appendRow(row);
                    if (std::ranges::find(selected, object) != selected.end())
                        selectionModel()->select(row.front()->index(),
                                                 QItemSelectionModel::Select | QItemSelectionModel::Rows);
                }
                fold(*heading.front(), path, true);
            }
            if (!path.isEmpty()) fold(*parent, {}, group->reconstruction == document->GetActiveReconstruction());
        }
        if (!xMeasures::GetAll().empty()) {
            const auto heading = line(tr("Measurements"), -1);
            m_model->appendRow(heading);
            for (const xMeasure& measure : xMeasures::GetAll()) {
                const auto row = line(measure.name, -1);
                for (QStandardItem* const cell : row) cell->setData(measure.id, MeasureId);
                heading.front()->appendRow(row);
            }
            fold(*heading.front(), {}, false);
        }
    }
    header()->setStretchLastSection(false);
    header()->setMinimumSectionSize(1);
    header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    for (const auto& [column, width] : {std::pair(Opacity, 46), std::pair(Eye, 26)}) {
        header()->setSectionResizeMode(column, QHeaderView::Fixed);
        header()->resizeSection(column, adjustWidth(width));
    }
    UpdateCheckStates();
    emit HeightChanged();
}

void TTreeListWidget::UpdateCheckStates() {
    if (xDocument::GetInstance()) UpdateRows(m_model->invisibleRootItem());
}

std::pair<int, int> TTreeListWidget::UpdateRows(QStandardItem* parent) const {
    int shown = 0, all = 0;
    for (int row = 0; row < parent->rowCount(); ++row) {
        QStandardItem* const name = parent->child(row);
        if (name->hasChildren()) {
            const auto [own, of] = UpdateRows(name);
            parent->child(row, Eye)->setData(own == 0    ? Qt::Unchecked
                                             : own == of ? Qt::Checked
                                                         : Qt::PartiallyChecked,
                                             Qt::CheckStateRole);
            shown += own, all += of;
            continue;
        }
        ++all;
        if (const xMeasure* const measure = xMeasures::Find(NumberOf(name->data(MeasureId)))) {
            name->setData(measure->color.GetQColor(), Qt::DecorationRole);
            parent->child(row, Eye)->setData(measure->visible ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
            shown += measure->visible;
            continue;
        }
        const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(name->data(ObjectId).toInt());
        if (!object) continue;  // its removal is being told
        name->setText(object->GetDisplayText());
        name->setToolTip(object->GetDisplayText());
        name->setData(object->GetColor().GetQColor(), Qt::DecorationRole);
        parent->child(row, Opacity)->setData(object->GetOpacity(), OpacityValue);
        parent->child(row, Opacity)
            ->setToolTip(tr("Opacity: %1 %").arg(static_cast<int>(object->GetOpacity() * 100 + 0.5)));
        parent->child(row, Eye)->setData(object->GetVisibility() ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
        shown += object->GetVisibility();
    }
    return {shown, all};
}

int TTreeListWidget::CountOpenRows(const QStandardItem* parent) const {
    int rows = parent->rowCount();
    for (int row = 0; row < parent->rowCount(); ++row)
        if (isExpanded(parent->child(row)->index())) rows += CountOpenRows(parent->child(row));
    return rows;
}

int TTreeListWidget::VisibleItemsHeight() const {
    const int rows = CountOpenRows(m_model->invisibleRootItem());
    return rows == 0 ? 0 : rows * sizeHintForRow(0);
}

// Finding and sorting.

void TTreeListWidget::FindAndExpandItem(const QString& text) {
    const bool again = text == m_searched;
    m_searched = text;
    collapseAll();
    if (text.isEmpty()) return;
    const QList<QStandardItem*> found = m_model->findItems(text, Qt::MatchContains | Qt::MatchRecursive);
    if (found.isEmpty()) return;
    for (const QStandardItem* const item : found)
        for (QModelIndex row = item->index(); row.isValid(); row = row.parent()) expand(row);
    m_match = again ? (m_match + 1) % found.size() : 0;
    const QModelIndex row = found[m_match]->index();
    selectionModel()->select(row, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    scrollTo(row);
}

void TTreeListWidget::SortModel(bool az) {
    m_sorted = az;
    m_model->sort(Name, az ? Qt::AscendingOrder : Qt::DescendingOrder);
}

// The user's changes.

std::vector<int> TTreeListWidget::NumbersOf(const QModelIndex& row, Role role) const {
    std::vector<int> numbers;
    const std::function<void(const QModelIndex&)> add = [&](const QModelIndex& index) {
        if (const int number = NumberOf(index.data(role)); number >= 0) numbers.push_back(number);
        for (int child = 0; child < m_model->rowCount(index); ++child) add(m_model->index(child, Name, index));
    };
    add(row.siblingAtColumn(Name));
    return numbers;
}

std::vector<xVisualObject*> TTreeListWidget::ObjectsOf(const QModelIndex& row) const {
    std::vector<xVisualObject*> objects;
    for (const int number : NumbersOf(row, ObjectId))
        if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(number))
            objects.push_back(object);
    return objects;
}

std::vector<xVisualObject*> TTreeListWidget::SelectedObjects() const {
    std::vector<xVisualObject*> objects;
    if (!xDocument::GetInstance()) return objects;
    for (const QModelIndex& row : selectionModel()->selectedRows())
        for (xVisualObject* const object : ObjectsOf(row))
            if (std::ranges::find(objects, object) == objects.end()) objects.push_back(object);
    return objects;
}

void TTreeListWidget::keyPressEvent(QKeyEvent* event) {
    event->key() == Qt::Key_Delete ? DeleteSelected() : QTreeView::keyPressEvent(event);
}

void TTreeListWidget::DeleteSelected() {
    std::vector<int> measures;
    for (const QModelIndex& row : selectionModel()->selectedRows())
        for (const int measure : NumbersOf(row, MeasureId)) measures.push_back(measure);
    objectcommands::Remove(SelectedObjects());
    RemoveMeasures(measures);
}

void TTreeListWidget::ToggleVisibility(const QModelIndex& row) {
    const bool together = NumberOf(row.data(ObjectId)) >= 0 && selectionModel()->isSelected(row);
    const std::vector<xVisualObject*> objects = together ? SelectedObjects() : ObjectsOf(row);
    const bool show = row.siblingAtColumn(Eye).data(Qt::CheckStateRole).toInt() != Qt::Checked;
    const QString name = show ? tr("Show") : tr("Hide");
    if (const std::vector<int> measures = NumbersOf(row, MeasureId); !measures.empty()) {
        std::vector<xMeasure> all = xMeasures::GetAll();
        for (xMeasure& measure : all)
            if (std::ranges::count(measures, measure.id)) measure.visible = show;
        return xMeasures::Change(std::move(all), xMeasures::Event::Visibility, name);
    }
    xUndoManager* const history = xDocument::GetUndoManager().get();
    const xUndoStep step(history, name);
    for (xVisualObject* const object : objects)
        if (object->GetVisibility() != show)
            history->Add(object, std::make_unique<xVisualObjectVisibleUndo>(object, show, nullptr));
}

double TTreeListWidget::OpacityAt(int x) const {
    const double left = columnViewportPosition(Opacity) + TTreeListWidgetDelegate::BarMargin();
    const double width = columnWidth(Opacity) - 2 * TTreeListWidgetDelegate::BarMargin();
    return std::round(std::clamp((x - left) / width, 0.05, 1.) * 20) / 20;
}

void TTreeListWidget::mousePressEvent(QMouseEvent* event) {
    const QModelIndex index = indexAt(event->pos());
    if (event->button() != Qt::LeftButton || !index.isValid()) return;
    if (index.column() == Eye) return ToggleVisibility(index);
    const int id = index.data(ObjectId).toInt();
    const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id);
    if (index.column() != Opacity || !object) return QTreeView::mousePressEvent(event);
    m_dragged = id;
    m_opacityBefore = object->GetOpacity();
    mouseMoveEvent(event);
}

void TTreeListWidget::mouseMoveEvent(QMouseEvent* event) {
    xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(m_dragged);
    if (!object) return QTreeView::mouseMoveEvent(event);
    object->SetOpacity(OpacityAt(event->x()), true);
    UpdateCheckStates();
}

/// Of one, or of all together. False for other rows.
bool TTreeListWidget::ShowMenuOfMeasures(const QModelIndex& row, QPoint place) {
    const std::vector<int> measures = NumbersOf(row, MeasureId);
    if (!measures.empty() && row.data(MeasureId).isValid()) {
        ShowMeasureMenu(measures.front(), place, this);
    } else if (!measures.empty()) {
        auto* const menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->addAction(tr("Remove"), [measures] { RemoveMeasures(measures); });
        menu->popup(place);
    }
    return !measures.empty();
}

/// The whole drag is one step.
void TTreeListWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::RightButton) {
        const QModelIndex row = indexAt(event->pos()).siblingAtColumn(Name);
        if (ShowMenuOfMeasures(row, event->globalPos())) return;
        std::vector<xVisualObject*> objects = ObjectsOf(row);
        if (selectionModel()->isSelected(row))
            for (xVisualObject* const other : SelectedObjects())
                if (std::ranges::find(objects, other) == objects.end()) objects.push_back(other);
        return ShowObjectMenu(objects, ObjectMenuPlace::Tree, event->globalPos(), this);
    }
    xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(std::exchange(m_dragged, -1));
    if (!object) return QTreeView::mouseReleaseEvent(event);
    const double chosen = object->GetOpacity();
    if (chosen == m_opacityBefore) return;
    object->SetOpacity(m_opacityBefore, false);
    xDocument::GetUndoManager()->PushPop(object, std::make_unique<Number>(object, Number::Property::Opacity, chosen),
                                         tr("Opacity"));
    UpdateCheckStates();
}
