/*
 * Works the surface with a brush whose effect depends on the mode and on the modifier keys. A
 * press, the moves after it and a timer all lead to Dab, which finds the place and its mirror
 * image and lets Apply choose between smoothing, filling, adding, removing and scraping. m_last
 * keeps the latest mouse state for the timer to repeat, and m_dabs counts the dabs of a stroke to
 * decide when triangles are adapted. The timer runs only between press and release, inside the
 * stroke.
 */
#include "VexelCAD/tools/sculpt/xMeshLocalReshapeWidget.h"

#include <QCoreApplication>
#include <array>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/deform/HarmonicDeformation.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;
using ml::vec3f;

namespace {

struct Mode {
    const char* name;
    const char* settings;
};
// In the order of TLocalReshape, whose values serve as indices here without a check: a new mode
// needs its entry at the same position.
constexpr std::array<Mode, 6> Modes{{{QT_TR_NOOP("Smooth"), "Mesh_Smooth"},
                                     {QT_TR_NOOP("Robust Smooth"), "Mesh_RobustSmooth"},
                                     {QT_TR_NOOP("Fill"), "Mesh_Fill"},
                                     {QT_TR_NOOP("Add"), "Mesh_AddMaterial"},
                                     {QT_TR_NOOP("Remove"), "Mesh_RemoveMaterial"},
                                     {QT_TR_NOOP("Scrape"), "Mesh_Scrape"}}};
const Mode& Of(TLocalReshape mode) {
    return Modes[static_cast<std::size_t>(mode)];
}

/// How far one dab raises the surface in the middle, in mm, for each four points of strength.
constexpr float Step = 0.005f;
/// A held brush works on at this pace, in ms.
constexpr int HoldInterval = 30;

}  // namespace

xMeshLocalReshapeWidget::xMeshLocalReshapeWidget(TLocalReshape mode, xMeshLabel* object)
    : xReshapeWidget(object),
      m_mode(mode),
      m_remembered(Of(mode).settings),
      m_round(ReadIntegerSetting("Custom", "HARMONIC_ADD_REMOVE", 0) != 0) {
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_remembered.Keep(m_params.ToolStrength, "ToolStrength");
    m_params.ToolSize.ChangedCallback = [this](float, float) {
        // During a stroke the next dab draws the brush in the new size.
        if (!m_dragging && m_place) ShowBrush(m_place, Radius(), m_last.view);
    };
    m_params.ToolStrength.ChangedCallback = [this](float, float) {
        UpdateColor();
        xDocument::GetDocumentState()->SceneRefresh();
    };
    UpdateColor();
    UpdateDashes(TModifierKeys::None);
    SetHint(QObject::tr("Stroke over the surface. Shift and the wheel change the size."));
    m_hold.setInterval(HoldInterval);
    // The timer is also the context of the connection, so the lambda is dropped together with it.
    QObject::connect(&m_hold, &QTimer::timeout, &m_hold, [this] {
        // A record holds the moves alone.
        const auto busy = [](const char* property) { return qApp->property(property).toBool(); };
        // Dabs from the timer depend on the pace of the machine, and a replay could not repeat
        // them. Those that come from mouse moves still run.
        if (!busy("eventLoggerIsRecording") && !busy("eventLoggerIsReplaying")) Dab(m_last);
    });
}

QString xMeshLocalReshapeWidget::GetLabel() const {
    // The table holds the untranslated text; it is translated here, at the time of the call.
    return QObject::tr(Of(m_mode).name);
}

void xMeshLocalReshapeWidget::UpdateColor() {
    // From blue over green to red.
    const auto& strength = m_params.ToolStrength;
    // Runs from 0 to 4 over the range of strengths. 0 is blue, 1 is cyan, 2 in the middle is
    // green, 3 is yellow and 4 is red.
    const float at = 4 * (strength.Value - strength.Min) / (strength.Max - strength.Min);
    const auto part = [](float value) { return std::clamp(value, 0.f, 1.f); };
    m_outline.SetColor({part(at - 2), at < 2 ? part(at) : part(4 - at), part(2 - at)});
}

