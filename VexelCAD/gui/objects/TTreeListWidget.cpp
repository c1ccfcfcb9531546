/*
 * Mirrors the document's objects and measurements as a tree, and turns what the user does there
 * into changes of the document. Rows carry numbers rather than pointers, so an action looks its
 * object up again and can find it gone. Events of the document go through Later() to one of two
 * updates: LoadObjects() builds the rows anew, while UpdateCheckStates() rewrites the cells of
 * those that exist. Visibility and opacity of objects are changed through the undo history.
 */
#include "VexelCAD/gui/objects/TTreeListWidget.h"

#include <QMenu>
#include <QStandardItemModel>
#include <algorithm>
#include <functional>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/views/menu/DesignMenu.h"
#include "VexelCAD/views/menu/MeasureMenu.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/menu/ObjectMenu.h"

using Number = xVisualObjectNumberUndo;

TTreeListWidget::TTreeListWidget(QWidget* parent) : ObjectTree(parent) {
    // The state is several event sources in one, so each call names the base whose Register() it
    // means.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    xDocument::GetDocumentState()->xReconstructionNameChangeEventSource::Register(this);
    // The first argument is the key by which the destructor takes the lambda off again.
    xDocument::GetDocumentState()->RegisterLambda(this, [this](void*, xMeasures::Event event) {
        if (event != xMeasures::Event::Completed) OnObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    });
    // Nothing is told about objects that were there before, so they are read once here.
    LoadObjects();
}

TTreeListWidget::~TTreeListWidget() {
    const auto& state = xDocument::GetDocumentState();
    // With the state gone there is nothing left to unregister from.
    if (!state) return;
    state->xObjectsChangeEventSource::Unregister(this);
    state->xReconstructionNameChangeEventSource::Unregister(this);
    state->UnregisterLambda(this);
}

// Following the document.

/// Many changes come in one go, some of them from a worker.
void TTreeListWidget::Later(void (TTreeListWidget::*update)()) {
    dispatch([this, update] { (this->*update)(); });
}

void TTreeListWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // Gathers a burst into one rebuild: of ten events in a row, the first finds false and queues
    // LoadObjects(), the other nine find true and return.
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
    // A row shows nothing of the mesh. Other properties keep the same rows, so no rebuild is
    // needed.
    if (property != TVisualObjectProperty::Mesh) Later(&TTreeListWidget::UpdateCheckStates);
}

void TTreeListWidget::LoadObjects() {
    // Cleared first, so a change told during the load queues another one.
    m_waiting = false;
    // Read before the rebuild, while the old rows and their selection still exist. Objects that
    // were removed drop out, as they are looked up by number.
    const std::vector<xVisualObject*> selected = SelectedObjects();
    // Both numbers go into each cell, so any column of a row can be asked. The -1 must be written:
    // a role without data reads as 0, which NumbersOf() would take for a number.
    const auto line = [](const QString& text, int object, int measure = -1) {
        const QList<QStandardItem*> cells = Line(text);
        for (QStandardItem* const cell : cells) cell->setData(object, ObjectId), cell->setData(measure, MeasureId);
        return cells;
    };
    Rebuild([&] {
        const xDocument* const document = xDocument::GetInstance();
        // Leaves the lambda only; UpdateCheckStates() still runs and makes the same test.
        if (!document) return;
        const auto groups = document->GetObjectGroups();
        // Groups that fail this get no node of their own: their headings hang directly from the
        // root.
        const auto isWorkflow = [](const auto& group) {
            return group->reconstruction &&
                   std::ranges::any_of(group->groups, [](const auto& kind) { return !kind.hidden; });
        };
        // The flag given to Fold() for a design is true if it is the only one; among several, it
        // is true for the active one.
        const bool single = std::ranges::count_if(groups, isWorkflow) == 1;
        for (const auto& group : groups) {
            QStandardItem* parent = m_model->invisibleRootItem();
            const bool named = isWorkflow(group);
            if (named) {
                const auto node = line(group->reconstruction->GetName(), -1);
                // Set on design rows alone, so ShowMenu() can tell them by whether the data is
                // valid.
                for (QStandardItem* const cell : node) cell->setData(group->reconstruction->GetId(), DesignId);
                node.front()->setToolTip(group->reconstruction->GetName());
                parent->appendRow(node);
                // Children hang from the first cell, because a Qt tree view shows only those of
                // column 0.
                parent = node.front();
            }
            for (const xObjectsSubGroup& kind : group->groups) {
                if (kind.hidden) continue;
                const auto heading = line(kind.name, -1);
                // Appended before its children, so that a row has a valid index in the model when
                // Select() needs it.
                parent->appendRow(heading);
                for (const xVisualObject* const object : kind.objects) {
                    const auto row = line(object->GetDisplayText(), object->GetId());
                    heading.front()->appendRow(row);
                    if (std::ranges::find(selected, object) != selected.end()) Select(row.front()->index());
                }
                Fold(*heading.front(), true);
            }
            if (named) Fold(*parent, single || group->reconstruction == document->GetActiveReconstruction());
        }
        if (xMeasures::GetAll().empty()) return;
        const auto heading = line(tr("Measurements"), -1);
        m_model->appendRow(heading);
        for (const xMeasure& measure : xMeasures::GetAll())
            heading.front()->appendRow(line(measure.name, -1, measure.id));
        Fold(*heading.front(), false);
    });
    // The new rows have only their text and numbers; colors, locks, opacity and eyes are filled in
    // here.
    UpdateCheckStates();
}

