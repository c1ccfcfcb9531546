/*
 * Lets the user mark scan bodies on a jaw's scan and shows which implants are known there. A press
 * picks a place into m_marked, moving drags it over the scan, and the release stores it for the
 * active tooth and reports it. Beside this, StartFit opens one of three manual aids, whose result
 * is read by GetPainted, GetPairs or GetBodyPose before EndFit takes the aid away. While an aid is
 * open, a press sets no new mark.
 */
#include "VexelView/cad/scanbodies/xMarkerRegistrationWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xMarkerRegistrationWidget::xMarkerRegistrationWidget(xMeshLabel* scan)
    : xMeshEditWidget(scan, false), m_pairs(&m_marks, 0.2) {
    // Red, green and blue stand for the x, y and z axes, in the order in which ShowPoints fills
    // m_axes.
    m_actors.Add(m_points, {0.1f, 0.1f, 0.1f});
    m_actors.Add(m_axes[0], {0.9f, 0.2f, 0.2f});
    m_actors.Add(m_axes[1], {0.2f, 0.8f, 0.2f});
    m_actors.Add(m_axes[2], {0.3f, 0.5f, 1});
    m_parts.Add(m_actors, m_numbers, m_pairs);
    SetHint(QObject::tr("Click the scan body of the active tooth in the scan."));
}

xMarkerRegistrationWidget::~xMarkerRegistrationWidget() {
    EndFit();
}

void xMarkerRegistrationWidget::Show(const ToothImplants& implants, int active) {
    m_implants = implants;
    m_active = active;
    ShowPoints();
}

void xMarkerRegistrationWidget::ShowPoints() {
    constexpr double Radius = 0.25, Thin = 0.06;
    std::vector<vec3d> points;
    std::vector<ToolLabels::Label> numbers;
    std::vector<std::vector<ml::vec3f>> axes[3];
    for (const auto& [tooth, known] : m_implants) {
        // While the button is down, the place under the cursor stands in for the stored one of the
        // active tooth, so the ball follows the drag.
        const auto place = tooth == m_active && m_marked ? m_marked : known.point;
        if (place) points.push_back(*place);
        if (!known.IsRegistered()) continue;
        const teeth::ToothPose& pose = *known.transform;
        constexpr double Above = 13;
        // An uncertain turn is written beside the tooth's number, which then becomes orange
        // instead of white.
        const bool isUncertain = ScanBodies::IsTurnUncertain(known);
        numbers.push_back({isUncertain ? ToothText(tooth) + ' ' + ScanBodies::TurnErrorText(known) : ToothText(tooth),
                           pose({0, 0, Above}), isUncertain ? xColor(1, 0.6f, 0.1f) : xColor(1, 1, 1)});
        // The arms are 6, 6 and 12 long from the origin of the pose. The z arm ends 1 below the
        // number, which stands at 13.
        for (const auto& [axis, end] : {std::pair(0, vec3d(6, 0, 0)), {1, {0, 6, 0}}, {2, {0, 0, Above - 1}}})
            axes[axis].push_back({ml::vec3f(pose.origin), ml::vec3f(pose(end))});
    }
    // The loop visits only teeth with an entry, so the first mark of an active tooth without one
    // has to be added here.
    if (m_marked && !m_implants.count(m_active)) points.push_back(*m_marked);
    shapes::SetBalls(m_points, points, Radius);
    for (int axis = 0; axis < 3; ++axis) shapes::SetTubes(m_axes[axis], axes[axis], false, Thin);
    m_numbers.Show(numbers);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMarkerRegistrationWidget::EndFit() {
    // Makes repeated calls harmless: both StartFit and the destructor call this without asking
    // whether an aid is open.
    if (m_fit == MarkerFit::None) return;
    m_fit = MarkerFit::None;
    // The pairs let go of the body first, since it is destroyed below.
    m_pairs.SetObjects(nullptr, nullptr);
    m_parts.Remove(std::exchange(m_handles, nullptr));
    m_parts.Remove(std::exchange(m_brush, nullptr));
    m_parts.Remove(m_body.get());
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    // The history drops its steps for the body while the body's address is still valid.
    if (m_body) xDocument::GetUndoManager()->Remove(m_body.get(), false);
    m_body.reset();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMarkerRegistrationWidget::StartFit(MarkerFit how, xPolyData* body, const teeth::ToothPose& pose) {
    constexpr float BrushRadius = 2;
    // Only one aid is open at a time, and what was painted or marked for the previous one is
    // dropped.
    EndFit();
    m_fit = how;
    // The brush works on the scan itself, so `body` and `pose` are not used for it. The other two
    // need the library's body in the scene, and it gets its transform before the handles or the
    // pairs are attached to it.
    if (how == MarkerFit::Brush) {
        m_brush = m_parts.Own(std::make_unique<xAreaSelectionWidget>(m_object, &m_marks, TAreaSelectionMode::Brush));
        m_brush->SetToolSize(BrushRadius);
    } else {
        m_body = std::make_unique<xMeshLabel>(QObject::tr("Marker"), TCADObjectType{14}, -1, body);
        vtkNew<vtkTransform> transform;
        transform->SetMatrix(pose.Matrix().data());
        m_body->SetTransform(transform);
        m_parts.Add(*m_body);
    }
    if (how == MarkerFit::Widget) m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_body.get()));
    if (how == MarkerFit::Points) m_pairs.SetObjects(m_object, m_body.get());
    xDocument::GetDocumentState()->SceneRepaint();
}