/// Dashed where material goes.
void xMeshLocalReshapeWidget::UpdateDashes(TModifierKeys keys) {
    // Shift turns Add into removing, but turns Remove into smoothing, hence the opposite keys.
    m_outline.SetDashed((m_mode == TLocalReshape::Add && keys == TModifierKeys::Shift) ||
                        (m_mode == TLocalReshape::Remove && keys == TModifierKeys::None));
}

void xMeshLocalReshapeWidget::Hover(const Held& at) {
    m_place = Find(at.x, at.y, at.view);
    m_place ? ShowBrush(m_place, Radius(), at.view) : HideBrush();
}

bool xMeshLocalReshapeWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    m_last = {x, y, keys, view};
    if (m_dragging)
        Dab(m_last);
    else
        Hover(m_last);
    return static_cast<bool>(m_place);
}

bool xMeshLocalReshapeWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_last = {x, y, keys, view};
    m_place = Find(x, y, view);
    if (!m_place) return false;
    m_dragging = true;
    // Starting from zero makes the first dab of a stroke one that may adapt the triangles.
    m_dabs = 0;
    // Both smoothing modes name their stroke alike.
    BeginStroke(m_mode == TLocalReshape::RobustSmooth ? QObject::tr("Smooth") : GetLabel());
    Dab(m_last);
    m_hold.start();
    return true;
}

bool xMeshLocalReshapeWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!std::exchange(m_dragging, false)) return false;
    // Stopped before EndStroke, so that no further dab falls outside the stroke.
    m_hold.stop();
    EndStroke();
    // The last dab may have missed the mesh, and then there is no point to show.
    if (m_place) ShowInSlices(m_place.point, view);
    xDocument::GetDocumentState()->UpdateMPRCursorIn3D(nullptr, TRenderingLayer::Scene);
    Hover({x, y, keys, view});
    return false;
}

void xMeshLocalReshapeWidget::Dab(const Held& at) {
    // Restarted even when the mouse is off the mesh, so a held brush keeps trying. Moves that come
    // faster than the interval keep the timer from firing in between.
    m_hold.start();  // counts from the last dab
    m_place = Find(at.x, at.y, at.view);
    if (!m_place) return HideBrush();
    const auto work = [&](Place& place) {
        Join(*place.mesh, at.view);
        if (Apply(place, at.keys)) place.mesh->Refresh(at.view);
    };
    // Mirrored before any work is done, since the first dab may change the mesh on which the other
    // place is looked up.
    Place other = Mirrored(m_place);
    work(m_place);
    if (other) work(other);
    ++m_dabs;
    if (!at.view->IsViewMode3D())
        xDocument::GetDocumentState()->UpdateMPRCursorIn3D(vec3f(m_place.point).data(), TRenderingLayer::Scene);
    ShowBrush(m_place, Radius(), at.view);
}

