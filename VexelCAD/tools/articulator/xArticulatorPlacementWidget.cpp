/*
 * Places an articulator against the jaw scans, by handles on a guide plate or by three places
 * clicked on the scans. Begin stores the articulator and enters a mode; SetMode drops the clicked
 * places and rebuilds the guide. During a drag the following parts are only moved for show; at its
 * end Place swaps in a changed copy of the articulator and reports it through Placed. Clicked
 * places reach the same Place through PlaceByPlaces, which then changes to a mode with handles.
 */
#include "VexelCAD/tools/articulator/xArticulatorPlacementWidget.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

/// A flat triangle that can be seen and taken hold of from both sides.
xPolyDataPtr MakePlate(const std::array<vec3d, 3>& corners) {
    constexpr double Half = 0.25;
    // Half of the thickness to each side: the plate is 0.5 thick, points 0 to 2 lie on the upper
    // face and 3 to 5 on the lower one.
    const vec3d up = normalized(cross(corners[1] - corners[0], corners[2] - corners[0])) * Half;
    std::vector<vec3f> points;
    for (const vec3d& side : {up, -up})
        for (const vec3d& corner : corners) points.push_back(vec3f(corner + side));
    // Two faces and two triangles for each of the three edges; the lower face runs 3, 5, 4 so that
    // it looks outwards too.
    return MakeMesh(points,
                    std::array<ml::triangle_ids, 8>{
                        {{0, 1, 2}, {3, 5, 4}, {0, 3, 4}, {0, 4, 1}, {1, 4, 5}, {1, 5, 2}, {2, 5, 3}, {2, 3, 0}}});
}

ToothPose PoseOf(const xVisualObject& object) {
    return ToothPose::FromMatrix(*object.GetTransform()->GetMatrix()->Element);
}

void SetPose(xVisualObject& object, const ToothPose& pose) {
    vtkNew<vtkMatrix4x4> matrix;
    matrix->DeepCopy(pose.Matrix().data());
    object.SetMatrix(matrix);
}

}  // namespace

xArticulatorPlacementWidget::xArticulatorPlacementWidget() : xWidget(false) {
    m_actors.Add(m_balls, {"r", 1});
    const auto bind = [this](params::Button& button, TMode mode) { Bind(button, [this, mode] { SetMode(mode); }); };
    bind(m_params.AverageManualAdjustments, TMode::AverageManualAdjustments);
    bind(m_params.DefineAverageLandmarks, TMode::DefineAverageLandmarks);
    bind(m_params.ManualAdjustments, TMode::ManualAdjustments);
    bind(m_params.DefineOcclusalPlane, TMode::DefineOcclusalPlane);
}

void xArticulatorPlacementWidget::Begin(std::shared_ptr<const xArticulatorLibrary> articulator, std::vector<int> parts,
                                        std::vector<int> scans) {
    m_articulator = std::move(articulator);
    m_followers = std::move(parts);
    m_scans = std::move(scans);
    // Comes last, as SetMode does nothing without an articulator and builds the guide from it.
    SetMode(TMode::ManualAdjustments);
}

void xArticulatorPlacementWidget::SetMode(TMode mode) {
    if (!m_articulator) return;
    m_mode = mode;
    m_params.SetAverageManualAdjustmentsState(mode == TMode::AverageManualAdjustments);
    m_params.SetDefineAverageLandmarksState(mode == TMode::DefineAverageLandmarks);
    m_params.SetManualAdjustmentsState(mode == TMode::ManualAdjustments);
    m_params.SetDefineOcclusalPlaneState(mode == TMode::DefineOcclusalPlane);
    SetHint(IsClicking() ? QObject::tr("Click between the front teeth, and on the same tooth of each side.")
                         : QObject::tr("Drag the handles to move the articulator."));
    m_places.clear();
    ShowPlaces();
    ShowGuide();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xArticulatorPlacementWidget::ShowGuide() {
    // The handles hold a bare pointer to the guide, so they have to go before it does.
    if (m_handles) m_parts.Remove(std::exchange(m_handles, nullptr));
    if (m_guide) m_guide->UndoRender();
    m_guide.reset();
    if (IsClicking()) return;
    const bool average = m_mode == TMode::AverageManualAdjustments;
    const double half = m_articulator->Length("IntercondylarDistance") / 2;
    const vec3d front = m_articulator->GetIncisalPoint();
    // The corners are in the articulator's own frame. With a distance of 110 the condyles are at x
    // = -55 and x = 55; SetPose below brings the plate into the patient.
    const xPolyDataPtr plate = MakePlate(average ? std::array{vec3d(-half, 0, 0), vec3d(half, 0, 0), front}
                                                 : m_articulator->GetArticulationPlane());
    m_guide = std::make_shared<xMeshLabel>(QString(), TCADObjectType{129}, -1, plate.get());
    m_guide->SetOpacity(0.5, false);
    m_guide->SetOrigin((average ? vec3d() : front).data());
    SetPose(*m_guide, m_articulator->place);
    m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_guide.get()));
    m_handles->OnTransformChanged = [this](vtkTransform*) {
        // The movement since the last accepted place, not since the last mouse event: MoveParts
        // sets poses and doesn't add to them.
        MoveParts(PoseOf(*m_guide) * m_articulator->place.Inverse());
    };
    m_handles->OnTransformEnd = [this] {
        dispatch([this] {
            // The guide may be gone when this runs, if the mode has changed to one with clicks.
            if (m_guide) Place(PoseOf(*m_guide));
        });
    };
}

