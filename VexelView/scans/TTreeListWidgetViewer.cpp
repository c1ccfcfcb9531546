/*
 * Keeps a tree of the plan's objects in step with the plan and applies what the user does in it.
 * Follow is the way in: Collect gathers the kinds, LoadObjects rebuilds the rows if they differ
 * from m_shown, and colours, opacities and eyes are then set in place. Rows don't hold objects but
 * a number into m_objects, which ObjectOf resolves, so rows and m_objects must be renewed
 * together. A fade runs through BeginFade, any number of Fade calls and EndFade, which share
 * m_faded and m_fading.
 */
#include "VexelView/scans/TTreeListWidgetViewer.h"

#include <QMouseEvent>
#include <QStandardItemModel>

#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/TItem3D.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/scans/TObjectList.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/objecttree/TObjectsTreeListWidget.h"

static constexpr int Number = ObjectTree::OwnRole;  ///< of the object among those that the rows stand for

void TTreeListWidgetViewer::ShowOverSpace(TMainForm& form) {
    // The lambda keeps `panel` between calls, hence mutable. The first change of plan with a 3D
    // window creates the tree, later ones find it and return. If the panel is destroyed, the
    // pointer becomes null and the next change creates another.
    const auto show = [&form, panel = QPointer<QWidget>()]() mutable {
        TPresenterWindow3D* const space = form.LayoutManager ? form.LayoutManager->Get3DWindow() : nullptr;
        if (!space || panel) return;
        const QSize sliderAndToolbar(adjustWidth(32), adjustHeight(32));
        panel = new TObjectsTreeListWidget(space->Widget3D(), new TTreeListWidgetViewer(form), space->parentWidget(),
                                           sliderAndToolbar);
    };
    connect(form.MainTabWidget, &TMainTabWidget::planChanged, &form, show);
}

TTreeListWidgetViewer::TTreeListWidgetViewer(TMainForm& form) : ObjectTree(nullptr), m_form(form) {
    connect(form.MainTabWidget, &TMainTabWidget::planChanged, this, [this] {
        // Several signals lead to one update: the first sets m_waiting and dispatches Follow, and
        // the others find it set until Follow clears it. Five changes in a row thus cost one pass
        // through the plan.
        if (!std::exchange(m_waiting, true)) dispatch([this] { Follow(); });
    });
    Follow();
}

TTreeListWidgetViewer::~TTreeListWidgetViewer() = default;

// Rows.

std::vector<TTreeListWidgetViewer::Kind> TTreeListWidgetViewer::Collect() const {
    // An empty result differs from rows shown before, so Follow then clears the tree.
    if (m_form.Cad && m_form.Cad->IsLoaded()) return {};  // whose views have a tree of their own
    const TObjectList::Models models = TObjectList::collectData(*m_form.Item3DCollection);
    std::vector<Kind> kinds;
    // The order here is that of the headings and is independent of Category: teeth come before
    // nerves.
    for (const auto& [category, title] : {std::pair(TObjectList::Implants, tr("Implants")),
                                          {TObjectList::Pins, tr("Pins")},
                                          {TObjectList::Objects, tr("Objects")},
                                          {TObjectList::Teeth, tr("Teeth")},
                                          {TObjectList::Nerves, tr("Nerves")},
                                          {TObjectList::ReferencePlanes, tr("Reference Planes")}}) {
        Kind& kind = kinds.emplace_back(Kind{title, {}});
        for (const ObjectModel& model : models[category]) kind.Objects.emplace_back(model.name, model.object);
    }
    Kind& measures = kinds.emplace_back(Kind{tr("Measurements"), {}});
    for (const TLayoutManagerState& bookmark : m_form.LayoutManager->Bookmarks()) {
        // Measurements aren't part of collectData. They are found through bookmarks of type 1,
        // whose stateId names the item in the 2D collection; a bookmark without such an item gives
        // no row.
        TObject3D* const item =
            bookmark.GetBookmarkType() == 1 ? m_form.Item2DCollection->GetItem(bookmark.stateId) : nullptr;
        if (item && !item->IsDeleted()) measures.Objects.emplace_back(bookmark.stateId, item);
    }
    // A kind without objects gets no heading.
    std::erase_if(kinds, [](const Kind& kind) { return kind.Objects.empty(); });
    return kinds;
}

/// In percent; nothing for those that are no bodies.
static std::optional<int> OpacityOf(const TObject3D& object) {
    if (const auto* const body = dynamic_cast<const TItem3D*>(&object)) return body->GetTransparency();
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&object)) return nerve->GetTransparency();
    return {};
}

void TTreeListWidgetViewer::Follow() {
    // Cleared before the work, so that a change signalled during it dispatches another update.
    m_waiting = false;
    if (!m_form.LayoutManager) return;  // the window closes
    // Rows are rebuilt only when the kinds differ. Colour, opacity and visibility are no reason
    // for that, since the loop below sets them on the existing rows.
    if (std::vector<Kind> kinds = Collect(); kinds != m_shown) {
        LoadObjects(kinds);
        m_shown = std::move(kinds);
    }
    ForEachObject([this](QStandardItem& name, QStandardItem& opacity, QStandardItem& eye) {
        const TObject3D* const object = ObjectOf(name.index());
        if (!object) return;
        name.setData(object->GetColor(), Qt::DecorationRole);
        if (const auto percent = OpacityOf(*object)) SetOpacity(opacity, *percent / 100.);
        SetEye(eye, object->IsVisible());
    });
}