bool xMeshLocalReshapeWidget::Apply(Place& place, TModifierKeys keys) {
    const float strength = m_params.ToolStrength.Value;
    // Every third dab sees to the triangles; moves alone are quicker.
    const bool adapt = m_dabs % 3 == 0 && keys != TModifierKeys::Control;
    // Strength 50 gives 12 gentle or 25 firm passes, fractions being dropped, and an amount of
    // 12.5 * 0.005 = 0.0625.
    const int gentle = static_cast<int>(strength / 4), firm = static_cast<int>(strength / 2);
    const float amount = strength / 4 * Step;
    // Both keys together smooth gently in every mode, so this comes before the mode is looked at.
    if (keys == TModifierKeys::ShiftControl) return Smooth(place, gentle, false, false, adapt);
    if (keys == TModifierKeys::Shift) {
        switch (m_mode) {
            case TLocalReshape::Add:
                return AddRemove(place, -amount, adapt);
            case TLocalReshape::Smooth:
            case TLocalReshape::Remove:
                return Smooth(place, firm, false, true, adapt);
            case TLocalReshape::Fill:
                return Smooth(place, firm, true, true, adapt);
            default:
                // The remaining modes have no Shift variant. False tells Dab that there is nothing
                // to refresh.
                return false;
        }
    }
    // Control does the same work as no key; its one difference is that adapt is off and the
    // triangles stay as they are.
    if (keys != TModifierKeys::None && keys != TModifierKeys::Control) return false;
    switch (m_mode) {
        case TLocalReshape::Smooth:
            return Smooth(place, gentle, false, false, adapt);
        case TLocalReshape::RobustSmooth:
            return Smooth(place, gentle, false, true, adapt);
        case TLocalReshape::Fill:
            // Five dabs without coarsening alternate with five that ask for it. As it also takes
            // adapt, of the first ten dabs (0 to 9) only 6 and 9 coarsen.
            return Smooth(place, gentle, true, m_dabs % 10 >= 5, adapt);
        case TLocalReshape::Add:
            return AddRemove(place, amount, adapt);
        case TLocalReshape::Remove:
            return AddRemove(place, -amount, adapt);
        case TLocalReshape::Scrape:
            return Scrape(place);
    }
    return false;
}

namespace {

// Needs the object's option and an unprotected vertex; an empty mask protects nothing. Only the
// vertex under the mouse is looked at, not the whole area of the brush.
bool Allows(const SculptedMesh& mesh, int vertex, int option) {
    const auto& protection = mesh.GetObject()->GetProtectionMask();
    return (mesh.GetObject()->GetFreeformOptions() & option) && (protection.empty() || !protection[vertex]);
}

}  // namespace

bool xMeshLocalReshapeWidget::Smooth(Place& place, int iterations, bool fill, bool coarsen, bool adapt) {
    if (!Allows(*place.mesh, place.vertex, fill ? MayFill : MaySmooth)) return false;
    xml::xFreeFormTool& tool = place.mesh->GetTool();
    const vec3f centre = place.mesh->ToMesh(place.point);
    // Done before the smoothing, which then evens out the new triangles too. The centre was taken
    // beforehand and stays where the mouse hit.
    if (adapt && coarsen) place.mesh->Coarsen(place.vertex, centre, Radius());
    tool.LocalLaplacianSmoothing(place.vertex, centre, Radius(), 1, iterations, fill);
    return true;
}

bool xMeshLocalReshapeWidget::AddRemove(Place& place, float amount, bool adapt) {
    // The sign of the amount tells removing from adding, and so which permission is needed.
    if (!Allows(*place.mesh, place.vertex, amount < 0 ? MayRemove : MayAdd)) return false;
    xml::xFreeFormTool& tool = place.mesh->GetTool();
    const vec3f centre = place.mesh->ToMesh(place.point);
    if (adapt) place.mesh->Refine(place.vertex, centre, Radius());
    // The amount is one of the world.
    const float scale = length(place.mesh->WayToMesh({1, 0, 0}));
    if (m_round)
        RaiseRound(place, amount * scale);
    else
        tool.LocalAddRemoveMaterial(place.vertex, centre, Radius(), amount * scale);
    return true;
}