void xArticulatorPlacementWidget::MoveParts(const ToothPose& by) const {
    for (const int id : m_followers)
        if (xMeshLabel* const part = m_document->GetMeshLabelById(id)) SetPose(*part, by);
}

/// The step is the workflow's: undo brings the articulator back, and the guide with it.
void xArticulatorPlacementWidget::Place(const ToothPose& place) {
    // Takes back what the drag showed, even if the place turns out to be the same and nothing is
    // reported.
    MoveParts({});
    if (m_guide) xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(m_guide.get()), false);
    if (place == m_articulator->place) return;
    // The articulator is shared and const, so a copy gets the new place and others who hold the
    // old one keep it unchanged.
    auto placed = std::make_shared<xArticulatorLibrary>(*m_articulator);
    placed->place = place;
    m_articulator = placed;
    if (Placed) Placed(place);
}

// Places on the teeth.

std::optional<vec3d> xArticulatorPlacementWidget::Pick(int x, int y, xViewWidget* view) {
    xPicker picker;
    for (const int id : m_scans)
        if (xMeshLabel* const scan = m_document->GetMeshLabelById(id)) picker.Add(scan);
    return picker.Pick(x, y, view) < 0 ? std::nullopt : std::optional(picker.PickedPoint());
}

bool xArticulatorPlacementWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!IsClicking()) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    constexpr double Near = 1.5;  // mm
    const auto place = Pick(x, y, view);
    if (!place) return false;
    const auto known = std::ranges::find_if(m_places, [&](const vec3d& p) { return distance(p, *place) < Near; });
    // There are three places at most; a click away from all of them is left to others.
    if (known == m_places.end() && m_places.size() == 3) return false;
    // For a new place this is the index it is about to get: with two known, a click far from both
    // gives 2. It is worked out before push_back, which may invalidate `known`.
    m_held = static_cast<int>(known - m_places.begin());
    if (known == m_places.end()) m_places.push_back(*place);
    ShowPlaces();
    return true;
}

bool xArticulatorPlacementWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                              xViewWidget* view) {
    if (!IsClicking()) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (m_held < 0) return false;
    // Off the scans the place stays where it was last on them.
    if (const auto place = Pick(x, y, view)) m_places[static_cast<std::size_t>(m_held)] = *place;
    ShowPlaces();
    return true;
}

bool xArticulatorPlacementWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!IsClicking()) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // Waits for the release, so the third place can still be dragged; moving one of three places
    // later starts it again.
    if (std::exchange(m_held, -1) >= 0 && m_places.size() == 3) dispatch([this] { PlaceByPlaces(); });
    return true;
}

void xArticulatorPlacementWidget::ShowPlaces() {
    shapes::SetBalls(m_balls, m_places, 0.5);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xArticulatorPlacementWidget::PlaceByPlaces() {
    // Refers into the articulator that Place replaces, so it must not be read after that call.
    const ToothPose& now = m_articulator->place;
    const std::array places{m_places[0], m_places[1], m_places[2]};
    const auto bite = articulator::BiteThrough(places, {now.origin, now.z, -now.x});
    // Entering the same mode again clears the places, and the user starts over.
    if (!Succeeded(bite, GetLabel())) return SetMode(m_mode);
    const bool average = m_mode == TMode::DefineAverageLandmarks;
    const vec3d front = m_articulator->GetIncisalPoint();
    const double width = m_articulator->Length("IntercondylarDistance");
    Place(average ? articulator::StandOnSphere(*bite, front, width, places) : articulator::StandAt(*bite, front));
    // Only after Place, so that the new guide stands where the articulator does now.
    SetMode(average ? TMode::AverageManualAdjustments : TMode::ManualAdjustments);
}

void xArticulatorPlacementWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xWidget::OnViewWidgetEvent(view, event);
    m_actors.OnViewWidgetEvent(view, event);
    if (m_guide) m_guide->OnViewWidgetEvent(view, event);
}
