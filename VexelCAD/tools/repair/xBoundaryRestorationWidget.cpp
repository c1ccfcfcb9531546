/*
 * Fills gaps at the borders of a mesh, one after the other, in a copy that reaches the object when
 * applied. Clicks on borders become places, and places in pairs choose a stretch; MakeOutline
 * closes it with the bent curve, or joins two stretches by two sides. UpdateFilling has that
 * outline filled in the background and shows the result, kept in m_filled. When the next gap is
 * begun, m_filled becomes m_copy, the mesh that later fillings start from. Places are indices into
 * m_borders, which belong to m_copy, so both have to change together.
 */
#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor curveColor(252 / 255.f, 102 / 255.f, 0), patchColor(0.99f, 0.75f, 0.45f);
/// A press and a release so near to each other are a click, in pixels before scaling.
constexpr double stillness = 4;

}  // namespace

// Holds one snapshot of the tool and swaps it with the present state, so the same exchange serves
// undo and redo. The mesh in it is shared, not copied, and stays alive as long as the step does.
class xBoundaryRestorationWidget::Undo : public xWidgetUndo {
public:
    Undo(xBoundaryRestorationWidget* tool, State state) : m_tool(tool), m_state(std::move(state)) {}
    void OnUndo() override {
        // Has to be taken before SetState overwrites it, or redo would have nothing to return to.
        const State now = m_tool->GetState();
        m_tool->SetState(m_state);
        m_state = now;
    }
    void OnRedo() override { OnUndo(); }

private:
    xBoundaryRestorationWidget* m_tool;
    State m_state;
};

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
    std::shared_ptr<xPolyData> mesh = MakePolyData();
    m_object->GetMesh(mesh.get());
    // Measured in the object's frame; lengths on the screen side are in world units and are
    // converted with ToOwn before they are compared with it.
    m_edge = xMeshLibrary::MeanEdgeLength(mesh.get(), true);
    m_copy = std::move(mesh);
    // A filling of the earlier mesh must go before Reset, which would otherwise take it as the
    // mesh to go on with.
    m_filled.reset();
    UpdatePicker();
    Reset();
}

void xBoundaryRestorationWidget::UpdatePicker() {
    std::vector<CurvePicker::Curve> lines;
    for (const Border& border : m_borders) lines.push_back(border.line);
    // The curves have the order of m_borders, so the curve index of a hit is used directly as the
    // border index of a place.
    m_picker.SetCurves(lines, true);
}

