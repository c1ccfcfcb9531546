/*
 * Grows new surface from chosen borders of a mesh out to a target curve. The user gets the curve
 * by drawing a polygon or by taking the longest border itself, shapes it, and then chooses the
 * borders; Enter moves between these stages and sets panel, hint and visibility for each. While
 * borders are chosen, ShowBands previews one band per border, and Extension builds the same bands
 * again and merges them into the mesh. MakeBand decides how: a curve that still rests partly on
 * its border gets bands only where it leaves it, any other gets a full ring. Curves are in the
 * world, bands in the object's own frame.
 */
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
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"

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

/// Lets a band run along its border as a filling would, which has the side from `a` to `b`.
void TurnAlong(xPolyData& band, const vec3f& a, const vec3f& b) {
    // Neighbouring triangles run along their common side in opposite directions, and a filling has
    // it from `a` to `b`. A triangle with the side from `b` to `a` therefore shows that the whole
    // band is the wrong way round. Positions are compared exactly, which works because the band's
    // points come from the rim itself.
    const auto points = band.Points();
    for (const ml::triangle_ids& t : band.Triangles())
        for (int k = 0; k < 3; ++k)
            if (distance2(points[t[k]], b) == 0 && distance2(points[t[(k + 1) % 3]], a) == 0)
                return band.ReversePolys();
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
    // Runs before any detection, so Enter stops after setting up the panel; OnDetected enters this
    // stage again once there are borders.
    Enter(Stage::Start);
}

TWidgetParams xBoundaryEdgesExtensionWidget::GetParams() {
    // The border selection has its own panel, shown only while borders are chosen, with the tool's
    // buttons below it.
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
            break;  // depends on the borders
    }
    // The other stages keep the curve, so rejecting the borders leads back to it as it was
    // dragged.
    if (stage == Stage::Start || stage == Stage::Drawing) m_target.SetPoints({});
    // This destroys the drawn polygon, so its points have to be copied before the stage changes.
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
    // Everything above sets only the tool's own state and can run from the constructor.
    if (!m_selection) return;  // nothing is on the screen yet
    m_selection->SetVisibility(stage == Stage::Choosing);
    ShowBands();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xBoundaryEdgesExtensionWidget::OnDetected() {
    // Borders are sorted by length, so the longest is chosen beforehand. After a change of the
    // mesh the tool starts over too, since the curve belonged to the old borders.
    m_selection->Select(0, true);
    Enter(Stage::Start);
}

void xBoundaryEdgesExtensionWidget::TakePolygon() {
    // Fewer than three corners enclose nothing, so accepting them counts as a rejection.
    if (m_polygon->GetPoints().size() < 3) return Enter(Stage::Start);
    std::vector<vec3d> points = m_polygon->GetPoints();
    const vec3d normal = m_polygon->GetPlaneNormal();
    // The view's plane may lie anywhere; the curve belongs just below the object's near end.
    double highest = -1e30;
    for (const vec3f& p : m_object->GetMesh()->Points()) highest = std::max(highest, dot(vec3d(ToWorld(p)), normal));
    // Moves each corner along the normal only, which keeps the outline as drawn. With the object's
    // highest point at 50 and a corner at -20, the shift is 50 - 1 + 20 = 69 and the corner ends
    // at 49.
    for (vec3d& p : points) p += normal * (highest - 1 - dot(p, normal));
    m_target.SetNormal(normal);
    m_target.SetPoints(std::move(points));
    Enter(Stage::Target);
}

void xBoundaryEdgesExtensionWidget::TakeBorder() {
    if (m_borders.empty()) return;
    const std::vector<vec3f>& line = m_borders.front().line;
    m_target.SetNormal(FitPlane(line).first);
    // The line has one point for each point of the border, in the same order. IsBent and
    // BendBorder rely on that to match them by index.
    m_target.SetLine({line.begin(), line.end()});
    Enter(Stage::Target);
}

float xBoundaryEdgesExtensionWidget::FindStill(const Border& border) const {
    constexpr double Share = 0.2;  // of an edge
    // The distance up to which a point of the line counts as not moved. A border of 100 mm with 50
    // points has edges of 2 mm on average, which gives 0.4 mm, converted to the object's units.
    return static_cast<float>(ToOwn(Share * border.length / static_cast<double>(border.points.size())));
}

