#include "VexelCAD/tools/repair/xBoundaryEdgesExtensionWidget.h"

#include <vtkPoints.h>
#include <vtkProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/curves/on_surface/ResampleByDistance.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/deform/loops.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/concat.h"

using ml::vec3d;
using ml::vec3f;

namespace {

std::pair<vec3d, vec3d> FitPlane(const std::vector<vec3f>& line) {
    vtkNew<vtkPoints> points;
    for (const vec3f& p : line) points->InsertNextPoint(p.data());
    vec3f normal(0, 0, 1), origin;
    xMeshLibrary::FitPlane(points, normal.data(), origin.data());
    return {vec3d(normal), vec3d(origin)};
}

}  // namespace

xBoundaryEdgesExtensionWidget::xBoundaryEdgesExtensionWidget(xMeshLabel* object)
    : xBorderEditWidget(object), m_target(this, true, xColor(1, 0, 0)) {
    m_parts.Add(m_actors, m_target);
    m_actors.Add(m_bands, xColor(0.99f, 0.6f, 0.2f));
    m_target.Changed = [this] { ShowBands(); };
    m_target.Released = [this] { ShowBands(); };
    Bind(m_params.AddFreeExtensionCurve, [this] { Enter(Stage::Drawing); });
    Bind(m_params.AddBoundaryExtensionCurve, [this] { TakeBorder(); });
    Bind(m_params.AcceptExtensionCurve, [this] { TakePolygon(); });
    Bind(m_params.RejectExtensionCurve, [this] { Enter(Stage::Start); });
    m_params.CardinalBasis.ChangedCallback = [this](bool round, bool) {
        m_target.SetRoundEdges(round);
        ShowBands();
    };
    Bind(m_params.SelectExtensionBoundary, [this] { Enter(Stage::Choosing); });
    Bind(m_params.AcceptExtensionBoundary, [this] { Extension(); });
    Bind(m_params.RejectExtensionBoundary, [this] { Enter(Stage::Target); });
    Enter(Stage::Start);
}

TWidgetParams xBoundaryEdgesExtensionWidget::GetParams() {
    TWidgetParams all = m_stage == Stage::Choosing ? xBorderEditWidget::GetParams()
                                                   : TWidgetParams{{GetLabel(), &m_params, false, false}};
    if (m_stage == Stage::Choosing) all.push_back({"Append", &m_params, false, false});
    return all;
}

