/*
 * Holds a working copy of the tooth marks and redraws it after each change. A drag begins by
 * pointing m_held at a marker, at a guide, or at a marker just made for the first waiting tooth;
 * mouse moves shift that entry, and the release hands a copy of all marks to Keep. m_held points
 * into the vectors of m_marks, so nothing may replace or grow them during a drag without setting
 * it anew. Refresh rebuilds the balls, the arch and the labels from m_marks, and m_arch is in turn
 * what DrawAside searches.
 */
#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/teeth/SmoothLine.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

const xColor waits(1, 0.75f, 0), chosen(1, 1, 0);

}  // namespace

xSetTeethMarkersWidget::xSetTeethMarkersWidget(xMeshLabel* scan) : xMeshEditWidget(scan, false) {
    m_parts.Add(m_actors, m_line, m_labels);
    m_line.Add(m_balls, xGlobalSettings::CurveEditHoverColor);
    m_actors.Add(m_next, waits);
    m_line.Add(m_guides, xColor(1, 0, 0));
    m_line.Add(m_curve, xColor(1, 0, 0));
    m_actors.Add(m_preview, xColor(0.75f, 0.75f, 0.75f, 0.45f));
    m_params.SplineMode.ChangedCallback = [this](bool, bool) { Refresh(); };
    Bind(m_params.ResetLandmarks, [this] {
        // The same teeth wait for new places.
        TeethMarks bare;
        // Teeth that lose their marker queue up first, in the order of the arch, and those that
        // waited already follow in the order they had. Guides are not carried over. m_marks itself
        // stays as it is here; the new state goes to Keep.
        for (const ToothMarker& marker : m_marks.markers) bare.waiting.push_back(marker.tooth);
        std::ranges::sort(bare.waiting, {}, &teeth::OrderOf);
        bare.waiting.insert(bare.waiting.end(), m_marks.waiting.begin(), m_marks.waiting.end());
        if (Keep) Keep(bare, QObject::tr("Reset Landmarks"));
    });
    Bind(m_params.ResetTooth, [this] {
        if (Keep) Keep({}, QObject::tr("Reset Tooth"));
    });
}

void xSetTeethMarkersWidget::SetMarkers(TeethMarks marks, int selected) {
    m_marks = std::move(marks);
    m_selected = selected;
    // The old pointer led into the vectors that were just replaced, so a drag under way ends here.
    m_held = nullptr;
    Refresh();
}

