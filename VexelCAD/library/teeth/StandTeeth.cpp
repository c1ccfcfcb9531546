/*
 * Finds poses for new teeth in a jaw, from what stands there, what is replaced and marks set by
 * hand. StandTeeth fits an arch through these places, puts each new tooth on it with a first size,
 * and then closes the contacts, run by run, against the teeth that stand. StandInBite calls it
 * repeatedly: first plainly, then with the leaning read from the scan, then with teeth lowered
 * until they clear the other jaw. Each call starts afresh, so what was learnt is carried in the
 * JawRoom and not in the poses.
 */
#include "VexelCAD/library/teeth/StandTeeth.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/StandOnGum.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"

namespace teeth {
namespace {

using ml::cross;
using ml::dot;
using ml::vec3d;

// Measured along the hull's own axes, before any pose scales it.
vec3d SizeOf(const ToothHull& hull) {
    return {hull.Farthest({1, 0, 0}).x - hull.Farthest({-1, 0, 0}).x,
            hull.Farthest({0, 1, 0}).y - hull.Farthest({0, -1, 0}).y,
            hull.Farthest({0, 0, 1}).z - hull.Farthest({0, 0, -1}).z};
}

vec3d TopOf(const ToothHull& hull) {
    return {hull.Centre().x, hull.Centre().y, hull.Farthest({0, 0, 1}).z};
}

/// How many times larger the new tooth becomes to be as large as its room.
double Fit(double room, double own) {
    // A room of 12 mm for a tooth of 6 gives 1.6 and not 2.
    return std::clamp(room / own, .6, 1.6);
}

/// `like`: of its size; may be null.
ToothPose PoseAt(const NewTooth& tooth, const std::vector<vec3d>& places, const vec3d& up, const RowTooth* like) {
    // The place within the jaw, 0 to 15. The first and the last have a neighbour on one side only
    // and use themselves as the other, so that b - a is 1 there and otherwise 2.
    const std::size_t at = OrderOf(tooth.number) % 16, a = at ? at - 1 : at, b = std::min<std::size_t>(at + 1, 15);
    const vec3d right = places[b] - places[a], z = ml::normalized(up);
    // The row's order runs against the tooth's y axis in the upper jaw. What leads along z is
    // taken out, so that the axes stay at right angles.
    const vec3d along = IsUpper(tooth.number) ? -right : right, y = ml::normalized(along - z * dot(along, z));
    const vec3d own = SizeOf(*tooth.hull), flat = right - z * dot(right, z);
    // Marks are set by hand, and tell little of a single tooth.
    vec3d size = vec3d(1, 1, 1) * std::clamp(ml::length(flat) / static_cast<double>(b - a) / own.y, .85, 1.2);
    if (like) {
        const vec3d other = SizeOf(*like->hull);
        size = {Fit(other.x, own.x), Fit(other.y, own.y), Fit(other.z, own.z)};
    }
    const ToothPose pose{cross(y, z) * size.x, y * size.y, z * size.z, {}};
    // The pose had no origin so far; now the middle of the tooth's top comes to its place on the
    // arch.
    return pose.Moved(places[at] - pose(TopOf(*tooth.hull)));
}

/// In a gap a mark lies on the gum. Its tooth becomes as high as those beside it.
void RaiseMarks(std::vector<ToothPlace>& marks, const std::map<int, ToothPlace>& standing, const vec3d& up) {
    const vec3d z = ml::normalized(up);
    std::map<int, double> heights;
    for (const auto& [number, tooth] : standing) heights[OrderOf(number)] = dot(tooth.place, z);
    // The highest go first, since each mark joins the heights by which later ones are judged.
    // Where nothing stands, the highest mark stays and the sunken ones follow it.
    std::ranges::sort(marks, std::greater(), [&](const ToothPlace& mark) { return dot(mark.place, z); });
    constexpr double sunk = 3;
    for (ToothPlace& mark : marks) {
        const int order = OrderOf(mark.number);
        const double own = dot(mark.place, z);
        double usual = own;
        if (!heights.empty()) {
            const auto after = heights.lower_bound(order);
            const auto before = after == heights.begin() ? after : std::prev(after);
            const auto& [from, low] = *before;
            const auto& [to, high] = after == heights.end() ? *before : *after;
            // Between orders 3 and 6 at heights 10 and 13, order 4 should be at 11. A mark at 7.5
            // is raised to that, one at 8.5 stays. Beyond either end the nearest height counts.
            usual = from == to ? low : low + (high - low) * (order - from) / (to - from);
        }
        if (own < usual - sunk) mark.place += z * (usual - own);
        heights[order] = dot(mark.place, z);
    }
}

void Widen(RowTooth& tooth, double factor) {
    // Scaling also shifts the centre, as it works from the pose's origin. The shift is taken back,
    // so that the tooth widens to both sides.
    const vec3d centre = tooth.Centre();
    tooth.pose.y = tooth.pose.y * factor;
    tooth.pose.origin += centre - tooth.Centre();
}

/// Puts the tooth beside the other one, so that they touch.
void Touch(const RowTooth& fixed, RowTooth& moved) {
    const vec3d away = ml::normalized(moved.Centre() - fixed.Centre());
    moved.pose = moved.pose.Moved(away * WayToContact(*fixed.hull, fixed.pose, *moved.hull, moved.pose));
}

/// New teeth side by side, with what stands at both ends or null.
Status Close(std::vector<RowTooth*> run, const RowTooth* before, const RowTooth* after) {
    // The chain has to begin at a tooth that stands. With one only at the far end, the run is
    // built from there backwards.
    if (!before) std::swap(before, after), std::ranges::reverse(run);
    const double usual = ml::length(run.front()->pose.y);
    double over = 0;
    for (int round = 0; before && round < 40; ++round) {
        const RowTooth* last = before;
        for (RowTooth* const tooth : run) Touch(*last, *tooth), last = tooth;
        // With a free end nothing limits the width: one pass of contacts is enough.
        if (!after) break;
        over = WayToContact(*after->hull, after->pose, *last->hull, last->pose);
        if (std::abs(over) < 5e-5) break;
        double width = 0;
        for (const RowTooth* tooth : run) width += SizeOf(*tooth->hull).y * ml::length(tooth->pose.y);
        // `over` is positive where the last tooth reaches into the one after it, negative at a
        // gap. For a run 20 mm wide, 1 mm too much gives .95, a gap of 1 mm gives 1.05. The
        // contacts have to be made anew afterwards, hence the rounds.
        for (RowTooth* const tooth : run) Widen(*tooth, std::clamp(1 - over / width, .5, 1.5));
        if (ml::length(run.front()->pose.y) < .5 * usual)
            return Fail(Failure::Kind::NoResult, "There is no room for tooth " +
                                                     ToothText(run.front()->number).toStdString() +
                                                     " between its neighbours.");
    }
    // Rounds may run out before the finer limit above is met; up to this much is accepted.
    if (std::abs(over) > 0.01)
        return Fail(Failure::Kind::NoResult,
                    "Tooth " + ToothText(run.front()->number).toStdString() + " doesn't fit between its neighbours.");
    return {};
}

}  // namespace

Result<std::vector<RowTooth>> StandTeeth(std::span<const NewTooth> fresh, const JawRoom& jaw) {
    std::map<int, ToothPlace> known;
    std::map<int, const RowTooth*> standing, replaced;
    for (const RowTooth& tooth : jaw.standing) standing[OrderOf(tooth.number)] = &tooth;
    for (const RowTooth& tooth : jaw.replaced) replaced[tooth.number] = &tooth;
    for (const auto* const teeth : {&jaw.standing, &jaw.replaced})
        for (const RowTooth& tooth : *teeth) known[tooth.number] = {tooth.number, tooth.pose(TopOf(*tooth.hull))};
    std::vector<ToothPlace> marks = jaw.marks;
    RaiseMarks(marks, known, jaw.up);
    // A tooth that stands or is replaced keeps its place even if a mark has the same number.
    for (const ToothPlace& mark : marks) known.try_emplace(mark.number, mark);
    if (fresh.empty()) return std::vector<RowTooth>();
    if (known.empty())
        return Fail(Failure::Kind::BadInput, "Mark where at least one tooth of the jaw stands or is to stand.");
    std::vector<ToothPlace> places;
    for (const auto& [number, place] : known) places.push_back(place);
    std::vector<vec3d> arch = FitArch(places, jaw.up);
    for (const auto& [number, way] : jaw.lowered) arch[OrderOf(number) % 16] -= ml::normalized(jaw.up) * way;
    // The tooth that is replaced is the best model, then its standing counterpart on the other
    // side. With neither, the size comes from the spacing of the arch.
    const auto likeness = [&](int number) -> const RowTooth* {
        if (const auto old = replaced.find(number); old != replaced.end()) return old->second;
        const auto other = standing.find(OrderOf(MirroredNumber(number)));
        return other == standing.end() ? nullptr : other->second;
    };

    std::vector<RowTooth> stood;
    for (const NewTooth& tooth : fresh) {
        const auto leaning = jaw.leaning.find(tooth.number);
        const vec3d& up = leaning == jaw.leaning.end() ? jaw.up : leaning->second;
        stood.push_back({tooth.number, PoseAt(tooth, arch, up, likeness(tooth.number)), tooth.hull});
    }
    if (standing.empty()) {
        CloseContacts(stood);
        return stood;
    }
    std::map<int, RowTooth*> waiting;
    // These point into `stood`, which must not grow or shrink from here on.
    for (RowTooth& tooth : stood) waiting[OrderOf(tooth.number)] = &tooth;
    const auto neighbour = [&](int order) {
        const auto found = standing.find(order);
        // Orders 15 and 16 follow each other but belong to different jaws, so they are no
        // neighbours.
        return found == standing.end() || order / 16 != OrderOf(fresh.front().number) / 16 ? nullptr : found->second;
    };
    while (!waiting.empty()) {
        const int first = waiting.begin()->first;
        std::vector<RowTooth*> run;
        for (int order = first; waiting.count(order); ++order) run.push_back(waiting.extract(order).mapped());
        const RowTooth* const before = neighbour(first - 1);
        const RowTooth* const after = neighbour(first + static_cast<int>(run.size()));
        if (before || after) {
            if (Status closed = Close(run, before, after); !closed) return tl::unexpected(closed.error());
            continue;
        }
        // Nothing stands beside them: only among themselves.
        std::vector<RowTooth> own;
        for (const RowTooth* tooth : run) own.push_back(*tooth);
        CloseContacts(own);
        for (std::size_t i = 0; i < run.size(); ++i) *run[i] = own[i];
    }
    return stood;
}

/// How far the tooth has to go back until its chewing side doesn't reach through the surface any more.
static double WayThrough(xPolyData& tooth, const RowTooth& stands, xPolyData& surface) {
    constexpr double inside = 4;
    const vec3d up = ml::normalized(stands.pose.z);
    const auto tree = surface.polygon_tree();
    double most = 0;
    for (const ml::vec3f& own : tooth.Points()) {
        if (own.z < stands.hull->Centre().z) continue;
        const vec3d p = stands.pose(vec3d(own));
        // The ray starts 4 mm below the point and ends at it. A hit after 3 mm means that the
        // point is 1 mm through.
        if (const auto hit = tree->first_hit({p - up * inside, up}, 0, inside)) most = std::max(most, inside - hit.t);
    }
    return most;
}

/// How the scan's own tooth leans in that place, by its front; nothing where there is none.
static std::optional<vec3d> FindLeaning(xPolyData& tooth, const RowTooth& stands, const vec3d& up, xPolyData& scan) {
    constexpr double Outside = 8, Near = 4, Most = 0.6, Uneven = 0.5;  // mm, and the tangent of 31 degrees
    const vec3d z = ml::normalized(up), top = stands.pose(TopOf(*stands.hull));
    vec3d x = ml::normalized(stands.pose.x - z * dot(stands.pose.x, z));
    if (dot(vec3d(scan.GetPointsCenter()) - top, x) < 0) x = -x;  // into the arch
    const xPolyDataPtr placed = PlacedTooth(&tooth, stands.pose);
    const auto own = placed->polygon_tree(), there = scan.polygon_tree();
    constexpr std::array depths{2., 3., 4., 5.};
    std::array<double, depths.size()> behind;
    double middle = 0, mean = 0;
    for (std::size_t i = 0; i < depths.size(); ++i) {
        const ml::rtree::ray in{top - z * depths[i] - x * Outside, x};
        const auto mine = own->first_hit(in, 0, 2 * Outside), its = there->first_hit(in, 0, 2 * Outside);
        // A miss, or a surface too far from the new tooth's, means that the scan has no tooth here
        // to copy.
        if (!mine || !its || std::abs(its.t - mine.t) > Near) return {};
        behind[i] = its.t - mine.t;
        middle += depths[i] / depths.size();
        mean += behind[i] / depths.size();
    }
    double along = 0, all = 0;
    for (std::size_t i = 0; i < depths.size(); ++i) {
        along += (depths[i] - middle) * (behind[i] - mean);
        all += (depths[i] - middle) * (depths[i] - middle);
    }
    // The slope of the best line through the four distances. If the scan lies 0, .2, .4 and .6 mm
    // farther in at 2 to 5 mm depth, it is 1 / 5 = .2, and the top leans outwards by that much per
    // mm.
    const double slope = along / all;
    for (std::size_t i = 0; i < depths.size(); ++i)
        if (std::abs(behind[i] - mean - slope * (depths[i] - middle)) > Uneven) return {};
    return ml::normalized(z - x * std::clamp(slope, -Most, Most));
}

Result<std::vector<RowTooth>> StandInBite(const std::map<int, xPolyData*>& fresh, JawRoom jaw, xPolyData* otherJaw) {
    // `jaw` is a copy, so raised marks, leanings and lowerings don't reach the caller.
    if (jaw.scan && jaw.standing.empty() && jaw.replaced.empty()) RaiseFromGum(jaw.marks, jaw.up, *jaw.scan, otherJaw);
    std::vector<NewTooth> teeth;
    for (const auto& [number, mesh] : fresh) teeth.push_back({number, std::make_shared<ToothHull>(mesh)});
    auto stood = StandTeeth(teeth, jaw);
    if (stood && jaw.scan && jaw.scan->HasPointsPolys()) {
        constexpr int Canine = 3;
        for (const RowTooth& tooth : *stood)
            if (tooth.number % 10 <= Canine)
                if (const auto leaning = FindLeaning(*fresh.at(tooth.number), tooth, jaw.up, *jaw.scan))
                    jaw.leaning[tooth.number] = *leaning;
        if (!jaw.leaning.empty()) stood = StandTeeth(teeth, jaw);
    }
    for (int round = 0; stood && otherJaw && otherJaw->HasPointsPolys(); ++round) {
        constexpr double touch = .01;
        constexpr int most = 10;
        int through = 0;
        for (const RowTooth& tooth : *stood) {
            const double way = WayThrough(*fresh.at(tooth.number), tooth, *otherJaw);
            // The ways add up over the rounds, because StandTeeth begins again from the arch each
            // time. New contacts can change widths and positions, so every tooth is tested again.
            if (way > touch) jaw.lowered[tooth.number] += way, through = tooth.number;
        }
        if (!through) break;
        if (round < most) stood = StandTeeth(teeth, jaw);
        // After ten lowerings a tooth that still reaches through is given up. A lowered row that
        // can't be closed ends with the same message.
        if (round == most || !stood)
            return Fail(Failure::Kind::NoResult,
                        "There is no room for tooth " + ToothText(through).toStdString() + " before the other jaw.");
    }
    return stood;
}

}  // namespace teeth