xPolyDataPtr xBoundaryEdgesExtensionWidget::BendBorder(const Border& border) const {
    // Goes once around the line and makes a separate band for each stretch that has left the
    // surface, between the rim points where it leaves and where it comes back. At least one point
    // must still rest on the surface, which IsBent ensures; without one the inner loop would not
    // end.
    const int count = static_cast<int>(border.points.size());
    const auto own = m_object->GetMesh()->Points();
    const auto surface = m_object->GetMesh()->polygon_tree();
    const float still = FindStill(border);
    std::vector<vec3f> rim, line;
    std::vector<char> beyond;
    for (int i = 0; i < count; ++i) {
        rim.push_back(own[border.points[i]]);
        line.push_back(ToOwn(m_target.GetLine()[i]));
        beyond.push_back(!surface->closest(line.back(), still * still));
    }
    const ml::rtree::points places(rim);
    // A point of the line may have slid along the border.
    const auto placeOf = [&](int i) {
        // The shorter way around the ring from `i` to its nearest rim point, added to `i` without
        // wrapping, so that `from` and `to` stay in order across the seam. With 100 points, 98
        // nearest to 2 gives a way of 4 and the place 102; 98 nearest to 95 gives 97, taken as -3,
        // and the place 95.
        const int way = (places.closest(line[i % count]).id - i % count + count) % count;
        return i + (2 * way > count ? way - count : way);
    };
    std::vector<xPolyDataPtr> bands;
    // Starting at a resting point keeps a stretch that crosses index 0 in one piece. The loop ends
    // at that same point one round later.
    const auto begin = static_cast<int>(std::ranges::find(beyond, 0) - beyond.begin());
    for (int i = begin + 1; i < begin + count; ++i) {
        if (!beyond[i % count]) continue;
        const int before = i - 1;
        float farthest = 0;
        // Leaves `i` at the first resting point after the stretch. If 3 to 5 are beyond, `before`
        // is 2 and `i` becomes 6.
        for (; beyond[i % count]; ++i) farthest = std::max(farthest, places.closest(line[i % count]).distance2);
        // Both sides are squared: five times `still` is five fifths of the mean edge, and 25 is
        // that five squared.
        if (farthest < 25 * still * still) continue;  // less than an edge
        const int from = placeOf(before), to = placeOf(i);
        // The line has slid so that no piece of the rim lies under the stretch, and a band would
        // have no side to attach to.
        if (to <= from) continue;
        vtkNew<vtkPoints> along, bent;
        for (int k = from; k <= to; ++k) along->InsertNextPoint(rim[(k + count) % count].data());
        // Both curves share their first and last point, so the band narrows to nothing where the
        // line meets the rim. The resting points of the line give way to the rim points there, and
        // only those between them are taken over.
        bent->InsertNextPoint(along->GetPoint(0));
        for (int k = before + 1; k < i; ++k) bent->InsertNextPoint(line[k % count].data());
        bent->InsertNextPoint(along->GetPoint(to - from));
        xPolyDataPtr band = MakePolyData();
        xMeshLibrary::TriangulateContours(along, bent, band.get(), false, nullptr);
        xMeshLibrary::CleanPolys(band.get(), band.get(), false);
        // An edge from the middle of the stretch, away from the ends where the curves meet: places
        // 2 and 6 give the edge from 4 to 5.
        const int middle = (from + to) / 2;
        TurnAlong(*band, rim[(middle + count) % count], rim[(middle + 1 + count) % count]);
        bands.push_back(std::move(band));
    }
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(bands, all, false, false);
    return all;
}

bool xBoundaryEdgesExtensionWidget::IsBent(const Border& border) const {
    // Only the longest border can be the one that the line was taken from. A drawn curve has no
    // line, so its size differs and it fails here.
    if (m_target.GetLine().size() != border.points.size() || border.points != m_borders.front().points) return false;
    const auto surface = m_object->GetMesh()->polygon_tree();
    const float still = FindStill(border);
    // When every point has been dragged away from the surface, nothing is left to attach to and
    // MakeBand builds a full ring.
    return std::ranges::any_of(m_target.GetLine(),
                               [&](const vec3d& p) { return bool(surface->closest(ToOwn(p), still * still)); });
}

