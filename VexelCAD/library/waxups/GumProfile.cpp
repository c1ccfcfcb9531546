/*
 * Builds the surface between the edge of a crown's inside and the gum, and cuts the wax open where
 * it meets that border. All measuring happens in a frame around the middle of the edge: z runs
 * along the direction of removal, and the distance from that axis is the width. Three functions
 * give a Profile of a few control rings with 16 points each. SampleGumProfile refines it to one
 * column for each edge point, and LeadToGum joins those rings to the inside as one mesh. Control
 * rings are stored outside the frame, because each call builds its own from the inside and
 * direction it gets.
 */
#include "VexelCAD/library/waxups/GumProfile.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"

using abutments::Frame;
using abutments::Profile;
using abutments::Ring;
using abutments::Rings;
using ml::vec3d;
using ml::vec3f;

namespace waxups {

namespace {

constexpr int Points = 16;    ///< of a control ring
constexpr double Least = .1;  ///< from the edge of the inside to the gum
constexpr double Below = 6;   ///< the lowest gum under that edge

/// Where an inside ends.
struct edge {
    // Has to stay declared before the frame: members are set up in the order of their declaration,
    // and the frame takes its middle from these points after the border was moved into them.
    Ring points;
    Frame frame;
    std::vector<vec3d> placed;  ///< in the frame