void TTreeListWidget::UpdateCheckStates() {
    if (!xDocument::GetInstance()) return;
    ForEachObject([](QStandardItem& name, QStandardItem& opacity, QStandardItem& eye) {
        // Measurements are tried first, since their rows have no object number to go by.
        if (const xMeasure* const measure = xMeasures::Find(name.data(MeasureId).toInt())) {
            name.setData(measure->color.GetQColor(), Qt::DecorationRole);
            return SetEye(eye, measure->visible);
        }
        const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(name.data(ObjectId).toInt());
        if (!object) return;  // its removal is being told
        name.setText(object->GetDisplayText());
        name.setToolTip(object->GetDisplayText());
        name.setData(object->GetColor().GetQColor(), Qt::DecorationRole);
        SetMark(name, object->GetLocked() ? "lock_icon_list" : QString());
        SetOpacity(opacity, object->GetOpacity());
        SetEye(eye, object->GetVisibility());
    });
}

// The user's changes.

std::vector<int> TTreeListWidget::NumbersOf(const QModelIndex& row, Role role) const {
    std::vector<int> numbers;
    // A std::function, because a lambda held by auto couldn't name itself to recurse.
    const std::function<void(const QModelIndex&)> add = [&](const QModelIndex& index) {
        if (const int number = index.data(role).toInt(); number >= 0) numbers.push_back(number);
        for (int child = 0; child < m_model->rowCount(index); ++child) add(m_model->index(child, Name, index));
    };
    // Starts at the Name column, where the children hang, so a click on the eye works too. A
    // heading over objects 4 and 7 gives {4, 7}, and the row of object 4 gives {4}.
    add(row.siblingAtColumn(Name));
    return numbers;
}

// Needs a document. Numbers whose object no longer exists are left out, so the result has no null
// pointers.
std::vector<xVisualObject*> TTreeListWidget::ObjectsOf(const QModelIndex& row) const {
    std::vector<xVisualObject*> objects;
    for (const int number : NumbersOf(row, ObjectId))
        if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(number))
            objects.push_back(object);
    return objects;
}

std::vector<xVisualObject*> TTreeListWidget::SelectedObjects() const {
    // An object is listed once even if its heading is selected along with it: a heading over 4 and
    // 7 plus the row of 4 gives two objects, not three.
    std::vector<xVisualObject*> objects;
    if (!xDocument::GetInstance()) return objects;
    for (const QModelIndex& row : selectionModel()->selectedRows())
        for (xVisualObject* const object : ObjectsOf(row))
            if (std::ranges::find(objects, object) == objects.end()) objects.push_back(object);
    return objects;
}

void TTreeListWidget::DeleteSelected() {
    // The numbers are copied out before objects are removed, so they don't depend on what becomes
    // of the rows.
    std::vector<int> measures;
    for (const QModelIndex& row : selectionModel()->selectedRows())
        for (const int measure : NumbersOf(row, MeasureId)) measures.push_back(measure);
    objectcommands::Remove(SelectedObjects());
    RemoveMeasures(measures);
}

