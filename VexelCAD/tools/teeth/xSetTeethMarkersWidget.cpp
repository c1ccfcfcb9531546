#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"

#include "VexelCAD/document/drawing/xGlobalSettings.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/tools/teeth/SmoothLine.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

xSetTeethMarkersWidget::xSetTeethMarkersWidget(xMeshLabel* scan) : xMeshEditWidget(scan, false) {
    m_parts.Add(m_actors, m_labels);
    m_actors.Add(m_balls, xGlobalSettings::CurveEditHoverColor);
    m_actors.Add(m_curve, xColor(1, 0, 0));
    m_actors.Add(m_preview, xColor(0.75f, 0.75f, 0.75f, 0.45f));
    m_params.SplineMode.ChangedCallback = [this](bool, bool) { Refresh(); };
    Bind(m_params.ResetLandmarks, [this] {
        if (Keep) Keep({}, QObject::tr("Reset Landmarks"));
    });
}

void xSetTeethMarkersWidget::SetMarkers(Markers markers, int waiting) {
    m_markers = std::move(markers);
    m_waiting = waiting;
    m_held = -1;
    Refresh();
}

void xSetTeethMarkersWidget::SetPreview(const std::vector<xPolyData*>& teeth) {
    const xPolyDataPtr all = MakePolyData();
    if (!teeth.empty()) xMeshLibrary::MergePolys(teeth, all.get(), true, false);
    m_preview->ShallowCopy(all.get());
    m_preview->Modified();
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

void xSetTeethMarkersWidget::Refresh() {
    std::vector<vec3d> places;
    std::vector<ToolLabels::Label> labels;
    for (const auto& [tooth, place] : m_markers) {
        places.emplace_back(place);
        labels.push_back({NameTooth(tooth), vec3d(place), xGlobalSettings::AnnotationColor});
    }
    shapes::SetBalls(m_balls.Get(), places, 0.5);
    m_balls.Get()->Modified();
    std::vector<teeth::ToothPlace> known;
    for (const auto& [tooth, place] : m_markers) known.push_back({tooth, vec3d(place)});
    m_curve->Initialize();
    if (m_params.SplineMode.Value && known.size() > 1)
        shapes::SetTube(m_curve, SmoothLine(teeth::FitArch(known, m_up)), false, 0.15);
    m_curve->Modified();
    m_params.SetResetLandmarksEnable(!m_markers.empty());
    m_labels.Show(labels);
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

bool xSetTeethMarkersWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    vec3d place;
    if (m_held < 0 || !view->Pick(x, y, {m_object->GetActor()}, place)) return m_held >= 0;
    m_markers[m_held].second = ml::vec3f(place);
    Refresh();
    return true;
}

bool xSetTeethMarkersWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    if (!view->IsViewMode3D() || keys != TModifierKeys::None || !view->Pick(x, y, {m_object->GetActor()}, place))
        return false;
    constexpr double reach = 1.5;
    for (std::size_t i = 0; i < m_markers.size(); ++i)
        if (distance(vec3d(m_markers[i].second), place) < reach) m_held = static_cast<int>(i);
    m_added = m_held < 0 && m_waiting;
    if (m_added) {
        m_held = static_cast<int>(m_markers.size());
        m_markers.emplace_back(std::exchange(m_waiting, 0), ml::vec3f(place));
        Refresh();
    }
    return m_held >= 0;
}

bool xSetTeethMarkersWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (std::exchange(m_held, -1) < 0) return false;
    if (Keep)
        dispatch([this, step = m_added ? QObject::tr("Place Marker") : QObject::tr("Points Modified")] {
            Keep(Markers(m_markers), step);
        });
    return true;
}