    edge(xPolyData* inside, const vec3f& direction) : edge(crowns::BorderOf(inside), normalized(direction)) {}
    // Gives 0 where the edge doesn't cross that way, which happens when the middle lies outside
    // it. NeedEdge turns this 0 into a failure.
    double RadiusOn(const vec3d& way) const {
        const auto passing = abutments::FindPassing(placed, way);
        return passing ? std::hypot(passing->x, passing->y) : 0;
    }

private:
    edge(Ring border, const vec3f& up) : points(std::move(border)), frame(abutments::Middle(points), up) {
        for (const vec3f& p : points) placed.push_back(frame.In(p));
    }
};

// Unit directions in the plane of the frame: with a count of 16, number 4 points along y.
vec3d Way(int i, int count) {
    const double angle = 2 * std::numbers::pi * i / count;
    return {std::cos(angle), std::sin(angle), 0};
}

/// How far out the surface is at that height.
std::optional<double> ReachAt(xPolyData* surface, const Frame& frame, const vec3d& way, double height) {
    constexpr double Far = 15;
    // The ray runs from far outside to the axis, so the first hit is the outermost wall and not
    // the one that faces the inside. A hit at t = 0.6 means a reach of 15 * 0.4 = 6.
    const vec3d from(frame.Out(way * Far + vec3d(0, 0, height))), to(frame.Out({0, 0, height}));
    const auto hit = surface->polygon_tree()->first_hit({from, to - from}, 0, 1);
    return hit ? std::optional(Far * (1 - hit.t)) : std::nullopt;
}

/// How far out the wax is just above that height. It may begin higher, with a round underside.
std::optional<double> ReachOf(xPolyData* wax, const Frame& frame, const vec3d& way, double height) {
    constexpr double Just = .3, Near = 1, Step = .5, Highest = 6;
    std::optional<double> begins;
    for (double above = Just; above < Highest; above += Step) {
        const auto reach = ReachAt(wax, frame, way, height + above);
        if (!reach) continue;
        // A hit at 0.3 or 0.8 above is taken at once. A first hit at 1.3 or higher may still be on
        // the round underside, so the next hit above it is looked at too, and the wider of both
        // counts.
        if (begins || above < Near) return std::max(*reach, begins.value_or(0));
        begins = reach;
    }
    return begins;
}

/// Rings up to the margin. On the way there the crown lies on the gum.
Profile WithMargin(std::span<const vec3d> margin, xPolyData* scan, const edge& start) {
    Rings controls(2);
    for (const vec3d& end : margin) {
        const vec3d way = vec3d(end.x, end.y, 0) / std::hypot(end.x, end.y);
        const double radius = start.RadiusOn(way);
        // Can be dereferenced only because callers ran NeedEdge on these same 16 directions.
        // Scaling a margin point towards the axis keeps its direction.
        const vec3d from = *abutments::FindPassing(start.placed, way);
        vec3d middle = way * ((radius + std::hypot(end.x, end.y)) / 2);
        const auto gum = abutments::GumHeight(scan, start.frame, middle, Below);
        // The halfway point follows the gum but never leaves the heights between edge and end, so
        // a groove or a bump there can't bend the surface past either. Without gum below, it takes
        // the mean of both.
        middle.z = std::clamp(gum.value_or((from.z + end.z) / 2), std::min(from.z, end.z), std::max(from.z, end.z));
        controls[0].push_back(start.frame.Out(middle));
        controls[1].push_back(start.frame.Out(end));
    }
    return {controls, {}};
}

/// Outwards from each point. Where the edge turns inwards its points crowd, and they spread on the way.
std::vector<vec3d> EvenWays(std::span<const vec3d> edge) {
    constexpr int Reach = 4;
    const int count = static_cast<int>(edge.size());
    std::vector<vec3d> ways(edge.begin(), edge.end());
    for (int pass = 0; pass < 3; ++pass) {
        const std::vector<vec3d> before = ways;
        for (int i = 0; i < count; ++i) {
            vec3d sum;
            for (int k = -Reach; k <= Reach; ++k) {
                const vec3d& p = before[(i + k + count) % count];
                // Each neighbour counts with its direction alone, not its distance. The lower
                // bound keeps a point on the axis from dividing by zero.
                sum += vec3d(p.x, p.y, 0) / std::max(std::hypot(p.x, p.y), 1e-6);
            }
            ways[i] = normalized(sum);
        }
    }
    return ways;
}

// Tests just the directions of the control points.
Status NeedEdge(const edge& start) {
    for (int i = 0; i < Points; ++i)
        if (start.RadiusOn(Way(i, Points)) == 0)
            return Fail(Failure::Kind::BadInput, "The inside of the crown has no edge around it.");
    return {};
}

/// Places of a closed line around the inside, which may not run back under that.
Result<std::vector<vec3d>> MarginOn(std::span<const vec3f> line, const edge& start) {
    if (const Status there = NeedEdge(start); !there) return tl::unexpected(there.error());
    std::vector<vec3d> curve, margin;
    for (const vec3f& p : line) curve.push_back(start.frame.In(p));
    for (int point = 0; point < Points; ++point) {
        const vec3d way = Way(point, Points);
        const auto passing = abutments::FindPassing(curve, way);
        if (!passing) return Fail(Failure::Kind::BadInput, "The line has to run around the crown.");
        // A line that runs closer than 0.1 outside the edge, or within it, is pushed out to there.
        // With an edge at 4 and a line at 3.5 the place lands at 4.1, and it keeps the height of
        // the line.
        vec3d& place =
            margin.emplace_back(way * std::max(std::hypot(passing->x, passing->y), start.RadiusOn(way) + Least));
        place.z = passing->z;
    }
    return margin;
}

/// Nowhere wider than that, and without what lies flat on the gum. Each column keeps its shape up to there.
void EndWithin(Rings& rings, float widest, const vec3f& up) {
    constexpr float Steep = .35f, Narrow = .1f;
    constexpr std::size_t Reach = 10;
    // The rows are overwritten below while they are still being read, so the shapes come from this
    // copy.
    const Rings whole = rings;
    const std::size_t last = whole.size() - 1, count = whole.front().size();
    std::vector<float> ends;
    for (std::size_t i = 0; i < count; ++i) {
        const auto isWithin = [&](std::size_t row) {
            const vec3f step = whole[row + 1][i] - whole[row][i];
            const float width = distance(whole[row][i], whole[0][i]);
            // Close to the edge any slope will do, or a flat start would end the column at once.
            // Further out a step must climb by more than 0.35 of its length, which needs `up` to
            // have length 1.
            return width < Narrow || (width < widest && dot(step, up) > Steep * length(step));
        };
        // Starts at 1, so that no column shrinks to nothing, and stops before the last row, as the
        // test reads the row after.
        std::size_t end = 1;
        while (end < last && isWithin(end)) ++end;
        ends.push_back(static_cast<float>(end));
    }
    for (std::size_t i = 0; i < count; ++i) {
        float end = 0;
        // The mean of 21 neighbouring columns keeps the new border from jumping. Adding `count`
        // before taking `Reach` away keeps the unsigned index from wrapping, as long as there are
        // at least 10 columns.
        for (std::size_t k = 0; k <= 2 * Reach; ++k) end += ends[(i + k + count - Reach) % count] / (2 * Reach + 1);
        for (std::size_t row = 1; row <= last; ++row) {
            // All rows stay and are spread over the shorter way. If the last row is 20 and the end
            // is 10, row 10 takes the shape from row 5 and row 20 that from row 10.
            const float at = end * static_cast<float>(row) / static_cast<float>(last);
            // Held one below the last row, so that `below + 1` exists even when a column keeps its
            // full length.
            const auto below = std::min(static_cast<std::size_t>(at), last - 1);
            const float part = at - static_cast<float>(below);
            rings[row][i] = whole[below][i] * (1 - part) + whole[below + 1][i] * part;
        }
    }
}

}  // namespace

Result<std::optional<Profile>> FindGumProfile(xPolyData* scan, xPolyData* wax, xPolyData* inside,
                                              const vec3f& direction, bool onTooth) {
    constexpr int Between = 6, Around = Points * Between;
    constexpr double Widest = 6;     // from the edge
    constexpr double Uncovered = 1;  // where more of the tooth shows below its edge, the crown ends there
    constexpr double Steepest = 1.2;
    const edge start(inside, direction);
    if (const Status there = NeedEdge(start); !there) return tl::unexpected(there.error());
    std::vector<std::optional<vec3d>> found(Around);  // radius, nothing, height
    // Not bool, whose vector packs its elements into shared bytes: the threads below write
    // neighbouring ones at the same time.
    std::vector<char> bare(Around);
    ml::alg::parallel_for(Around, [&](long i) {
        const vec3d way = Way(static_cast<int>(i), Around);
        const double least = start.RadiusOn(way) + Least, level = abutments::FindPassing(start.placed, way)->z;
        double radius = least + 1;
        // Width and height depend on each other: the gum is lower or higher further out, and the
        // wax is wider or narrower at that height. Each pass measures one from the other. If one
        // is missing, the last pair found stays.
        for (int pass = 0; pass < 5; ++pass) {
            const auto height = abutments::GumHeight(scan, start.frame, way * radius, Below);
            if (!height) break;
            found[i] = vec3d(radius, 0, *height);
            if (onTooth && *height < level - Uncovered) {
                found[i] = vec3d(least, 0, level);
                bare[i] = 1;
                break;
            }
            const auto reach = ReachOf(wax, start.frame, way, *height);
            if (!reach) break;
            radius = std::clamp(*reach, least, least + Widest);
        }
    });
    if (std::ranges::count(bare, 1) > Around / 3) return std::nullopt;
    std::vector<double> heights;
    for (const auto& one : found)
        if (one) heights.push_back(one->z);
    if (heights.size() < Around / 2) return Fail(Failure::Kind::NoResult, "The scan has no gum around the crown.");
    const double usual = ml::median(heights);
    std::vector<vec3d> margin;
    for (int point = 0; point < Points; ++point) {
        std::vector<double> radii, near;
        // Seven samples around each control point, of which neighbours share the outer ones: point
        // 0 takes 93 to 95 and 0 to 3, point 1 takes 3 to 9. The medians ignore single stray
        // samples.
        for (int k = -Between / 2; k <= Between / 2; ++k)
            if (const auto& one = found[(Between * point + k + Around) % Around])
                radii.push_back(one->x), near.push_back(one->z);
        const vec3d way = Way(point, Points);
        const double least = start.RadiusOn(way) + Least;
        constexpr double Festoon = 3;  // what rises more isn't gum
        vec3d& place = margin.emplace_back(way * (radii.empty() ? least + 1 : std::max(least, ml::median(radii))));
        place.z = near.empty() ? usual : std::clamp(ml::median(near), usual - Festoon, usual + Festoon);
        // On a tooth the margin may sink by at most 1.2 times its width: 0.5 outside the edge it
        // lies no more than 0.6 below it.
        const double drop = Steepest * (std::hypot(place.x, place.y) - start.RadiusOn(way));
        if (onTooth) place.z = std::max(place.z, abutments::FindPassing(start.placed, way)->z - drop);
    }
    // Beside a neighbour a single point may have found the gap behind it.
    std::vector<double> widths;
    for (const vec3d& p : margin)
        widths.push_back(std::hypot(p.x, p.y) - start.RadiusOn(vec3d(p.x, p.y, 0) / std::hypot(p.x, p.y)));
    for (int i = 0; i < Points; ++i) {
        // Compares with the widths from before any change, so the result doesn't depend on where
        // the loop starts. Widths of 1, 3 and 1.5 bring the middle one down to 1.5, while two wide
        // points side by side stay.
        const double most = std::max({Least, widths[(i + 1) % Points], widths[(i + Points - 1) % Points]});
        const double radius = std::hypot(margin[i].x, margin[i].y),
                     nearer = (radius - std::max(0., widths[i] - most)) / radius;
        margin[i].x *= nearer, margin[i].y *= nearer;
    }
    return WithMargin(margin, scan, start);
}

Result<Profile> TakeGumProfile(std::span<const vec3f> line, xPolyData* scan, xPolyData* inside,
                               const vec3f& direction) {
    const edge start(inside, direction);
    return MarginOn(line, start).map([&](const std::vector<vec3d>& margin) { return WithMargin(margin, scan, start); });
}

Result<Profile> TakeCrownProfile(std::span<const vec3f> line, xPolyData* crown, xPolyData* inside,
                                 const vec3f& direction) {
    constexpr int Rows = 4;
    constexpr double Bulge = 0.3;  // by which the crown may narrow again below the line
    const edge start(inside, direction);
    const auto margin = MarginOn(line, start);
    if (!margin) return tl::unexpected(margin.error());
    Rings controls(Rows);
    for (const vec3d& end : *margin) {
        const double radius = std::hypot(end.x, end.y);
        const vec3d way = vec3d(end.x, end.y, 0) / radius, from = *abutments::FindPassing(start.placed, way);
        for (int row = 1; row <= Rows; ++row) {
            const double part = static_cast<double>(row) / Rows, height = from.z + (end.z - from.z) * part;
            const double even = std::hypot(from.x, from.y) * (1 - part) + radius * part;
            // The upper rows follow the crown, and where the ray misses it, a straight way from
            // edge to line. The last row is the line itself.
            const double reach = row < Rows ? ReachAt(crown, start.frame, way, height).value_or(even) : radius;
            if (reach > radius + Bulge)
                return Fail(Failure::Kind::BadInput, "The line has to run below the widest place of the crown.");
            // What passed the test above is still cut to the radius of the line: at a radius of 5,
            // a reach of 5.2 becomes 5. It isn't narrower than the straight way either. The inner
            // minimum keeps rounding from swapping the bounds, which std::clamp doesn't allow.
            controls[row - 1].push_back(
                start.frame.Out(way * std::clamp(reach, std::min(even, radius), radius) + vec3d(0, 0, height)));
        }
    }
    return Profile{controls, {}};
}

Rings SampleGumProfile(const Profile& profile, xPolyData* inside, const vec3f& direction) {
    constexpr double Apart = .05, Step = 1e-3;  // so that it never runs back under the inside
    const edge start(inside, direction);
    Rings controls{start.points};
    const std::vector<vec3d> ways = EvenWays(start.placed);
    std::vector<double> reached;
    for (const vec3d& p : start.placed) reached.push_back(std::hypot(p.x, p.y));
    for (const Ring& ring : profile.controls) {
        std::vector<vec3d> curve;
        for (const vec3f& p : abutments::Sample(ring)) curve.push_back(start.frame.In(p));
        Ring& own = controls.emplace_back();
        for (std::size_t i = 0; i < ways.size(); ++i) {
            const vec3d passing = abutments::FindPassing(curve, ways[i]).value_or(start.placed[i]);
            // Every ring lies at least 0.05 outside the one before, also where the curve isn't
            // crossed and the edge point stands in for it.
            reached[i] = std::max(std::hypot(passing.x, passing.y), reached[i] + Apart);
            own.push_back(start.frame.Out(ways[i] * reached[i] + vec3d(0, 0, passing.z)));
        }
    }
    Rings rings = abutments::Connect(controls, vec3f(start.frame.z), profile.shape);
    // Puts back the exact border points, so that the first ring coincides with the border that
    // LeadToGum joins to.
    rings.front() = start.points;
    for (std::size_t i = 0; i < ways.size(); ++i) {
        double least = std::hypot(start.placed[i].x, start.placed[i].y);
        for (std::size_t row = 1; row < rings.size(); ++row) {
            const vec3d p = start.frame.In(rings[row][i]);
            // The curves between control rings may swing inwards again. Each row is therefore
            // moved out to at least 0.001 beyond the row before, at its own height.
            least = std::max(std::hypot(p.x, p.y), least + Step);
            const double wider = least / std::max(std::hypot(p.x, p.y), Step);
            rings[row][i] = start.frame.Out({p.x * wider, p.y * wider, p.z});
        }
    }
    return rings;
}

Result<xPolyDataPtr> LeadToGum(const Profile& profile, xPolyData* inside, const vec3f& direction, Job& job,
                               float widest) {
    Rings rings = SampleGumProfile(profile, inside, direction);
    if (widest > 0) EndWithin(rings, widest, normalized(direction));
    crowns::sheet surface(inside);
    crowns::loop from = crowns::LongestBorder(surface);
    // Row 0 is skipped, being the border that the surface already has and that `from` starts with.
    for (std::size_t row = 1; row < rings.size(); ++row) {
        const crowns::loop to = surface.Add(rings[row]);
        surface.JoinPairs(from, to);
        from = to;
    }
    xPolyDataPtr led = surface.ToMesh();
    const bool smooth = xMeshLibrary::SmoothFolds(led.get(), job);
    // Asked before the result is looked at, or a cancel could be reported as a folded profile.
    if (job.IsCancelled()) return Cancelled();
    if (!smooth)
        return Fail(Failure::Kind::NoResult, "The emergence profile runs through itself. Move its points apart.");
    return led;
}

Result<xPolyDataPtr> OpenWax(xPolyData* wax, xPolyData* inside, const vec3f& direction) {
    constexpr double Slope = .7, Most = 1.5;  // walls are steeper than the underside
    const edge rim(inside, direction);
    const ml::rtree::segments line = crowns::ClosedLine(rim.points);
    const auto points = wax->Points();
    std::vector<float> above(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const vec3d p = rim.frame.In(points[i]);
        const double within = ml::geom::room_inside(rim.placed, p);
        const double height = rim.frame.In(line.closest(points[i]).point).z;
        // Positive values are kept. The limit is the height of the nearest border point and rises
        // inwards by 0.7 per unit, up to 1.5: wax 1 within the border stays if it is more than 0.7
        // above it. Outside the border nothing is added.
        above[i] = static_cast<float>(p.z - height - std::clamp(within * Slope, 0., Most));
    });
    xPolyDataPtr open = MakePolyData();
    if (Status cut = ml::cut::cut<float>(wax, above, 0, ml::csg::classification::above, open.get(), nullptr, false);
        !cut)
        return tl::unexpected(cut.error());
    if (!open->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The waxup lies within the gum.");
    return open;
}

}  // namespace waxups
