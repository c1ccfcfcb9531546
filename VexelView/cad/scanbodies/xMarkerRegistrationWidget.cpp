#include "VexelView/cad/scanbodies/xMarkerRegistrationWidget.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xMarkerRegistrationWidget::xMarkerRegistrationWidget(xMeshLabel* scan) : xMeshEditWidget(scan) {
    m_actors.Add(m_points, {0.1f, 0.1f, 0.1f});
    m_actors.Add(m_axes[0], {0.9f, 0.2f, 0.2f});
    m_actors.Add(m_axes[1], {0.2f, 0.8f, 0.2f});
    m_actors.Add(m_axes[2], {0.3f, 0.5f, 1});
    m_parts.Add(m_actors, m_numbers);
    SetHint(QObject::tr("Click the scan body of the active tooth in the scan."));
}

xMarkerRegistrationWidget::~xMarkerRegistrationWidget() {
    SetBody(nullptr);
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
    vtkNew<vtkAppendPolyData> axes[3];
    for (const auto& [tooth, known] : m_implants) {
        const auto place = tooth == m_active && m_marked ? m_marked : known.point;
        if (place) points.push_back(*place);
        if (!known.IsRegistered()) continue;
        const teeth::ToothPose& pose = *known.transform;
        constexpr double Above = 13;
        numbers.push_back({ToothText(tooth), pose({0, 0, Above})});
        for (const auto& [axis, end] : {std::pair(0, vec3d(6, 0, 0)), {1, {0, 6, 0}}, {2, {0, 0, Above - 1}}}) {
            vtkNew<vtkPolyData> tube;
            shapes::SetTube(tube, {ml::vec3f(pose.origin), ml::vec3f(pose(end))}, false, Thin);
            axes[axis]->AddInputData(tube);
        }
    }
    if (m_marked && !m_implants.count(m_active)) points.push_back(*m_marked);
    shapes::SetBalls(m_points, points, Radius);
    for (int axis = 0; axis < 3; ++axis) {
        m_axes[axis]->Initialize();
        if (axes[axis]->GetNumberOfInputConnections(0) == 0) continue;
        axes[axis]->Update();
        m_axes[axis]->ShallowCopy(axes[axis]->GetOutput());
    }
    m_numbers.Show(numbers);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMarkerRegistrationWidget::SetBody(xPolyData* body, const teeth::ToothPose& pose) {
    if (m_body) {
        m_parts.Remove(m_handles);
        m_parts.Remove(m_body.get());
        m_handles = nullptr;
        xDocument::GetUndoManager()->Remove(m_body.get(), false);
        m_body.reset();
        xDocument::GetDocumentState()->SceneRepaint();
    }
    if (!body) return;
    m_body = std::make_unique<xMeshLabel>(QObject::tr("Marker"), TCADObjectType{14}, -1, body);
    vtkNew<vtkTransform> transform;
    transform->SetMatrix(pose.Matrix().data());
    m_body->SetTransform(transform);
    m_parts.Add(*m_body);
    m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_body.get()));
    xDocument::GetDocumentState()->SceneRepaint();
}

teeth::ToothPose xMarkerRegistrationWidget::GetBodyPose() const {
    return teeth::ToothPose::FromMatrix(*m_body->GetTransform()->GetMatrix()->Element);
}

bool xMarkerRegistrationWidget::Pick(int x, int y, const xViewWidget* view) {
    vec3d place;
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
    if (m_body || !view->IsViewMode3D() || keys != TModifierKeys::None || m_implants.Registered(m_active)) return false;
    return Pick(x, y, view);
}

bool xMarkerRegistrationWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_marked) return xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    dispatch([this, place = *m_marked] {
        if (const auto tell = OnRegistrationPointsComplete) tell(place);
    });
    m_implants[m_active].point = std::exchange(m_marked, std::nullopt);
    return true;
}