xPolyDataPtr xBoundaryEdgesExtensionWidget::MakeBand(const Border& border) const {
    if (IsBent(border)) return BendBorder(border);
    vtkNew<vtkPoints> from, to;
    const auto own = m_object->GetMesh()->Points();
    for (const long long p : border.points) from->InsertNextPoint(own[p].data());
    // As many samples as the border has points, so that the two loops can be joined point to
    // point.
    for (const vec3f& p : m_target.Sample(static_cast<int>(border.points.size())))
        to->InsertNextPoint(ToOwn(vec3d(p)).data());
    xPolyDataPtr band = MakePolyData();
    // An empty band tells the callers that there is nothing to add for this border.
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
    // Both sums run over the same number of points, so their quotient is mean width by mean edge.
    // With 50 points, widths adding up to 500 and edges to 100, the band gets 5 rows, about as
    // high as the border's edges are long. At least one row is needed, and 100 bound the work.
    const int rows = std::clamp(static_cast<int>(std::lround(width / edge)), 1, 100);
    xMeshLibrary::TriangulateEqualCurves(from, to, band.get(), true, rows);

    TurnAlong(*band, own[border.points[0]], own[border.points[1]]);
    return band;
}

void xBoundaryEdgesExtensionWidget::ShowBands() {
    // Clears the old preview in any stage, so bands vanish as soon as the choice of borders is
    // left.
    m_bands->Initialize();
    if (m_stage == Stage::Choosing && m_selection && IsObjectAlive()) {
        // `bands` owns the meshes and `all` only points to them for concat, so it has to outlive
        // that call.
        std::vector<xPolyDataPtr> bands;
        std::vector<vtkPolyData*> all;
        const std::vector<Border> selected = SelectedBorders();
        for (const Border& border : selected)
            if (xPolyDataPtr band = MakeBand(border); band->HasPolys())
                all.push_back(bands.emplace_back(std::move(band)).get());
        SetHint(
            all.empty() && !selected.empty()
                ? QObject::tr("The curve still lies on the border. Reject, and drag it to where the border shall end.")
                : QObject::tr("Click the borders to extend, then accept."));
        if (!all.empty()) {
            const xPolyDataPtr shown = MakePolyData();
            ml::vtk::poly::concat(all, shown.get(), false);
            // The bands were built in the object's frame, but the actor draws in the world.
            shown->TransformPoints(m_object->GetTransform(), false);
            m_bands->ShallowCopy(shown.get());
        }
        m_params.SetAcceptExtensionBoundaryEnable(!all.empty());
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryEdgesExtensionWidget::Extension() {
    std::vector<xPolyDataPtr> bands;
    // Built before the edit, because MakeBand reads the object's mesh and the borders refer to its
    // point numbers.
    for (const Border& border : SelectedBorders()) bands.push_back(MakeBand(border));
    const bool extended = Edit([&](xPolyData& mesh, Job& job) -> Status {
        std::vector<xPolyData*> all{&mesh};
        for (const xPolyDataPtr& band : bands) {
            if (!band->HasPolys()) continue;
            all.push_back(band.get());
            if (!m_target.BendsLine()) continue;
            // Bands from a bent line are remeshed to the mean edge length of the mesh, so that
            // their triangles match its own. A drawn curve gets its rows by width instead.
            const double edge = xMeshLibrary::MeanEdgeLength(&mesh, true);
            // A failed or cancelled remeshing leaves the edit before anything has been merged.
            if (const Status even = xMeshLibrary::IsotropicRemesher(band.get(), edge, true, band.get(), job); !even)
                return even;
        }
        // The first entry is the mesh itself, so fewer than two means that no border gave a band.
        if (all.size() < 2)
            return Fail(Failure::Kind::NoResult,
                        QObject::tr("The border can't be extended to the curve.").toStdString());
        xMeshLibrary::MergePolys(all, &mesh, false, false);
        return {};
    });
    // End rather than Finish, as the edit changes the mesh and a new detection would otherwise
    // bring the tool back to its start.
    if (extended) End();
}
