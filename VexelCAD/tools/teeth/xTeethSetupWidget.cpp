/*
 * Moves the teeth of a setup by hand, with handles in 3D or by dragging a tooth in a slice. m_held
 * knows the object of each tooth in the document and m_row its pose in the world; both share their
 * indices and must change together. A drag records the teeth for undo, then each movement reaches
 * DragTo, where the derived tool's Move changes a copy of the row, which PlaceAll writes to the
 * objects. Align reads the row back from them after a drag, an undo or another choice.
 */
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

#include <vtkMatrix4x4.h>
#include <vtkPlane.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

ToothPose PoseOf(vtkTransform* transform) {
    return ToothPose::FromMatrix(transform->GetMatrix()->GetData());
}

void Place(xMeshLabel& object, const ToothPose& pose) {
    vtkNew<vtkMatrix4x4> matrix;
    matrix->DeepCopy(pose.Matrix().data());
    object.SetMatrix(matrix);
}

}  // namespace

xTeethSetupWidget::xTeethSetupWidget(xMeshLabel* tooth, bool wholeJaw)
    : xMeshEditWidget(tooth),
      m_wholeJaw(wholeJaw),
      m_hand(tooth->GetName(), TCADObjectType::Model, -1, tooth->GetMesh(), false, RenderInView),
      m_handles(&m_hand) {
    m_parts.Add(m_handles);
    m_handles.OnTransformStart = [this] { Begin(); };
    // Steps are multiplied up to the whole movement since the drag began: 1 mm and then 2 mm along
    // one axis give 3 mm.
    m_handles.OnTransformChanged = [this](vtkTransform* step) { DragTo(PoseOf(step) * m_moved); };
    m_handles.OnTransformEnd = [this] { EndDrag(); };
    // Undo moves the objects themselves, so row and handles are read anew. That must not happen
    // during a drag, since DragTo starts from the poses at its beginning.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] {
        if (!m_dragging && IsObjectAlive()) Align();
    });
}

xTeethSetupWidget::~xTeethSetupWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
    // m_hand ends with the tool, so the history must not keep records of it.
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(&m_hand), false);
}

void xTeethSetupWidget::SetTeeth(std::vector<Tooth> teeth) {
    if (teeth.empty()) teeth.push_back({11, m_object->GetId(), {0, 0, 1}});
    // Remembered before m_held is cleared, so that the same object stays in hand when the teeth
    // are set again.
    const xMeshLabel* const held = m_active < 0 ? m_object : m_held[m_active].label;
    m_setup = teeth;
    m_held.clear();
    m_active = -1;
    std::vector<xPolyDataPtr> meshes;
    std::vector<teeth::PlacedMesh> placed;
    int upper = 0;
    for (const Tooth& tooth : teeth) {
        xMeshLabel* const label = m_document->GetMeshLabelById(tooth.object);
        // Objects that are gone or empty are left out of both lists, so the indices of m_held fit
        // placed and then m_row.
        if (!label || !label->GetMesh()->HasPoints()) continue;
        if (label == held) m_active = static_cast<int>(m_held.size());
        m_held.push_back({label, label->track_lifetime(), {}});
        meshes.push_back(MakePolyData());
        label->GetTransformedMesh(meshes.back().get());
        placed.push_back({tooth.number, meshes.back().get(), tooth.up});
        upper += teeth::IsUpper(tooth.number);
    }
    m_row = teeth::RowOf(placed);
    // From here on, the pose of a tooth is its object's transform * axes. Align reads it that way,
    // and PlaceAll solves it for the transform.
    for (std::size_t i = 0; i < m_held.size(); ++i)
        m_held[i].axes = PoseOf(m_held[i].label->GetTransform()).Inverse() * m_row[i].pose;
    Grip();
    m_bite.reset();
    if (upper > 0 && upper < static_cast<int>(m_held.size())) m_bite.emplace(m_row, placed);
    OnTeethSet();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    Align();
}

