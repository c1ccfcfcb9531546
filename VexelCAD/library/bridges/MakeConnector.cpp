#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/frame.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr int Around = 96, Outwards = 12, Rings = 8;
constexpr double Sink = 0.15;   ///< how deep its ends lie in the crowns; their walls are thicker
constexpr double Steepest = 3;  ///< of a crown's surface that it can end on

/// One end of a connector: a round patch of the crown's surface, by directions around and steps outwards.
struct end {
    vec3d middle;
    std::vector<std::vector<double>> depth;  ///< Outwards + 1 in each direction
    std::vector<double> radius;

    vec3d At(int i, int step, const vec3d& way) const {
        const vec3d place = middle + way * (radius[i] * step / Outwards);
        return {place.x, place.y, depth[i][step]};
    }
};

vec3d Way(int i) {
    const double angle = 2 * std::numbers::pi * i / Around;
    return {std::cos(angle), std::sin(angle), 0};
}

/// Half the section's size in a direction.
double Reach(const Connector& connector, int i) {
    const vec3d way = Way(i);
    return 1 / std::hypot(way.x / connector.width, way.y / connector.height);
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
    for (int i = 0; i < Around; ++i) {
        const double all = Reach(connector, i) + flare, step = all / Outwards;
        double last = *start;
        for (int k = 1; k <= Outwards; ++k) {
            const auto next = surface(i, k * step);
            if (!next || std::abs(*next - last) > Steepest * step) break;
            last = *next;
            found.radius[i] = k * step;
        }
    }
    // An even outline within that.
    constexpr int Near = 4;
    for (const bool least : {true, false}) {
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
    for (int i = 0; i < Around; ++i) {
        auto& depth = found.depth.emplace_back();
        double last = *start;
        for (int k = 0; k <= Outwards; ++k) {
            last = surface(i, found.radius[i] * k / Outwards).value_or(last);
            // Crowns that reach beyond the middle hold the end anyway.
            depth.push_back(side * (std::max(side * last, 0.02) + Sink));
        }
    }
    return found;
}

/// Of the outline as seen along the connector.
double Area(const std::vector<vec3d>& outline) {
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const vec3d &a = outline[i], &b = outline[(i + 1) % outline.size()];
        area += (a.x * b.y - a.y * b.x) / 2;
    }
    return std::abs(area);
}

/// `flare`: how much wider it ends.
Result<ConnectorBody> MakeFlared(const Connector& connector, double flare, xPolyData* first, xPolyData* second) {
    const frame f(vec3d(connector.points[1]), connector.along, connector.up);
    crowns::sheet body;
    crowns::loop last;
    const auto add = [&](const std::vector<vec3d>& ring) {
        std::vector<vec3f> places;
        for (const vec3d& p : ring) places.push_back(f.Out(p));
        const crowns::loop next = body.Add(places);
        for (int i = 0; i < Around && !last.empty(); ++i) {
            const int k = (i + 1) % Around;
            body.triangles.push_back({last[i], last[k], next[i]});
            body.triangles.push_back({last[k], next[k], next[i]});
        }
        last = next;
    };
    const auto close = [&](const vec3d& middle, bool begins, const crowns::loop& ring) {
        const int tip = body.Add(std::vector{f.Out(middle)}).front();
        for (int i = 0; i < Around; ++i) {
            const int a = ring[i], b = ring[(i + 1) % Around];
            body.triangles.push_back(begins ? ml::triangle_ids{tip, b, a} : ml::triangle_ids{tip, a, b});
        }
    };
    const auto ring = [](auto&& at) {
        std::vector<vec3d> all;
        for (int i = 0; i < Around; ++i) all.push_back(at(i));
        return all;
    };
    const auto middle = [&](int i) { return Way(i) * Reach(connector, i); };

    double thinnest = Area(ring(middle));
    for (const int side : {-1, 1}) {
        const auto tip = FindEnd(connector, flare, f, *(side < 0 ? first : second)->polygon_tree(), side);
        if (!tip) return tl::unexpected(tip.error());
        const auto cap = [&](int step) { return ring([&](int i) { return tip->At(i, step, Way(i)); }); };
        // Towards the middle it narrows ever less, so that it has its section there.
        const auto wall = [&](double share) {
            return ring([&](int i) {
                const vec3d out = tip->At(i, Outwards, Way(i)), in = middle(i);
                const vec3d place = in + (out - in) * (share * share);
                return vec3d{place.x, place.y, out.z * share};
            });
        };
        thinnest = std::min(thinnest, Area(cap(Outwards)));
        const vec3d centre{tip->middle.x, tip->middle.y, tip->depth[0][0]};
        if (side < 0) {
            for (int step = 1; step <= Outwards; ++step) {
                add(cap(step));
                if (step == 1) close(centre, true, last);
            }
            for (int k = Rings - 1; k > 0; --k) add(wall(static_cast<double>(k) / Rings));
            add(ring(middle));
        } else {
            for (int k = 1; k < Rings; ++k) add(wall(static_cast<double>(k) / Rings));
            for (int step = Outwards; step > 0; --step) add(cap(step));
            close(centre, false, last);
        }
    }
    ConnectorBody made{body.ToMesh(), static_cast<float>(thinnest)};
    if (made.body->ComputeVolume() < 0) made.body->ReversePolys();
    if (xMeshLibrary::IsSelfIntersecting(made.body.get()))
        return Fail(Failure::Kind::NoResult, "The connector would pass through itself.");
    return made;
}

}  // namespace

Result<ConnectorBody> MakeConnector(const Connector& connector, xPolyData* first, xPolyData* second) {
    if (!first || !second || !first->HasPointsPolys() || !second->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "A crown is missing.");
    // Beside steep surfaces there is less room for it to widen.
    for (const double flare : {0.4, 0.2, 0.1})
        if (auto made = MakeFlared(connector, flare, first, second)) return made;
    return MakeFlared(connector, 0, first, second);
}

}  // namespace bridges
