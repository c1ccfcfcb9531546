#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor curveColor(252 / 255.f, 102 / 255.f, 0), patchColor(0.99f, 0.75f, 0.45f);

}  // namespace

xBoundaryRestorationWidget::xBoundaryRestorationWidget(xMeshLabel* object)
    : xBorderEditWidget(object), m_curve(this, false, curveColor) {
    m_parts.Add(m_actors, m_curve);
    m_actors.Add(m_balls, curveColor);
    m_actors.Add(m_stretch, curveColor);
    m_actors.Add(m_patch, patchColor);
    m_remembered.Keep(m_params.BridgeMode, "Bridge_Mode");
    m_remembered.Keep(m_params.BridgeType, "Fill_Type");
    m_params.SetApplyEnable(false);
    m_params.BridgeMode.ChangedCallback = [this](bool, bool) { Reset(); };
    m_params.BridgeType.ChangedCallback = [this](int, int) { UpdateFilling(); };
    Bind(m_params.Apply, [this] { Apply(); });
    m_curve.Place = [this](int point, int x, int y, xViewWidget* view) { return Slide(point, x, y, view); };
    m_curve.Released = [this] { OnCurveChanged(); };
}

void xBoundaryRestorationWidget::OnDetected() {
    std::vector<CurvePicker::Curve> lines;
    for (const Border& border : m_borders) lines.push_back(border.line);
    m_picker.SetCurves(lines, true);
    m_copy = MakePolyData();
    m_object->GetMesh(m_copy.get());
    m_edge = xMeshLibrary::MeanEdgeLength(m_copy.get(), true);
    Reset();
}

void xBoundaryRestorationWidget::Reset() {
    SetHint(m_params.BridgeMode.Value
                ? QObject::tr("Click two places on each of the two stretches to join, then press Apply.")
                : QObject::tr("Click two places on a border, bend the curve between them, then press Apply."));
    m_places.clear();
    m_curve.Restart({});
    UpdateFilling();
}

void xBoundaryRestorationWidget::AddPlace(const Place& place) {
    const bool bridge = m_params.BridgeMode.Value;
    const std::size_t count = m_places.size();
    // Places come in pairs on one border.
    const bool second = count % 2 == 1;
    const bool fits = !second || (place.border == m_places.back().border && place.point != m_places.back().point);
    if (count >= (bridge ? 4u : 2u)) m_places.clear();
    if (!fits) m_places.pop_back();
    m_places.push_back(place);
    if (!bridge && m_places.size() == 2) m_curve.Restart({Where(m_places[0]), Where(m_places[1])});
    if (m_places.size() == 1) m_curve.Restart({});
    UpdateFilling();
}

/// The ends of the curve stay on the border.
std::optional<vec3d> xBoundaryRestorationWidget::Slide(int point, int x, int y, xViewWidget* view) {
    const int last = static_cast<int>(m_curve.GetPoints().size()) - 1;
    if (point != 0 && point != last) return view->DisplayToWorld(x, y, &m_curve.GetPoints()[point]);
    const auto hit = m_picker.Pick(x, y, view, m_object);
    Place& own = m_places[point != 0];
    if (!hit || hit.curve != own.border || hit.segment == m_places[point == 0].point) return {};
    own.point = hit.segment;
    ShowPlaces();
    return Where(own);
}

/// Undo brings back points of the curve, and its ends with them.
void xBoundaryRestorationWidget::OnCurveChanged() {
    const std::vector<vec3d>& points = m_curve.GetPoints();
    if (points.size() < 2 || m_places.size() != 2) return;
    for (const int end : {0, 1}) {
        const std::vector<vec3f>& line = m_borders[m_places[end].border].line;
        const vec3f at(end == 0 ? points.front() : points.back());
        const auto nearest = std::ranges::min_element(line, {}, [&](const vec3f& p) { return distance2(p, at); });
        m_places[end].point = static_cast<int>(nearest - line.begin());
    }
    UpdateFilling();
}

std::vector<int> xBoundaryRestorationWidget::Stretch(const Place& a, const Place& b) const {
    const Border& border = m_borders[a.border];
    const int count = static_cast<int>(border.points.size());
    const auto run = [&](int from, int to) {
        std::vector<int> way{from};
        for (int i = from; i != to; way.push_back(i)) i = (i + 1) % count;
        return way;
    };
    const auto measure = [&](const std::vector<int>& way) {
        double sum = 0;
        for (std::size_t i = 1; i < way.size(); ++i) sum += length(border.line[way[i]] - border.line[way[i - 1]]);
        return sum;
    };
    std::vector<int> there = run(a.point, b.point), back = run(b.point, a.point);
    return measure(there) <= measure(back) ? there : back;
}

/// Adds what lies between the ends of the line; these are points of the border.
void xBoundaryRestorationWidget::AddLine(Outline& outline, const std::vector<vec3f>& line) const {
    const int first = static_cast<int>(m_copy->GetNumberOfPoints());
    for (std::size_t i = 1; i + 1 < line.size(); ++i) {
        outline.points.push_back(first + static_cast<int>(outline.added.size()));
        outline.added.push_back(ToOwn(vec3d(line[i])));
    }
}