std::vector<ScanBody::Pair> xMarkerRegistrationWidget::GetPairs() const {
    std::vector<ScanBody::Pair> pairs;
    // The scan is the left object of the pairs and the library's body the right one. Each pair
    // gives the body's point first, as it is kept, and then the scan's point moved to the patient.
    for (std::size_t i = 0; i < m_pairs.Count(); ++i)
        pairs.push_back({vec3d(m_pairs.Get(PointPairs::Right)[i]), vec3d(ToWorld(m_pairs.Get(PointPairs::Left)[i]))});
    return pairs;
}

xPolyDataPtr xMarkerRegistrationWidget::GetPainted() const {
    xPolyDataPtr scan = MakePolyData(), painted = MakePolyData();
    if (!m_brush) return painted;
    m_object->GetTransformedMesh(scan.get());
    std::vector<int> labels;
    // Negative values are the painted ones: -0.5 becomes label 1 and 0.5 becomes 0. The extraction
    // then keeps label 1. Without a brush the result is an empty mesh, not null.
    for (const float value : m_brush->GetScalars()) labels.push_back(value < 0);
    xMeshLibrary::ExtractMeshFromMask(scan.get(), painted.get(), labels.data(), 1);
    return painted;
}

teeth::ToothPose xMarkerRegistrationWidget::GetBodyPose() const {
    return teeth::ToothPose::FromMatrix(*m_body->GetTransform()->GetMatrix()->Element);
}

bool xMarkerRegistrationWidget::Pick(int x, int y, const xViewWidget* view) {
    vec3d place;
    // A miss leaves m_marked as it was, so a drag that slips off the scan keeps its last place.
    if (!view->Pick(x, y, {m_object->GetActor()}, place)) return false;
    m_marked = place;
    ShowPoints();
    return true;
}

bool xMarkerRegistrationWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_marked) return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    Pick(x, y, view);
    return true;
}

bool xMarkerRegistrationWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    // An implant that was found stays until it is deleted.
    if (m_fit != MarkerFit::None || !view->IsViewMode3D() || keys != TModifierKeys::None ||
        m_implants.Registered(m_active))
        return false;
    return Pick(x, y, view);
}

bool xMarkerRegistrationWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_marked) return xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // The place is copied into the call because m_marked is emptied right after this.
    dispatch([this, place = *m_marked] {
        if (const auto tell = OnRegistrationPointsComplete) tell(place);
    });
    // Creates the entry when the tooth has none. The ball then stays visible through the stored
    // point, and the empty m_marked ends the drag.
    m_implants[m_active].point = std::exchange(m_marked, std::nullopt);
    return true;
}