void xBoundaryEdgesExtensionWidget::Enter(Stage stage) {
    m_stage = stage;
    switch (stage) {
        case Stage::Start:
            SetHint(QObject::tr("Draw a curve that the border shall reach, or start with the border itself."));
            break;
        case Stage::Drawing:
            SetHint(QObject::tr("Click corners around the object, then accept the curve."));
            break;
        case Stage::Target:
            SetHint(m_target.BendsLine()
                        ? QObject::tr("Drag the points to bend the curve, and with Control all of it, to where the "
                                      "border shall end. A click on the curve adds a point.")
                        : QObject::tr("Drag the curve to where the border shall end, then select the border."));
            break;
        case Stage::Choosing:
            SetHint(QObject::tr("Click the borders to extend, then accept."));
    }
    if (stage == Stage::Start || stage == Stage::Drawing) m_target.SetPoints({});
    m_parts.Remove(m_polygon);
    m_polygon = stage == Stage::Drawing ? m_parts.Own(std::make_unique<PolygonOnView>()) : nullptr;
    const bool any = GetNumberOfBorders() > 0;
    m_params.SetAddFreeExtensionCurveEnable(any && (stage == Stage::Start || stage == Stage::Target));
    m_params.SetAddBoundaryExtensionCurveEnable(any && (stage == Stage::Start || stage == Stage::Target));
    m_params.SetAcceptExtensionCurveVisible(stage == Stage::Drawing);
    m_params.SetRejectExtensionCurveVisible(stage == Stage::Drawing);
    m_params.SetCardinalBasisVisible(stage == Stage::Target && !m_target.BendsLine());
    m_params.SetSelectExtensionBoundaryEnable(stage == Stage::Target);
    m_params.SetAcceptExtensionBoundaryVisible(stage == Stage::Choosing);
    m_params.SetRejectExtensionBoundaryVisible(stage == Stage::Choosing);
    if (!m_selection) return;  // nothing is on the screen yet
    m_selection->SetVisibility(stage == Stage::Choosing);
    ShowBands();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xBoundaryEdgesExtensionWidget::OnDetected() {
    m_selection->Select(0, true);
    Enter(Stage::Start);
}

void xBoundaryEdgesExtensionWidget::TakePolygon() {
    if (m_polygon->GetPoints().size() < 3) return Enter(Stage::Start);
    std::vector<vec3d> points = m_polygon->GetPoints();
    const vec3d normal = m_polygon->GetPlaneNormal();
    // The view's plane may lie anywhere; the curve belongs just below the object's near end.
    double highest = -1e30;
    for (const vec3f& p : m_object->GetMesh()->Points()) highest = std::max(highest, dot(vec3d(ToWorld(p)), normal));
    for (vec3d& p : points) p += normal * (highest - 1 - dot(p, normal));
    m_target.SetNormal(normal);
    m_target.SetPoints(std::move(points));
    Enter(Stage::Target);
}

void xBoundaryEdgesExtensionWidget::TakeBorder() {
    if (m_borders.empty()) return;
    const std::vector<vec3f>& line = m_borders.front().line;
    m_target.SetNormal(FitPlane(line).first);
    m_target.SetLine({line.begin(), line.end()});
    Enter(Stage::Target);
}

xPolyDataPtr xBoundaryEdgesExtensionWidget::MakeBand(const Border& border) const {
    vtkNew<vtkPoints> from, to;
    const auto own = m_object->GetMesh()->Points();
    for (const long long p : border.points) from->InsertNextPoint(own[p].data());
    for (const vec3f& p : m_target.Sample(static_cast<int>(border.points.size())))
        to->InsertNextPoint(ToOwn(vec3d(p)).data());
    xPolyDataPtr band = MakePolyData();
    if (to->GetNumberOfPoints() < 3) return band;
    vec3f normal(0, 0, 1), origin;
    xMeshLibrary::FitPlane(from, normal.data(), origin.data());
    xMeshLibrary::MatchLoops(from, to, normal.data());
    xMeshLibrary::PointsUnequallyOnDistanceResampled(from, to);

    const auto first = ml::vtk::range::points(from), last = ml::vtk::range::points(to);
    double width = 0, edge = 0;
    for (std::size_t i = 0; i < first.size(); ++i) {
        width += length(last[i] - first[i]);
        edge += length(first[(i + 1) % first.size()] - first[i]);
    }
    const int rows = std::clamp(static_cast<int>(std::lround(width / edge)), 1, 100);
    xMeshLibrary::TriangulateEqualCurves(from, to, band.get(), true, rows);

    // It runs along the border as a filling would.
    const vec3f a = own[border.points[0]], b = own[border.points[1]];
    const auto points = band->Points();
    for (const ml::triangle_ids& t : band->Triangles())
        for (int k = 0; k < 3; ++k)
            if (distance2(points[t[k]], b) == 0 && distance2(points[t[(k + 1) % 3]], a) == 0) {
                band->ReversePolys();
                return band;
            }
    return band;
}

void xBoundaryEdgesExtensionWidget::ShowBands() {
    m_bands->Initialize();
    if (m_stage == Stage::Choosing && m_selection && IsObjectAlive()) {
        std::vector<xPolyDataPtr> bands;
        std::vector<vtkPolyData*> all;
        for (const Border& border : SelectedBorders()) all.push_back(bands.emplace_back(MakeBand(border)).get());
        if (!all.empty()) {
            const xPolyDataPtr shown = MakePolyData();
            ml::vtk::poly::concat(all, shown.get(), false);
            shown->TransformPoints(m_object->GetTransform(), false);
            m_bands->ShallowCopy(shown.get());
        }
        m_params.SetAcceptExtensionBoundaryEnable(!all.empty());
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryEdgesExtensionWidget::Extension() {
    std::vector<xPolyDataPtr> bands;
    for (const Border& border : SelectedBorders()) bands.push_back(MakeBand(border));
    const bool extended = Edit([&](xPolyData& mesh, Job&) -> Status {
        std::vector<xPolyData*> all{&mesh};
        for (const xPolyDataPtr& band : bands)
            if (band->HasPolys()) all.push_back(band.get());
        if (all.size() < 2)
            return Fail(Failure::Kind::NoResult,
                        QObject::tr("The border can't be extended to the curve.").toStdString());
        xMeshLibrary::MergePolys(all, &mesh, false, false);
        return {};
    });
    if (extended) End();
}