// Raises the region as one smooth swelling: its surroundings are held, a small triangle of points
// in the middle is lifted, and a harmonic deformation spreads the lift between them. The direction
// is the mean normal of the region. When it leaves early, AddRemove still reports work done, as
// the refinement may have changed the mesh.
void xMeshLocalReshapeWidget::RaiseRound(const Place& place, float amount) {
    xml::xFreeFormTool& tool = place.mesh->GetTool();
    xPolyData* const mesh = place.mesh->GetObject()->GetMesh();
    const auto& protection = place.mesh->GetObject()->GetProtectionMask();
    // Has to come first: the nodes asked for next are those of the region set here.
    tool.UpdateLocalRegion(place.vertex, place.mesh->ToMesh(place.point), Radius());
    std::vector<int> region = tool.GetNodesInsideRegion(), held;
    const std::vector<int> middle = tool.neighbours(place.vertex);
    const auto* const normals = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
    // One flag for each point of the mesh. It makes the test for membership quick and keeps a ring
    // point with several neighbours in the region from being added twice.
    std::vector<unsigned char> inside(mesh->Points().size());
    vec3f up;
    for (const int id : region) {
        inside[id] = 1;
        up += normals[id];
    }
    // The ring around the region stays, and so does what is protected in it.
    for (std::size_t i = 0, count = region.size(); i < count; ++i) {
        if (!protection.empty() && protection[region[i]]) held.push_back(region[i]);
        for (const int other : tool.neighbours(region[i]))
            if (!std::exchange(inside[other], 1)) {
                region.push_back(other);
                held.push_back(other);
            }
    }
    // A point cannot be held and lifted at once, so nothing is raised if a neighbour of the middle
    // is protected or on the ring, or if there are too few neighbours.
    if (middle.size() < 2 || std::ranges::any_of(middle, [&](int id) { return std::ranges::count(held, id) > 0; }))
        return;
    // The lifted points go behind those that stay. The call below gets one list for both, so keep
    // this order.
    held.insert(held.end(), {place.vertex, middle[0], middle[1]});
    std::vector<int> faces;
    const auto triangles = mesh->Triangles();
    // Takes the triangles whose three corners are all in region; those that reach beyond the ring
    // would refer to points that are not in the list.
    for (const int t : tool.triangles_around(region))
        if (std::ranges::all_of(triangles[t], [&](auto id) { return inside[id]; })) faces.push_back(t);
    std::vector<vec3f> before, after;
    const auto points = mesh->Points();
    for (const int id : region) before.push_back(points[id]);
    if (!xLibiglLibrary::HarmonicDeformation(mesh, region, faces, held, normalized(up) * amount)) return;
    // The deformation has written into the mesh itself. Its result is collected in the order of
    // region and the old positions are put back, so that the tool makes the move from the
    // unchanged surface.
    for (std::size_t i = 0; i < region.size(); ++i) after.push_back(std::exchange(points[region[i]], before[i]));
    tool.place(region, after);
}

bool xMeshLocalReshapeWidget::Scrape(const Place& place) {
    if (!Allows(*place.mesh, place.vertex, MayScrape)) return false;
    const float scale = length(place.mesh->WayToMesh({1, 0, 0}));
    // Strength 50 gives 0.5 in the world, brought to the mesh's scale. Scraping leaves the dab's
    // adapt flag aside.
    place.mesh->GetTool().LocalScrape(place.vertex, Radius(), m_params.ToolStrength.Value / 100 * scale);
    return true;
}

bool xMeshLocalReshapeWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    const auto way = static_cast<float>(steps);
    // One step of the wheel changes the size by two of its steps, or the strength by three.
    // Without Shift or Control alone the wheel is not used here.
    if (keys == TModifierKeys::Shift)
        m_params.SetToolSizeEmit(m_params.ToolSize.Value + 2 * way * m_params.ToolSize.Step, true);
    else if (keys == TModifierKeys::Control)
        m_params.SetToolStrengthEmit(m_params.ToolStrength.Value + 3 * way * m_params.ToolStrength.Step, true);
    else
        return false;
    return true;
}

bool xMeshLocalReshapeWidget::OnKeyPress(int, bool autoRepeat, TModifierKeys keys, xViewWidget*) {
    if (autoRepeat) return false;
    UpdateDashes(keys);
    // Timer dabs take their keys from m_last, so a key pressed during a stroke takes effect even
    // while the mouse rests.
    m_last.keys = keys;
    if (!m_dragging && m_place) ShowBrush(m_place, Radius(), m_last.view);
    return false;
}

bool xMeshLocalReshapeWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    // Only the modifiers handed over matter, not which key moved, so a release is treated like a
    // press.
    return OnKeyPress(key, autoRepeat, keys, view);
}