void xBoundaryRestorationWidget::SetMesh(std::shared_ptr<xPolyData> mesh) {
    // Steps that change only places or the curve keep the same mesh, and the search for borders is
    // spared.
    if (m_copy == mesh) return;
    m_copy = std::move(mesh);
    // This renumbers the borders. Places from before no longer fit, so callers clear or replace
    // them.
    SetBorders(FindBorders(m_copy.get()));
    UpdatePicker();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xBoundaryRestorationWidget::Reset() {
    SetHint(m_params.BridgeMode.Value
                ? QObject::tr("Click two places on each of the two stretches to join, then press Apply.")
                : QObject::tr("Click two places on a border and bend the curve between them. Go on at the next gap, or "
                              "press Apply."));
    // The recorded steps hold places that were set under the former mode or mesh, so they go too.
    xDocument::GetUndoManager()->Remove<Undo>(false, true);
    m_curve.Restart({});
    m_places.clear();
    // A finished filling is kept as the new starting mesh, so changing the mode does not lose it.
    if (m_filled) SetMesh(m_filled);
    UpdateFilling();
}

void xBoundaryRestorationWidget::SetState(const State& state) {
    // The mesh comes first, because the places index its borders. The filling is not part of the
    // state and is computed again at the end.
    SetMesh(state.mesh);
    m_places = state.places;
    m_curve.SetPoints(state.curve);
    UpdateFilling();
}

void xBoundaryRestorationWidget::Record(State before) {
    xDocument::GetUndoManager()->PushPop(this, std::make_unique<Undo>(this, std::move(before)),
                                         QObject::tr("Points Modified"), TUndoEvent::Refresh);
}

void xBoundaryRestorationWidget::AddPlace(const Place& place) {
    // Places come in pairs on one border.
    if (IsHalfPlaced() && (place.border != m_places.back().border || place.point == m_places.back().point))
        m_places.pop_back();
    m_places.push_back(place);
    if (!m_params.BridgeMode.Value && m_places.size() == 2) m_curve.SetPoints({Where(m_places[0]), Where(m_places[1])});
    UpdateFilling();
}

int xBoundaryRestorationWidget::NearestPoint(int border, int x, int y, xViewWidget* view) const {
    const std::vector<vec3f>& line = m_borders[border].line;
    const auto away = [&](const vec3f& p) {
        // Compared in pixels without regard to depth, so a point on the far side of the border can
        // be the nearest.
        const vec3d at = view->WorldToDisplay(vec3d(p));
        return std::hypot(at.x - x, at.y - y);
    };
    return static_cast<int>(std::ranges::min_element(line, {}, away) - line.begin());
}

void xBoundaryRestorationWidget::PlaceSecond(int x, int y, xViewWidget* view) {
    const int border = m_places.back().border, point = NearestPoint(border, x, y, view);
    // Needs a waiting first place. Hitting that same point again changes nothing and leaves no
    // undo step.
    if (point == m_places.back().point) return;
    State before = GetState();
    AddPlace({border, point});
    Record(std::move(before));
}

/// The ends of the curve stay on the border.
std::optional<vec3d> xBoundaryRestorationWidget::Slide(int point, int x, int y, xViewWidget* view) {
    const int last = static_cast<int>(m_curve.GetPoints().size()) - 1;
    // Points between the ends move freely, with their present position as the reference for depth.
    if (point != 0 && point != last) return view->DisplayToWorld(x, y, &m_curve.GetPoints()[point]);
    const auto hit = m_picker.Pick(x, y, view, m_object);
    Place& own = m_places[point != 0];
    // An end gets no new position when the mouse is off the border, over another border, or on the
    // point of the other end, where the stretch would shrink to nothing.
    if (!hit || hit.curve != own.border || hit.segment == m_places[point == 0].point) return {};
    own.point = hit.segment;
    ShowPlaces();
    return Where(own);
}

/// Undo brings back points of the curve, and its ends with them.
void xBoundaryRestorationWidget::OnCurveChanged() {
    const std::vector<vec3d>& points = m_curve.GetPoints();
    // Without both ends there is no stretch for the curve to close.
    if (points.size() < 2 || m_places.size() != 2) return;
    for (const int end : {0, 1}) {
        const std::vector<vec3f>& line = m_borders[m_places[end].border].line;
        const vec3f at(end == 0 ? points.front() : points.back());
        // The places are derived from the curve here, not the other way round: each end takes the
        // border point nearest to it.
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
    // Both ways follow the order of the border and wrap at its end. On a border of 10 evenly
    // spaced points, places 1 and 8 give 1 to 8 or 8, 9, 0, 1; the second is shorter and is
    // returned. The result can therefore start at b, and callers must look at its front and back.
    // Length decides, not the number of points.
    std::vector<int> there = run(a.point, b.point), back = run(b.point, a.point);
    return measure(there) <= measure(back) ? there : back;
}

vec3f xBoundaryRestorationWidget::Inward(const Place& place) const {
    const Border& border = m_borders[place.border];
    const std::size_t count = border.line.size();
    const vec3f& p = border.line[place.point];
    // The direction of the border, taken across the point from one neighbour to the other. Adding
    // count before subtracting 1 keeps the index from going negative at point 0.
    const vec3f along = border.line[(place.point + 1) % count] - border.line[(place.point + count - 1) % count];
    const auto around = m_copy->point_point_connectivity();
    vec3f inward;
    // The edges to the neighbours add up to a direction that leans into the surface. Taking off
    // its part along the border leaves the right angle.
    for (const int other : (*around)[static_cast<int>(border.points[place.point])])
        inward += ToWorld(m_copy->Points()[other]) - p;
    if (length2(along) > 0) inward -= along * (dot(inward, along) / length2(along));
    // Stays zero if nothing remains, and the side then leaves along the straight connection.
    return length2(inward) > 0 ? normalized(inward) : vec3f();
}

std::vector<vec3f> xBoundaryRestorationWidget::Side(const Place& from, const Place& to) const {
    const vec3f a(Where(from)), b(Where(to));
    const float gap = length(b - a);
    // With both tangents equal to b - a, the curve below is a straight line with even steps. That
    // is the flat case.
    vec3f leaves = b - a, arrives = b - a;
    if (m_params.BridgeType.Selected == 1) {
        // As if the curve came out of the surface and ran on into it.
        leaves = (b - a - Inward(from) * (gap / 2)) / 1.5f;
        arrives = (b - a + Inward(to) * (gap / 2)) / 1.5f;
    }
    // Pieces are about as long as the edges of the mesh: a gap of 5 at an edge length of 0.5 gives
    // 10 pieces and 11 points. A short gap still gets one piece, which adds no points between its
    // ends.
    const int count = std::clamp(static_cast<int>(gap * ToOwn(1) / m_edge), 1, 2000);
    std::vector<vec3f> line;
    for (int i = 0; i <= count; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(count), s = 1 - t;
        // A cubic Hermite curve, which starts at a in the direction of leaves and ends at b in the
        // direction of arrives.
        line.push_back(a * (s * s * (1 + 2 * t)) + b * (t * t * (3 - 2 * t)) + leaves * (t * s * s) -
                       arrives * (t * t * s));
    }
    return line;
}

/// Adds what lies between the ends of the line; these are points of the border.
void xBoundaryRestorationWidget::AddLine(Outline& outline, const std::vector<vec3f>& line) const {
    // New points are numbered as they will be once appended to the mesh. With 100 points in the
    // mesh and 3 added already, the next one is 103; the background job must append them in the
    // same order.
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
        // The stretch may run from b to a, so its real ends are returned for the line that
        // follows.
        const std::vector<int> way = Stretch(a, b);
        for (const int i : way) outline.points.push_back(static_cast<int>(m_borders[a.border].points[i]));
        return std::pair(m_borders[a.border].line[way.front()], m_borders[a.border].line[way.back()]);
    };
    const auto pieces = [&](double length) { return std::clamp(static_cast<int>(length / edge), 1, 2000); };
    if (!m_params.BridgeMode.Value && m_places.size() == 2) {
        const auto [start, end] = add(m_places[0], m_places[1]);
        // A rough sampling just to learn the length, from which the number of final points
        // follows.
        const std::vector<vec3f> rough = m_curve.Sample(100);
        double length = 0;
        for (std::size_t i = 1; i < rough.size(); ++i) length += ml::length(rough[i] - rough[i - 1]);
        std::vector<vec3f> line = m_curve.Sample(pieces(length) + 1);
        // The outline has arrived at the end of the stretch, so the line must begin there and lead
        // back to the start. Otherwise the outline would cross itself.
        if (distance2(line.front(), end) > distance2(line.front(), start)) std::ranges::reverse(line);
        AddLine(outline, line);
    }
    if (m_params.BridgeMode.Value && m_places.size() == 4) {
        const std::vector<int> one = Stretch(m_places[0], m_places[1]), other = Stretch(m_places[2], m_places[3]);
        const int first = m_places[0].border, second = m_places[2].border;
        add(m_places[0], m_places[1]);
        // One stretch, a side, the other stretch and a side back to the beginning. Starting each
        // side at the back of a stretch and ending it at the front of the next keeps the loop
        // going round in one direction.
        AddLine(outline, Side({first, one.back()}, {second, other.front()}));
        add(m_places[2], m_places[3]);
        AddLine(outline, Side({second, other.back()}, {first, one.front()}));
    }
    return outline;
}

void xBoundaryRestorationWidget::ShowPlaces(const Place* next) {
    std::vector<Place> places(m_places);
    if (next) places.push_back(*next);
    std::vector<vec3d> balls;
    // Once there is a curve, its own handles mark the ends.
    if (m_curve.GetPoints().empty())
        for (const Place& place : places) balls.push_back(Where(place));
    shapes::SetBalls(m_balls, balls, 0.4);
    std::vector<vec3f> line;
    if (places.size() >= 2) {
        // The last complete pair: 2 or 3 places give indices 0 and 1, 4 places give 2 and 3. A
        // third place alone leaves the first stretch on view.
        const Place& last = places[places.size() / 2 * 2 - 1];
        for (const int i : Stretch(places[places.size() / 2 * 2 - 2], last))
            line.push_back(m_borders[last.border].line[i]);
    }
    shapes::SetTube(m_stretch, line, false, 0.22);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryRestorationWidget::ShowFilling() {
    xPolyData* const mesh = m_filled ? m_filled.get() : m_copy.get();
    // What is new comes last.
    const auto all = mesh->Triangles();
    // Counted against the object's mesh, which stays unchanged until Apply, so earlier fillings
    // are shown as well. With 1000 triangles in the object and 1040 here, the last 40 are the
    // patch.
    const auto added = all.subspan(std::min(all.size(), m_object->GetMesh()->Triangles().size()));
    const xPolyDataPtr patch = MakePolyData();
    if (!added.empty()) {
        xMeshLibrary::CopyMesh(mesh, patch.get(), false, false);
        patch->SetPolys(ml::vtk::memory::make_polys(std::vector(added.begin(), added.end())));
        patch->TransformPoints(m_object->GetTransform(), false);
    }
    m_patch->ShallowCopy(patch.get());
    m_params.SetApplyEnable(!added.empty());
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryRestorationWidget::UpdateFilling() {
    ShowPlaces();
    // The old filling no longer fits the places. Showing m_copy in between leaves the gaps filled
    // earlier on view.
    m_filled.reset();
    ShowFilling();
    Outline outline = MakeOutline();
    // An unfinished selection gives an empty outline, and a result still on its way would belong
    // to former places.
    if (outline.points.size() < 3) return m_preview.Drop();
    // Has to follow ShowFilling, which may have just enabled the button. It stays off until a
    // result arrives.
    m_params.SetApplyEnable(false);
    const auto mode = m_params.BridgeType.Selected == 1 ? TFillMode::Curved : TFillMode::Flat;
    m_preview.Ask(
        [mesh = m_copy, outline = std::move(outline), mode](Job& job) -> Result<std::shared_ptr<xPolyData>> {
            std::shared_ptr<xPolyData> filled = MakePolyData();
            // The job fills a copy of its own, since m_copy is also held by the undo steps and
            // used for display meanwhile.
            xMeshLibrary::CopyMesh(mesh.get(), filled.get(), false, false);
            vtkNew<vtkPoints> points;
            // The points get an array of their own before new ones are appended, so the mesh the
            // job started from keeps its size.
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
            ShowFilling();
        });
}

void xBoundaryRestorationWidget::Apply() {
    // Without a current filling, m_copy still has the gaps that were filled before it.
    const std::shared_ptr<xPolyData> result = m_filled ? m_filled : m_copy;
    const bool applied = Edit([&](xPolyData& mesh, Job&) -> Status {
        xMeshLibrary::CopyMesh(result.get(), &mesh, false, false);
        return {};
    });
    if (applied) End();
}

bool xBoundaryRestorationWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                             xViewWidget* view) {
    const bool used = xBorderEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!IsHalfPlaced() || m_interacting || !view->IsViewMode3D()) return used;
    const int border = m_places.back().border;
    const Place next{border, NearestPoint(border, x, y, view)};
    // Over the waiting place itself there is no stretch to preview. The place under the mouse is
    // only shown and does not enter m_places.
    ShowPlaces(next.point == m_places.back().point ? nullptr : &next);
    return true;
}

bool xBoundaryRestorationWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_pressed.reset();
    if (!view->IsViewMode3D()) return false;
    const int last = static_cast<int>(m_curve.GetPoints().size()) - 1, point = m_curve.PointAt(x, y, view);
    if (keys == TModifierKeys::Control && point >= 0 && (point == 0 || point == last) && m_places.size() == 2) {
        // Without one of its ends the curve goes; the other end stays.
        State before = GetState();
        // The first point of the curve belongs to place 0, its last to place 1.
        m_places.erase(m_places.begin() + (point != 0));
        m_curve.SetPoints({});
        UpdateFilling();
        Record(std::move(before));
        return true;
    }
    // Handles go before borders, because the ends of the curve lie on the border and would
    // otherwise be taken for new places.
    if (m_curve.OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (keys != TModifierKeys::None) return false;
    auto hit = m_picker.Pick(x, y, view, m_object);
    if (!hit) {
        // A press beside the border may become the second place, but it may also be a drag of the
        // view. That is decided on release, so the press is left to others here.
        if (IsHalfPlaced()) m_pressed = {x, y};
        return false;
    }
    // Taken before anything is cleared, so that one undo step brings back the former places, curve
    // and mesh.
    State before = GetState();
    if (m_places.size() == (m_params.BridgeMode.Value ? 4u : 2u)) {
        m_places.clear();
        m_curve.SetPoints({});
        // The filling stays, and what it left of the borders can be filled next.
        if (m_filled) {
            SetMesh(m_filled);
            // The borders were just renumbered, so the first hit is stale and the same position is
            // picked again. It can miss, as the border there may be closed by now.
            hit = m_picker.Pick(x, y, view, m_object);
        }
    }
    if (hit) AddPlace({hit.curve, hit.segment});
    Record(std::move(before));
    if (IsHalfPlaced()) m_pressed = {x, y};
    return true;
}

/// The second place of a stretch may be clicked beside the border. For a bridge the first drag spans the stretch.
bool xBoundaryRestorationWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto pressed = std::exchange(m_pressed, std::nullopt);
    if (!pressed || !IsHalfPlaced()) return xBorderEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // The limit grows with the screen scaling: 4 pixels at a ratio of 1, 8 at a ratio of 2.
    const bool still = std::hypot(x - pressed->first, y - pressed->second) <= stillness * view->GetPixelRatio();
    const bool onBorder = static_cast<bool>(m_picker.Pick(pressed->first, pressed->second, view, m_object));
    // With a curve, dragging from the border moves the place just set to where the mouse is
    // released.
    if (onBorder && !still && !m_params.BridgeMode.Value) {
        m_places.back().point = NearestPoint(m_places.back().border, x, y, view);
        UpdateFilling();
    } else if (still != onBorder) {
        PlaceSecond(x, y, view);
    }
    return true;
}
