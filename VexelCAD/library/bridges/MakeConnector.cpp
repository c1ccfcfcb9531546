/*
 * Builds the closed body of a connector from rings of points, running from a tip in the first
 * crown through the middle section to a tip in the second. FindEnd measures on each crown the
 * patch that the body may end on, and MakeFlared lays caps over both patches and walls between
 * them and the middle. MakeConnector repeats this with ever less widening until a body neither
 * crosses itself nor reaches an inside. The work is done in the connector's frame, with z along
 * it, and points are turned outwards only when they are added. SectionsAlong reads a finished body
 * back by the order of its points, so it has to change together with MakeFlared.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/frame.h"
#include "VexelCAD/library/bridges/rings.h"
#include "VexelCAD/library/ml/between.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

// These give a body 2 * (12 + 8) - 1 = 39 rings of 96 points and two tips, 3746 points in all.
constexpr int Around = 96, Outwards = 12, Rings = 8;
constexpr double Sink = 0.15;   ///< how deep its ends lie in the crowns; their walls are thicker
constexpr double Steepest = 3;  ///< of a crown's surface that it can end on

/// One end of a connector: a round patch of the crown's surface, by directions around and steps outwards.
struct end {
    vec3d middle;
    std::vector<std::vector<double>> depth;  ///< Outwards + 1 in each direction
    // In each direction. FindEnd first fills it with shares of the wanted reach and turns them
    // into lengths later.
    std::vector<double> radius;

    vec3d At(int i, int step, const vec3d& way) const {
        const vec3d place = middle + way * (radius[i] * step / Outwards);
        return {place.x, place.y, depth[i][step]};
    }
    /// How far it lies from the section in the middle at any place; beside the patch as far as at its rim.
    double From(const frame& f, const vec3d& place) const;
};

double Angle(int i) {
    return 2 * std::numbers::pi * i / Around;
}

vec3d Way(int i) {
    return {std::cos(Angle(i)), std::sin(Angle(i)), 0};
}

double end::From(const frame& f, const vec3d& place) const {
    const double x = place.x - middle.x, y = place.y - middle.y;
    // The added whole turn keeps the index from going below 0: -90 degrees gives 0.75 * 96 = 72,
    // the direction at 270 degrees.
    const double turn = (std::atan2(y, x) / (2 * std::numbers::pi) + 1) * Around, before = std::floor(turn);
    const int i = static_cast<int>(before) % Around, k = (i + 1) % Around;
    const double whole = std::lerp(radius[i], radius[k], turn - before), away = std::hypot(x, y);
    // A patch without extent in this direction takes the second branch, so nothing is divided by
    // 0.
    const double step = away < whole ? away / whole * Outwards : Outwards;
    // Leaves a next ring to blend with: at the rim, step 12 becomes ring 11 and a fraction of 1.
    const int within = std::min(static_cast<int>(step), Outwards - 1);
    const auto at = [&](int direction, int ring) {
        const vec3d p = At(direction, ring, Way(direction));
        return p.z - f.Section(p.x, p.y);
    };
    const auto along = [&](int direction) {
        return std::lerp(at(direction, within), at(direction, within + 1), step - within);
    };
    return std::lerp(along(i), along(k), turn - before);
}

/// Of the section in the middle.
double Reach(const Connector& connector, int i) {
    // A drawn contour comes first, then a shape, then the plain ellipse. With half axes 2 and 1
    // that reaches 2 sideways, 1 upwards and 1.26 at 45 degrees. A shape is stretched by the same
    // half axes, so it is read at the angle it had before stretching.
    if (!connector.contours[1].empty()) return ReachAt(connector.contours[1], Angle(i));
    const vec3d way = Way(i);
    const double x = way.x / connector.width, y = way.y / connector.height;
    return (connector.shape.empty() ? 1 : ReachAt(connector.shape, std::atan2(y, x))) / std::hypot(x, y);
}

Result<end> FindEnd(const Connector& connector, double flare, const frame& f, const ml::rtree::triangles& crown,
                    int side) {
    end found{f.In(connector.points[1 + side]), {}, std::vector<double>(Around)};
    const auto surface = [&](int i, double radius) {
        const vec3d place = found.middle + Way(i) * radius;
        return f.Surface(crown, place.x, place.y, side);
    };
    const auto start = surface(0, 0);
    if (!start) return Fail(Failure::Kind::NoResult, "The connector doesn't meet both crowns.");
    // As far as the crown's side goes on without a step.
    const Outline& drawn = connector.contours[1 + side];
    const auto whole = [&](int i) { return drawn.empty() ? Reach(connector, i) + flare : ReachAt(drawn, Angle(i)); };
    for (int i = 0; i < Around; ++i) {
        const double step = whole(i) / Outwards;
        double last = *start;
        for (int k = 1; k <= Outwards; ++k) {
            const auto next = surface(i, k * step);
            // The first miss or jump ends this direction, even if the surface goes on behind it.
            // With a reach of 1.2 a step is 0.1, and a change in depth of more than 0.3 is too
            // steep.
            if (!next || std::abs(*next - last) > Steepest * step) break;
            last = *next;
            found.radius[i] = static_cast<double>(k) / Outwards;
        }
    }
    // An even outline within that.
    constexpr int Near = 4;
    // First the least of nine neighbours, then their mean. Each least value near a direction
    // already took that direction into account, so the mean doesn't exceed what was measured
    // there. A single 0.5 among ones stays 0.5, and the outline climbs back to 1 over nine
    // directions on either side.
    for (const bool least : {true, false}) {
        // The copy lets each direction see its neighbours as they were before this pass.
        const std::vector<double> before = found.radius;
        for (int i = 0; i < Around; ++i) {
            double low = before[i], sum = 0;
            for (int k = -Near; k <= Near; ++k) {
                const double other = before[(i + k + Around) % Around];
                low = std::min(low, other);
                sum += other / (2 * Near + 1);
            }
            found.radius[i] = least ? low : sum;
        }
    }
    // Only now lengths: shares can be evened out between directions, while lengths would also blur
    // the outline's own form.
    for (int i = 0; i < Around; ++i) found.radius[i] *= whole(i);
    for (int i = 0; i < Around; ++i) {
        auto& depth = found.depth.emplace_back();
        double last = *start;
        for (int k = 0; k <= Outwards; ++k) {
            // Where a ray misses the crown, the depth of the step before goes on.
            last = surface(i, found.radius[i] * k / Outwards).value_or(last);
            // Crowns that reach beyond the middle hold the end anyway.
            const vec3d place = found.middle + Way(i) * (found.radius[i] * k / Outwards);
            // Multiplying by `side` lets one formula serve both ends. With the section at 0, a
            // surface at 0.5 puts the second end at 0.65, and one at -0.5 the first at -0.65. A
            // crown that reaches past the middle gives 0.17, so each end stays on its own side.
            depth.push_back(side * (std::max(side * last, side * f.Section(place.x, place.y) + 0.02) + Sink));
        }
    }
    return found;
}

/// Of the outline as seen along the connector.
double Area(const std::vector<vec3d>& outline) {
    // Sums signed triangles from the origin; the sign depends only on the direction of travel and
    // is dropped at the end. Depth along the connector is ignored.
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const vec3d &a = outline[i], &b = outline[(i + 1) % outline.size()];
        area += (a.x * b.y - a.y * b.x) / 2;
    }
    return std::abs(area);
}

/// `flare`: how much wider it ends. `steepness`: at 1 it narrows ever less towards the middle; up to 2 it leaves more
/// room to steep ends.
Result<ConnectorBody> MakeFlared(const Connector& connector, double flare, double steepness, xPolyData* first,
                                 xPolyData* second) {
    const frame f(connector);
    rings body;
    const auto add = [&](const std::vector<vec3d>& ring) {
        std::vector<vec3f> places;
        for (const vec3d& p : ring) places.push_back(f.Out(p));
        body.Add(places);
    };
    const auto ring = [](auto&& at) {
        std::vector<vec3d> all;
        for (int i = 0; i < Around; ++i) all.push_back(at(i));
        return all;
    };
    const auto middle = [&](int i) { return f.InSection(Way(i) * Reach(connector, i)); };

    std::array<std::vector<vec3f>, 3> contours;
    const auto keep = [&](int place, const std::vector<vec3d>& outline) {
        for (const vec3d& p : outline) contours[place].push_back(f.Out(p));
    };
    keep(1, ring(middle));
    // The least of the middle section and the rims of both caps; a rim can be smaller where the
    // crown's surface ended early.
    double thinnest = Area(ring(middle));
    for (const int side : {-1, 1}) {
        const auto tip = FindEnd(connector, flare, f, *(side < 0 ? first : second)->polygon_tree(), side);
        if (!tip) return tl::unexpected(tip.error());
        const auto cap = [&](int step) { return ring([&](int i) { return tip->At(i, step, Way(i)); }); };
        // It keeps its share of the way to the end's surface, and so clear of that and of itself, wherever the end
        // lies.
        const auto wall = [&](double share) {
            return ring([&](int i) {
                const vec3d out = tip->At(i, Outwards, Way(i)), in = middle(i);
                // Outwards it goes by the square of the share: half way to the end it has made a
                // quarter of the widening. At steepness 1 it is by then half way along, which
                // gives a hollow flank; at 2 it is also a quarter along, which makes the flank
                // nearly straight.
                const vec3d place = in + (out - in) * (share * share);
                return vec3d{place.x, place.y,
                             f.Section(place.x, place.y) + tip->From(f, place) * std::pow(share, steepness)};
            });
        };
        thinnest = std::min(thinnest, Area(cap(Outwards)));
        keep(1 + side, cap(Outwards));
        const vec3d centre{tip->middle.x, tip->middle.y, tip->depth[0][0]};
        if (side < 0) {
            // The first half runs from the tip to the rim and then inwards, the second the other
            // way round, so the rings follow each other along the body. Walls leave out the shares
            // 0 and 1, which would repeat the middle and the rim.
            for (int step = 1; step <= Outwards; ++step) {
                add(cap(step));
                // The tip is added right after the first ring; SectionsAlong counts on it there.
                if (step == 1) body.Close(f.Out(centre), true);
            }
            for (int k = Rings - 1; k > 0; --k) add(wall(static_cast<double>(k) / Rings));
            add(ring(middle));
        } else {
            for (int k = 1; k < Rings; ++k) add(wall(static_cast<double>(k) / Rings));
            for (int step = Outwards; step > 0; --step) add(cap(step));
            body.Close(f.Out(centre), false);
        }
    }
    ConnectorBody made{body.Solid(), static_cast<float>(thinnest), std::move(contours)};
    if (xMeshLibrary::IsSelfIntersecting(made.body.get()))
        return Fail(Failure::Kind::NoResult, "The connector would pass through itself.");
    return made;
}

}  // namespace

double ReachAt(const Outline& outline, double angle) {
    const auto count = static_cast<long>(outline.size());
    // Goes round in a circle, also for negative angles: with 96 values, -90 degrees is at -24,
    // which becomes index 72. The outline must not be empty, as the index is taken modulo its
    // size.
    const double at = angle / (2 * std::numbers::pi) * static_cast<double>(count), t = at - std::floor(at);
    const auto value = [&](long step) {
        const long i = (static_cast<long>(std::floor(at)) + step) % count;
        return static_cast<double>(outline[i < 0 ? i + count : i]);
    };
    return ml::between(value(-1), value(0), value(1), value(2), t);
}

Outline ShapeOf(std::span<const std::array<double, 2>> polygon) {
    if (polygon.size() < 3) return {};
    std::array<double, 2> low = polygon[0], high = polygon[0];
    for (const auto& p : polygon)
        for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], p[k]), high[k] = std::max(high[k], p[k]);
    const auto place = [&](std::size_t i, int k) {
        // Maps the polygon's bounding box to -1 to 1, so that width and height alone set the size:
        // in a box from 0 to 4, a 3 becomes 0.5.
        return (2 * polygon[i % polygon.size()][k] - low[k] - high[k]) / (high[k] - low[k]);
    };
    Outline shape(Around);
    for (int i = 0; i < Around; ++i) {
        const vec3d way = Way(i);
        for (std::size_t k = 0; k < polygon.size(); ++k) {
            const double ax = place(k, 0), ay = place(k, 1), dx = place(k + 1, 0) - ax, dy = place(k + 1, 1) - ay;
            // Crosses the ray from the box's middle with one edge: `part` is the place along the
            // edge, `reach` the distance along the ray. An edge parallel to the ray divides by 0
            // and fails the range test.
            const double across = way.x * dy - way.y * dx;
            const double part = (ax * way.y - ay * way.x) / across, reach = (ax * dy - ay * dx) / across;
            // The farthest edge counts where the outline folds back, and edges behind the ray have
            // a negative reach and lose to 0. The small tolerance keeps a ray through a corner
            // from slipping between two edges.
            if (part >= -1e-9 && part <= 1 + 1e-9) shape[i] = std::max(shape[i], static_cast<float>(reach));
        }
        // A direction stays at 0 when no edge lies that way, or when the box has no width or
        // height. The empty result makes Reach use the ellipse.
        if (!(shape[i] > 0) || !std::isfinite(shape[i])) return {};
    }
    return shape;
}

std::vector<float> SectionsAlong(const Connector& connector, xPolyData* body) {
    constexpr int All = 2 * (Outwards + Rings) - 1;
    const auto points = body->Points();
    // Bodies with another number of points were not laid out by MakeFlared, and get no sections.
    if (points.size() != All * Around + 2) return {};
    const frame f(connector);
    std::vector<float> sections;
    // Rings of a cap take the value of its rim, since they lie in the crown and shrink towards the
    // tip. Row 3 is measured on row 11, which starts at point 11 * 96 + 1 = 1057; the one is the
    // first tip.
    for (int row = 0; row < All; ++row) {
        // Its tips lie behind the first ring and the last one.
        const int from = std::clamp(row, Outwards - 1, All - Outwards), first = from * Around + (from > 0);
        std::vector<vec3d> ring;
        for (int i = 0; i < Around; ++i) ring.push_back(f.In(points[first + i]));
        // One value for each point in the body's order, so the first and last rows write 97, the
        // tip included.
        sections.insert(sections.end(), Around + (row == 0 || row == All - 1), static_cast<float>(Area(ring)));
    }
    return sections;
}

Result<ConnectorBody> MakeConnector(const Connector& connector, xPolyData* first, xPolyData* second,
                                    std::span<xPolyData* const> insides) {
    if (!first || !second || !first->HasPointsPolys() || !second->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "A crown is missing.");
    Result<ConnectorBody> made;
    // Beside steep surfaces, and above the edge of a crown's inside, there is less room for it to widen.
    for (const double flare : {0.4, 0.2, 0.1, 0.})
        for (const double steepness : {1., 2.}) {
            // Up to eight tries from the widest end to none, and the first that passes is taken.
            // If all fail, the caller gets the reason of the last one.
            made = MakeFlared(connector, flare, steepness, first, second);
            const auto reaches = [&](xPolyData* inside) {
                return !made->body->polygon_tree()->close_pairs(*inside->polygon_tree(), 0).empty();
            };
            // `made` is tested first because `reaches` looks into its body.
            if (made && std::ranges::any_of(insides, reaches))
                made = Fail(Failure::Kind::NoResult, "The connector would reach the inside of a crown.");
            if (made) return made;
        }
    return made;
}

}  // namespace bridges