void xTeethSetupWidget::Grip() {
    if (m_active < 0) return;
    std::vector<xPolyDataPtr> meshes;
    std::vector<xPolyData*> held;
    vec3d middle;
    for (std::size_t i = 0; i < m_row.size(); ++i) {
        const bool together = m_wholeJaw && teeth::IsUpper(m_row[i].number) == teeth::IsUpper(Active().number);
        if (!together && static_cast<int>(i) != m_active) continue;
        held.push_back(meshes.emplace_back(MakePolyData()).get());
        m_held[i].label->GetTransformedMesh(held.back());
        middle += m_row[i].Centre();
    }
    // The active tooth always passes the filter above, so held isn't empty here. For a whole jaw
    // the handles stand unturned at the mean of the centres: 5 for centres at 0 and 10.
    const ToothPose hand = m_wholeJaw ? ToothPose().Moved(middle / static_cast<double>(held.size())) : Active().pose;
    if (held.size() > 1) {
        const xPolyDataPtr all = MakePolyData();
        xMeshLibrary::MergePolys(held, all.get(), true, false);
        held.front()->DeepCopy(all.get());
    }
    // Lets Align carry the handles along: if they are 5 mm beside an unturned tooth at 0, they go
    // to 7 when it moves to 2. Grip therefore has to run before Align.
    m_grip = Active().pose.Inverse() * hand;
    m_hand.UpdateMesh(teeth::PlacedTooth(held.front(), hand.Inverse()).get(), false);
}

bool xTeethSetupWidget::Choose(int number) {
    const auto found = std::ranges::find(m_row, number, &teeth::RowTooth::number);
    if (found == m_row.end()) return false;
    if (number == GetTooth()) return true;
    m_active = static_cast<int>(found - m_row.begin());
    Grip();
    OnTeethSet();
    Align();
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

xMeshLabel* xTeethSetupWidget::FindObject(int number) const {
    for (std::size_t i = 0; i < m_row.size(); ++i)
        if (m_row[i].number == number && m_held[i].alive) return m_held[i].label;
    return nullptr;
}

void xTeethSetupWidget::Align() {
    // Backwards, so that erasing leaves the indices still to come valid.
    for (std::size_t i = m_held.size(); i-- > 0;) {
        if (!m_held[i].alive) {
            m_held.erase(m_held.begin() + static_cast<long>(i));
            m_row.erase(m_row.begin() + static_cast<long>(i));
            if (m_active == static_cast<int>(i)) m_active = -1;
            // The active index follows its tooth: 5 becomes 4 when tooth 2 of the row goes, while
            // -1 stays.
            m_active -= m_active > static_cast<int>(i);
            m_bite.reset();
            continue;
        }
        m_row[i].pose = PoseOf(m_held[i].label->GetTransform()) * m_held[i].axes;
    }
    if (m_active >= 0) Place(m_hand, Active().pose * m_grip);
    OnPlaced(m_row);
}

void xTeethSetupWidget::Begin() {
    m_dragging = true;
    m_moved = {};
    // The step of the handles gets the teeth, too.
    xUndoManager& history = *xDocument::GetUndoManager();
    if (!history.Merge()) return;
    Record();
    OnBegin();
    history.Pop();
}

void xTeethSetupWidget::StartDrag(const QString& step) {
    m_dragging = true;
    const xUndoStep open(xDocument::GetUndoManager().get(), step, TUndoEvent::Refresh);
    Record();
    OnBegin();
}

void xTeethSetupWidget::DragTo(const ToothPose& moved) {
    m_moved = moved;
    if (m_active < 0) return;
    // m_row keeps the poses from the start of the drag, so what Move does in one movement doesn't
    // add up with the next.
    std::vector<teeth::RowTooth> row = m_row;
    Move(row, moved);
    PlaceAll(row);
}

void xTeethSetupWidget::EndDrag() {
    m_dragging = false;
    // Settle needs the row as the drag left it, and the second Align takes in what Settle changed.
    // The first may also find the active tooth gone, hence the check in between.
    Align();
    if (m_active < 0) return;
    Settle();
    Align();
}

// Takes all held teeth, since Move may change any of the row. It must run before the first
// PlaceAll, or the records would hold transforms that have already changed.
void xTeethSetupWidget::Record() {
    for (const Held& tooth : m_held)
        xDocument::GetUndoManager()->Add(tooth.label, std::make_unique<xVisualObjectTransformUndo>(tooth.label));
}

void xTeethSetupWidget::Rearrange(const std::function<void(std::vector<teeth::RowTooth>& row)>& change) {
    if (m_active < 0) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel(), TUndoEvent::Refresh);
    Record();
    std::vector<teeth::RowTooth> row = m_row;
    change(row);
    PlaceAll(row);
    Align();
}