void TTreeListWidget::ToggleVisibility(const QModelIndex& row) {
    // An object's row inside the selection stands for the whole selection. A heading, or a row
    // outside it, stands for itself and what is below it.
    const bool together = row.data(ObjectId).toInt() >= 0 && selectionModel()->isSelected(row);
    const std::vector<xVisualObject*> objects = together ? SelectedObjects() : ObjectsOf(row);
    // The clicked eye decides for all: if it is off, a mixed selection is shown as a whole, even
    // where some objects were visible already.
    const bool show = row.siblingAtColumn(Eye).data(Qt::CheckStateRole).toInt() != Qt::Checked;
    const QString name = show ? tr("Show") : tr("Hide");
    if (const std::vector<int> measures = NumbersOf(row, MeasureId); !measures.empty()) {
        // Changed in a copy and handed over as one list, so several measurements make one change.
        std::vector<xMeasure> all = xMeasures::GetAll();
        for (xMeasure& measure : all)
            if (std::ranges::count(measures, measure.id)) measure.visible = show;
        return xMeasures::Change(std::move(all), xMeasures::Event::Visibility, name);
    }
    xUndoManager* const history = xDocument::GetUndoManager().get();
    // Lives to the end of the method, so the loop's additions fall within it. Objects already in
    // the wanted state add nothing.
    const xUndoStep step(history, name);
    for (xVisualObject* const object : objects)
        if (object->GetVisibility() != show)
            history->Add(object, std::make_unique<xVisualObjectVisibleUndo>(object, show, nullptr));
}

void TTreeListWidget::BeginFade(const QModelIndex& row) {
    // A number, as the object may be removed while the user drags.
    m_dragged = row.data(ObjectId).toInt();
    if (const xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(m_dragged))
        m_opacityBefore = object->GetOpacity();
}

void TTreeListWidget::Fade(double opacity) {
    xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(m_dragged);
    if (object) object->SetOpacity(opacity, true);
    UpdateCheckStates();
}

void TTreeListWidget::EndFade() {
    // Ends the drag, whatever comes next.
    xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(std::exchange(m_dragged, -1));
    // If the object is gone, this equals the old value and the next line returns, so the null
    // pointer isn't used further down.
    const double chosen = object ? object->GetOpacity() : m_opacityBefore;
    if (chosen == m_opacityBefore) return;
    // Steps back before the change is recorded: after a drag from 1.0 to 0.4, the undo entry is
    // made for 0.4 while the object is at 1.0 again, and not at a value from the middle of the
    // drag.
    object->SetOpacity(m_opacityBefore, false);
    xDocument::GetUndoManager()->PushPop(object, std::make_unique<Number>(object, Number::Property::Opacity, chosen),
                                         tr("Opacity"));
    UpdateCheckStates();
}

/// Of one, or of all together. False for other rows.
bool TTreeListWidget::ShowMenuOfMeasures(const QModelIndex& row, QPoint place) {
    const std::vector<int> measures = NumbersOf(row, MeasureId);
    // A number of the row's own means a single measurement; numbers from below only mean the
    // heading, which offers to remove them all.
    if (!measures.empty() && row.data(MeasureId).toInt() >= 0) {
        ShowMeasureMenu(measures.front(), place, this);
    } else if (!measures.empty()) {
        auto* const menu = new QMenu(this);
        // popup() returns at once, so the menu can't be a local variable and deletes itself when
        // closed.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        // The numbers are captured by value, as the menu outlives this call.
        menu->addAction(tr("Remove"), [measures] { RemoveMeasures(measures); });
        menu->popup(place);
    }
    return !measures.empty();
}

void TTreeListWidget::ShowMenu(const QModelIndex& row, QPoint place) {
    if (ShowMenuOfMeasures(row, place)) return;
    // Tested for validity rather than for a value, since a missing number would read as 0. If the
    // design is gone, no menu opens.
    if (const QVariant design = row.data(DesignId); design.isValid()) {
        xReconstructionBase* const found = xDocument::GetInstance()->GetReconstructionById(design.toInt());
        return found ? ShowDesignMenu(*found, place, this) : void();
    }
    // The clicked row's objects come first: with 3, 5 and 7 selected in that order, a click on 5
    // gives 5, 3, 7. A row outside the selection is taken alone.
    std::vector<xVisualObject*> objects = ObjectsOf(row);
    if (selectionModel()->isSelected(row))
        for (xVisualObject* const other : SelectedObjects())
            if (std::ranges::find(objects, other) == objects.end()) objects.push_back(other);
    ShowObjectMenu(objects, ObjectMenuPlace::Tree, place, this);
}