xBoundaryRestorationWidget::Outline xBoundaryRestorationWidget::MakeOutline() const {
    Outline outline;
    const double edge = m_edge / ToOwn(1);
    const auto add = [&](const Place& a, const Place& b) {
        const std::vector<int> way = Stretch(a, b);
        for (const int i : way) outline.points.push_back(static_cast<int>(m_borders[a.border].points[i]));
        return std::pair(m_borders[a.border].line[way.front()], m_borders[a.border].line[way.back()]);
    };
    const auto pieces = [&](double length) { return std::clamp(static_cast<int>(length / edge), 1, 2000); };
    if (!m_params.BridgeMode.Value && m_places.size() == 2) {
        const auto [start, end] = add(m_places[0], m_places[1]);
        const std::vector<vec3f> rough = m_curve.Sample(100);
        double length = 0;
        for (std::size_t i = 1; i < rough.size(); ++i) length += ml::length(rough[i] - rough[i - 1]);
        std::vector<vec3f> line = m_curve.Sample(pieces(length) + 1);
        if (distance2(line.front(), end) > distance2(line.front(), start)) std::ranges::reverse(line);
        AddLine(outline, line);
    }
    if (m_params.BridgeMode.Value && m_places.size() == 4) {
        const auto join = [&](const vec3f& from, const vec3f& to) {
            const int count = pieces(length(to - from));
            std::vector<vec3f> line;
            for (int i = 0; i <= count; ++i)
                line.push_back(from + (to - from) * (static_cast<float>(i) / static_cast<float>(count)));
            AddLine(outline, line);
        };
        const auto [start, end] = add(m_places[0], m_places[1]);
        const std::vector<int> other = Stretch(m_places[2], m_places[3]);
        join(end, m_borders[m_places[2].border].line[other.front()]);
        const auto [otherStart, otherEnd] = add(m_places[2], m_places[3]);
        join(otherEnd, start);
    }
    return outline;
}

void xBoundaryRestorationWidget::ShowPlaces() {
    std::vector<vec3d> balls;
    if (m_curve.GetPoints().empty())
        for (const Place& place : m_places) balls.push_back(Where(place));
    shapes::SetBalls(m_balls, balls, 0.4);
    std::vector<vec3f> line;
    if (m_places.size() >= 2) {
        const Place& last = m_places[m_places.size() / 2 * 2 - 1];
        for (const int i : Stretch(m_places[m_places.size() / 2 * 2 - 2], last))
            line.push_back(m_borders[last.border].line[i]);
    }
    shapes::SetTube(m_stretch, line, false, 0.22);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryRestorationWidget::UpdateFilling() {
    ShowPlaces();
    m_filled.reset();
    m_patch->Initialize();
    m_params.SetApplyEnable(false);
    Outline outline = MakeOutline();
    if (outline.points.size() < 3) return m_preview.Drop();
    const auto mode = m_params.BridgeType.Selected == 1 ? TFillMode::Curved : TFillMode::Flat;
    m_preview.Ask(
        [mesh = m_copy, outline = std::move(outline), mode](Job& job) -> Result<std::shared_ptr<xPolyData>> {
            std::shared_ptr<xPolyData> filled = MakePolyData();
            xMeshLibrary::CopyMesh(mesh.get(), filled.get(), false, false);
            vtkNew<vtkPoints> points;
            points->DeepCopy(filled->GetPoints());
            for (const vec3f& p : outline.added) points->InsertNextPoint(p.data());
            filled->SetPoints(points);
            if (const Status done = FillPolygon(filled.get(), outline.points, mode, job); !done)
                return tl::unexpected(done.error());
            return filled;
        },
        [this](Result<std::shared_ptr<xPolyData>> filled) {
            if (!filled) {
                xError::ShowError(QObject::tr("Could not fill the hole. Please modify the closing boundary."),
                                  QObject::tr("Hole filling error"));
                return;
            }
            m_filled = std::move(*filled);
            // What is new comes last.
            const auto added = m_filled->Triangles().subspan(m_copy->Triangles().size());
            const xPolyDataPtr patch = MakePolyData();
            xMeshLibrary::CopyMesh(m_filled.get(), patch.get(), false, false);
            patch->SetPolys(ml::vtk::memory::make_polys(std::vector(added.begin(), added.end())));
            patch->TransformPoints(m_object->GetTransform(), false);
            m_patch->ShallowCopy(patch.get());
            m_params.SetApplyEnable(true);
            xDocument::GetDocumentState()->SceneRefresh();
        });
}

void xBoundaryRestorationWidget::Apply() {
    if (!m_filled) return;
    const bool applied = Edit([&](xPolyData& mesh, Job&) -> Status {
        xMeshLibrary::CopyMesh(m_filled.get(), &mesh, false, false);
        return {};
    });
    if (applied) End();
}

bool xBoundaryRestorationWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_curve.OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    const auto hit = m_picker.Pick(x, y, view, m_object);
    if (!hit || keys != TModifierKeys::None) return false;
    AddPlace({hit.curve, hit.segment});
    return true;
}