void xTeethSetupWidget::PlaceAll(std::span<const teeth::RowTooth> row) {
    // The row must keep the order and length of m_held.
    for (std::size_t i = 0; i < row.size(); ++i) Place(*m_held[i].label, row[i].pose * m_held[i].axes.Inverse());
    OnPlaced(row);
    xDocument::GetDocumentState()->SceneRefresh();
}

int xTeethSetupWidget::FindTooth(int x, int y, xViewWidget* view) {
    xPicker picker;
    for (const Held& tooth : m_held)
        if (tooth.alive) picker.Add(tooth.label);
    const int found = picker.Pick(x, y, view);
    return found < 0 ? 0 : m_row[found].number;
}

/// Whether the place is within the tooth.
static bool Contains(xMeshLabel& tooth, vec3d place) {
    // Casts four rays in the object's frame, and each must meet the mesh within 20. None goes
    // along z, so a mesh that is open there still counts.
    tooth.GetInverseTransform()->TransformPoint(place.data(), place.data());
    const auto tree = tooth.GetMesh()->polygon_tree();
    constexpr double across = 20;
    return std::ranges::all_of(std::array<vec3d, 4>{{{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}}},
                               [&](const vec3d& way) {
                                   return static_cast<bool>(tree->first_hit({place, way}, 0, across));
                               });
}

bool xTeethSetupWidget::GrabInSlice(int x, int y, TModifierKeys keys, const xViewWidget& view) {
    vtkPlane* const slice = view.GetPlane();
    if (!slice || m_active < 0 || (keys != TModifierKeys::None && keys != TModifierKeys::Control)) return false;
    const vec3d on(slice->GetOrigin()), place = view.DisplayToWorld(x, y, &on);
    for (std::size_t i = 0; i < m_row.size(); ++i) {
        if (!m_held[i].alive || !m_held[i].label->GetVisibility() || !Contains(*m_held[i].label, place)) continue;
        const int tooth = m_row[i].number;
        // For another tooth, the press is left unhandled without a listener. With one, Press
        // toggles the tooth first: if that added it, the press is used up; otherwise Choose takes
        // it, and the same press goes on to drag it.
        if (tooth != GetTooth() && (!ToothChosen || Press(tooth) || !Choose(tooth))) return ToothChosen != nullptr;
        m_slice = {place, vec3d(view.GetCamera()->GetDirectionOfProjection()), keys == TModifierKeys::Control};
        return true;
    }
    return false;
}

bool xTeethSetupWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_slice) return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    const auto& [from, normal, turns] = *m_slice;
    const vec3d place = view->DisplayToWorld(x, y, &from);
    if (!m_dragging) {
        // A click without movement leaves no step of undo.
        if (distance(place, from) < 1e-3) return true;
        StartDrag(QObject::tr("Transform"));
    }
    if (!turns) return DragTo(ToothPose().Moved(place - from)), true;
    const vec3d centre = Active().Centre(), a = from - centre, b = place - centre;
    // The signed angle since the drag began: a = (1, 0, 0), b = (0, 1, 0) and normal = (0, 0, 1)
    // give atan2(1, 0), which is 90 degrees.
    const double angle = std::atan2(dot(cross(a, b), normal), dot(a, b));
    DragTo(teeth::Rotation(normal, angle * 180 / std::numbers::pi, centre));
    return true;
}

bool xTeethSetupWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_slice) return xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    m_slice.reset();
    if (m_dragging) EndDrag();
    return true;
}

bool xTeethSetupWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return GrabInSlice(x, y, keys, *view);
    // The handles come first, so that a press on them doesn't choose a tooth behind them.
    if (Grab(x, y, keys, view)) return true;
    const int other = ToothChosen && m_active >= 0 ? FindTooth(x, y, view) : 0;
    if (!other || other == Active().number) return false;
    if (!Press(other) && Choose(other)) Grab(x, y, keys, view);
    return true;
}

bool xTeethSetupWidget::Press(int tooth) {
    const bool added = Toggle(tooth);
    // Captures a copy of the callback instead of this, so the call doesn't depend on the tool
    // still being there.
    dispatch([chosen = ToothChosen, tooth, added] {
        if (chosen) chosen(tooth, added);
    });
    return added;
}