void xSetTeethMarkersWidget::SetPreview(const std::vector<xPolyData*>& teeth) {
    const xPolyDataPtr all = MakePolyData();
    // With no teeth the merged mesh stays empty, and copying it below clears the former preview.
    if (!teeth.empty()) xMeshLibrary::MergePolys(teeth, all.get(), true, false);
    m_preview->ShallowCopy(all.get());
    m_preview->Modified();
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

void xSetTeethMarkersWidget::Refresh() {
    std::vector<vec3d> places, guides;
    std::vector<teeth::ToothPlace> known;
    for (const ToothMarker& marker : m_marks.markers) {
        // A hidden marker gets no ball, but it still shapes the arch.
        known.push_back({marker.tooth, vec3d(marker.place)});
        if (!IsHidden(marker)) places.emplace_back(marker.place);
    }
    const bool curved = m_params.SplineMode.Value && !known.empty();  // a guide alone bends nothing
    for (const ToothMarker& guide : m_marks.guides) {
        known.push_back({guide.tooth, vec3d(guide.place)});
        if (curved) guides.emplace_back(guide.place);
    }
    shapes::SetBalls(m_balls, places, 0.5);
    shapes::SetBalls(m_guides, guides, 0.35);
    // Cleared first, so that DrawAside finds nothing when no curve is shown. A filled m_arch also
    // means that there is at least one marker, which DrawAside relies on.
    m_arch.clear();
    m_curve->Initialize();
    // One marker and one guide are enough for a curve, a single marker is not.
    if (curved && known.size() > 1) {
        m_arch = teeth::FitArch(known, m_up);
        shapes::SetTube(m_curve, SmoothLine(m_arch), false, 0.15);
    }
    for (vtkPolyData* const shape : {m_balls.Get(), m_guides.Get(), m_curve.Get()}) shape->Modified();
    const bool any = !m_marks.markers.empty();
    m_params.SetResetLandmarksEnable(any);
    m_params.SetResetToothEnable(any || !m_marks.waiting.empty());
    // This also takes away the ball of the waiting tooth until the mouse moves again.
    ShowLabels({});
}

void xSetTeethMarkersWidget::ShowLabels(const std::optional<vec3d>& next) {
    std::vector<ToolLabels::Label> labels;
    for (const ToothMarker& marker : m_marks.markers)
        if (!IsHidden(marker))
            labels.push_back({NameTooth(marker.tooth), vec3d(marker.place),
                              marker.tooth == m_selected ? chosen : xGlobalSettings::AnnotationColor});
    // A place may be passed only while a tooth waits, since the front of that list is read here.
    if (next) labels.push_back({NameTooth(m_marks.waiting.front()), *next, waits});
    shapes::SetBalls(m_next, next ? std::vector{*next} : std::vector<vec3d>(), 0.5);
    m_next->Modified();
    m_labels.Show(labels);
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

bool xSetTeethMarkersWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    const bool onScan = view->IsViewMode3D() && view->Pick(x, y, {m_object->GetActor()}, place);
    if (m_held) {
        if (onScan) MoveHeld(place, keys == TModifierKeys::Control);
        // Off the scan the held marker stays at its last place, but the move still belongs to the
        // drag.
        return true;
    }
    if (!m_marks.waiting.empty() && view->IsViewMode3D()) ShowLabels(onScan ? std::optional(place) : std::nullopt);
    return false;
}

/// `together`: the markers of an unbroken row go the same way.
void xSetTeethMarkersWidget::MoveHeld(const vec3d& place, bool together) {
    // Has to be measured before the held place is overwritten, because the neighbours are shifted
    // by the same vector.
    const ml::vec3f way = ml::vec3f(place) - m_held->place;
    const int held = teeth::OrderOf(m_held->tooth);
    m_held->place = ml::vec3f(place);
    const auto find = [this](int order) {
        return std::ranges::find(m_marks.markers, order,
                                 [](const ToothMarker& own) { return teeth::OrderOf(own.tooth); });
    };
    // Walks away from the held tooth to both sides until a marker is missing or the jaw ends, 16
    // orders being one jaw. With markers at orders 3, 4, 5 and 7 and 5 held, 4 and 3 go along,
    // while 7 stays because 6 is missing. From 15 the next order is 16, and 16 / 16 differs from
    // 15 / 16, so the other jaw is left alone.
    for (const int step : {-1, 1})
        for (int order = held + step; together && order / 16 == held / 16; order += step) {
            const auto beside = find(order);
            if (beside == m_marks.markers.end()) break;
            beside->place += way;
        }
    Refresh();
}

ToothMarker* xSetTeethMarkersWidget::DrawAside(int x, int y, xViewWidget* view) {
    if (m_arch.empty()) return nullptr;
    // Measured on the display, not in mm, so the curve is equally easy to hit at each zoom. A
    // pixel ratio of 2 gives 16 pixels.
    double nearest = 8 * view->GetPixelRatio();
    std::optional<vec3d> on;
    for (const ml::vec3f& p : SmoothLine(m_arch)) {
        const vec3d at = view->WorldToDisplay(vec3d(p));
        if (const double away = std::hypot(at.x - x, at.y - y); away < nearest) nearest = away, on = vec3d(p);
    }
    if (!on) return nullptr;
    const auto closest = std::ranges::min_element(m_arch, {}, [&](const vec3d& p) { return distance(p, *on); });
    // The arch holds one jaw, so its index needs the offset of that jaw: index 3 in a lower arch
    // is order 16 + 3 = 19.
    const int first = teeth::IsUpper(m_marks.markers.front().tooth) ? 0 : 16;
    const int tooth = teeth::NumberOf(first + static_cast<int>(closest - m_arch.begin()));
    // A tooth with a marker is moved by that marker, so it gets no guide as well.
    if (std::ranges::count(m_marks.markers, tooth, &ToothMarker::tooth)) return nullptr;
    const auto known = std::ranges::find(m_marks.guides, tooth, &ToothMarker::tooth);
    return known != m_marks.guides.end() ? &*known : &m_marks.guides.emplace_back(tooth, ml::vec3f(*closest));
}

bool xSetTeethMarkersWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || (keys != TModifierKeys::None && keys != TModifierKeys::Control)) return false;
    vec3d place;
    const bool onScan = view->Pick(x, y, {m_object->GetActor()}, place);
    constexpr double reach = 1.5;
    // Markers are searched before guides, and the first one within reach is taken, even if a later
    // one is nearer.
    for (auto* const all : {&m_marks.markers, &m_marks.guides})
        for (ToothMarker& marker : *all)
            if (onScan && !m_held && !IsHidden(marker) && distance(vec3d(marker.place), place) < reach)
                m_held = &marker;
    // An existing mark under the mouse goes before a waiting tooth, and Control places nothing.
    m_added = !m_held && onScan && keys == TModifierKeys::None && !m_marks.waiting.empty();
    if (m_added) {
        // The pointer is taken from the new element, after the vector may have moved its contents.
        // Erasing guides below doesn't touch it, as they are in another vector.
        m_held = &m_marks.markers.emplace_back(m_marks.waiting.front(), ml::vec3f(place));
        m_marks.waiting.erase(m_marks.waiting.begin());
        // What only bent the arch there gives way.
        std::erase_if(m_marks.guides, [this](const ToothMarker& guide) { return guide.tooth == m_held->tooth; });
        Refresh();
    }
    // Tried last and also beside the scan, since the curve can be seen where there is no surface
    // under it.
    if (!m_held && keys == TModifierKeys::None) m_held = DrawAside(x, y, view);
    return m_held;
}

bool xSetTeethMarkersWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_held, nullptr)) return false;
    // The step's name is settled now, while the marks are copied when the call runs. Keep gets
    // that copy, so its argument stays whole even if it leads back to SetMarkers.
    if (Keep)
        dispatch([this, step = m_added ? QObject::tr("Place Marker") : QObject::tr("Points Modified")] {
            Keep(TeethMarks(m_marks), step);
        });
    return true;
}