void TTreeListWidgetViewer::LoadObjects(const std::vector<Kind>& kinds) {
    // Must come before the clear: ObjectsOf finds the selected objects through the numbers of the
    // old rows, which index m_objects.
    const QList<TObject3D*> selected = ObjectsOf({});
    m_objects.clear();
    Rebuild([&] {
        for (const Kind& kind : kinds) {
            // A heading gets no number, and that is how ObjectOf tells it from an object.
            const QList<QStandardItem*> heading = Line(kind.Title);
            m_model->appendRow(heading);
            for (const auto& [name, object] : kind.Objects) {
                const QList<QStandardItem*> row = Line(name);
                // Each cell has the number, so an object is found from any column. It is the size
                // before the object is appended, and so its index; it runs on across the kinds:
                // after three implants with 0 to 2 the first pin has 3.
                for (QStandardItem* const cell : row) cell->setData(int(m_objects.size()), Number);
                row.front()->setToolTip(name);
                m_objects.emplace_back(object);
                heading.front()->appendRow(row);
                if (selected.contains(object)) Select(row.front()->index());
            }
            Fold(*heading.front(), true);
        }
    });
}

// Returns null for a heading and for an invalid index, so callers have to check the result.
TObject3D* TTreeListWidgetViewer::ObjectOf(const QModelIndex& row) const {
    const QVariant number = row.data(Number);
    return number.isValid() ? m_objects[std::size_t(number.toInt())].data() : nullptr;
}

/// Of a kind: all. Without a row: those that are selected.
QList<TObject3D*> TTreeListWidgetViewer::ObjectsOf(const QModelIndex& row) const {
    QList<TObject3D*> objects;
    const auto add = [&](const QModelIndex& one) {
        TObject3D* const object = ObjectOf(one);
        // If a heading and one of its rows are both selected, the object is met twice but must be
        // listed once.
        if (object && !objects.contains(object)) objects << object;
    };
    const QModelIndexList rows =
        row.isValid() ? QModelIndexList{row.siblingAtColumn(Name)} : selectionModel()->selectedRows();
    for (const QModelIndex& one : rows) {
        add(one);
        for (int child = 0; child < m_model->rowCount(one); ++child) add(m_model->index(child, Name, one));
    }
    return objects;
}

// Tells which objects a change at `row` applies to. With three objects selected, a change at one
// of them applies to all three, but at a fourth only to that one. A heading always stands for its
// own objects, even when it is selected.
QList<TObject3D*> TTreeListWidgetViewer::Together(const QModelIndex& row) const {
    return ObjectOf(row) && selectionModel()->isSelected(row) ? ObjectsOf({}) : ObjectsOf(row);
}

// The user's changes.

void TTreeListWidgetViewer::DeleteSelected() {
    if (designedon::Delete(ObjectsOf({}))) {
        m_form.SetIsSceneChanged();
        m_form.Draw();
    }
}

void TTreeListWidgetViewer::ToggleVisibility(const QModelIndex& row) {
    const QList<TObject3D*> objects = Together(row);
    // The row that was clicked decides for all: in a mixed selection the objects end up equal
    // instead of each being reversed.
    const bool show = row.data(Qt::CheckStateRole).toInt() != Qt::Checked;
    const PlanStep step(m_form, objects, tr("Show or hide"));
    for (TObject3D* const object : objects) object->SetVisible(show);
    m_form.SetIsSceneChanged();
}

/// It may delete the object.
void TTreeListWidgetViewer::ShowMenu(const QModelIndex& row, QPoint place) {
    if (!ObjectOf(row)) return;
    // The menu opens from a dispatched call, and the guarded pointer lets that call do nothing if
    // the object is gone by then. It captures the form and not the tree, so it doesn't need the
    // tree to be there still.
    m_form.dispatch([&form = m_form, object = QPointer(ObjectOf(row)), place] {
        if (object) form.ShowObjectPopup(object, place);
    });
}

void TTreeListWidgetViewer::BeginFade(const QModelIndex& row) {
    // The objects are fixed for the whole drag, so a change of the selection in between doesn't
    // alter what Fade works on.
    m_faded = Together(row);
    m_fading = std::make_unique<PlanStep>(m_form, m_faded, tr("Transparency"));
}

void TTreeListWidgetViewer::Fade(double opacity) {
    // The opacity comes as a fraction and is stored in whole percent: 0.375 becomes 38. Objects
    // that are neither a body nor a nerve are passed over.
    for (TObject3D* const object : m_faded)
        if (auto* const body = dynamic_cast<TItem3D*>(object))
            body->SetTransparency(qRound(opacity * 100));
        else if (auto* const nerve = dynamic_cast<TNerve*>(object))
            nerve->SetTransparency(qRound(opacity * 100));
    m_form.SetIsSceneChanged();
    m_form.Draw();
    // Called directly so that the opacity cells of all faded rows show the new value during the
    // drag.
    Follow();
}

void TTreeListWidgetViewer::EndFade() {
    // Ends the step that BeginFade opened; the changes made by Fade in between all belong to it.
    m_fading.reset();
    m_faded.clear();
}

void TTreeListWidgetViewer::mouseReleaseEvent(QMouseEvent* event) {
    ObjectTree::mouseReleaseEvent(event);
    const QModelIndex row = indexAt(event->pos());
    const TObject3D* const object = row.column() == Name ? ObjectOf(row) : nullptr;
    // Only measurements have a bookmark to go to. A click on another object, or with Ctrl or Shift
    // held to change the selection, leaves the views as they are.
    const bool isMeasure = object && m_form.Item2DCollection->GetItemIndex(object) >= 0;
    if (event->button() != Qt::LeftButton || event->modifiers() != Qt::NoModifier || !isMeasure) return;
    if (m_form.LayoutManager->LoadBookmark(object->GetName())) m_form.Draw();
}
