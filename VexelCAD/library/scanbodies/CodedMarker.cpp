/*
 * Tells which coded healing abutment stands at a clicked place of a scan, and how it stands. The
 * constructor groups the markers into heads by radius, height and flats, and makes one body
 * without recess for each head. Read fits these bodies to the scan, keeps candidates whose rim and
 * side radius agree with their head, and compares the recess with those of the markers of the one
 * head left. Heads and bodies share their numbering, which leads from a fit to its markers. Doubt
 * ends in a refusal with a reason.
 */
#include "VexelCAD/library/scanbodies/CodedMarker.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/scanbodies/ScrewDepthMap.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kSeen = 2.5;           ///< so much of a head stands out of the gum at most
constexpr double kRecessRadius = 1.25;  ///< recesses stay within

Failure Unreadable(const char* text) {
    return {Failure::Kind::NoResult, text};
}

/// The head as all lines have it: its top is open around the axis.
xPolyDataPtr WithoutRecess(xPolyData& marker) {
    // The recess's floor and walls are dropped and its edge is pushed out to one circle, so
    // markers that differ in their recess give the same head.
    constexpr float Deepest = 1, Flat = 0.01f;
    const auto top = static_cast<float>(marker.GetBounds()[5]);
    xPolyDataPtr head = MakePolyData();
    // Points are moved below, and the given mesh has to stay as it is.
    head->DeepCopy(&marker);
    const auto isInside = [&](const ml::vec3f& p) {
        return p.z > top - Deepest && std::hypot(p.x, p.y) < kRecessRadius - Flat;
    };
    vtkNew<vtkCellArray> kept;
    for (const ml::triangle_ids& t : marker.Triangles())
        if (std::ranges::none_of(t, [&](auto id) {
                const ml::vec3f& p = marker.Points()[id];
                // One corner under the top is enough to drop a triangle, since those of the walls
                // reach up to the edge with their others.
                return isInside(p) && p.z < top - Flat;
            }))
            kept->InsertNextCell({t[0], t[1], t[2]});
    // A point at (0.6, 0.8), 1 from the axis, goes to (0.75, 1), which is 1.25 away. One on the
    // axis has no direction to go and would divide by zero, so it stays.
    for (ml::vec3f& p : head->Points())
        if (const float radius = std::hypot(p.x, p.y); isInside(p) && radius > 0) {
            p.x *= static_cast<float>(kRecessRadius) / radius;
            p.y *= static_cast<float>(kRecessRadius) / radius;
        }
    head->SetPolys(kept);
    // The points were written in place, so the mesh has to be told.
    head->PointsModified();
    return head;
}

/// How the top's rim looks from above around a direction, in which a head may have a flat.
struct RimPiece {
    // Numbers of rays. The first three needn't add up to `all`: a ray that lands 0.2 under the
    // top, or on gum well above it, counts in none of them.
    int cut = 0, whole = 0, open = 0, all = 0;

    RimPiece(const ml::rtree::triangles& surface, const ToothPose& pose, double radius, double top, double middle,
             double half) {
        constexpr double Above = 3, Cut = 0.25, Whole = 0.12;
        const vec3d down = pose.Turn({0, 0, -1});
        // A half of 10 degrees gives 11 angles at two radii, 22 rays; a half of 20 gives 42.
        for (double angle = middle - half; angle <= middle + half; angle += 2)
            for (const double in : {0.2, 0.3}) {
                const double r = radius - in, c = std::cos(angle * kDegree), s = std::sin(angle * kDegree);
                // The ray starts 3 above the top, so hit.t - Above is the depth under it: 3.4 is
                // 0.4 deep and a cut, 3.05 is whole. Gum 1 above the top gives -1, which is
                // neither.
                const auto hit = surface.first_hit({pose({r * c, r * s, top + Above}), down});
                ++all;
                open += !hit;
                cut += !hit ? 0 : hit.t - Above > Cut;
                whole += !hit ? 0 : std::abs(hit.t - Above) < Whole;
            }
    }
    /// n a flat, - none, ? covered. Gum may hide a flat, but can't look like one.
    char Name(double most) const { return cut > most ? 'n' : whole > most ? '-' : '?'; }
};

/// At each place where a flat can be, and between.
std::string RimOf(const ml::rtree::triangles& surface, const ToothPose& pose, double radius, double top) {
    constexpr double Most = 0.7, Nearly = 0.95, Fewest = 0.25;
    std::string rim;
    // The rim gets one character for each of these directions, in this order, so equal strings
    // mean the same flats in the same turn.
    for (const double middle : {0., 65., 120., 180., 240., 295.}) {
        const RimPiece piece(surface, pose, radius, top, middle, 10);
        rim += piece.Name(Most * piece.all);
        // A second look is for places where the scan has holes. One that is covered without a hole
        // stays '?'.
        if (rim.back() != '?' || !piece.open) continue;
        // What is left beside a hole shows it as well, when all of it looks alike: flats are wider.
        const RimPiece wide(surface, pose, radius, top, middle, 20);
        const int seen = wide.all - wide.open;
        // At least 11 of the 42 rays have to hit. If 20 do, more than 19 must agree, so all of
        // them.
        if (seen > Fewest * wide.all) rim.back() = wide.Name(Nearly * seen);
    }
    return rim;
}

/// The places on the head's side under its top, as far as it looks that way and not up as gum does, where `own` is
/// round.
std::vector<Eigen::Vector3d> RoundSide(xPolyData& scan, const ToothPose& pose, const ml::rtree::triangles& own,
                                       double radius, double top) {
    // Rays start 5 from the axis and run inwards, so From less the way to the hit is the distance
    // from the axis.
    constexpr double From = 5, Near = 0.4, Faceted = 0.03, Parallel = 0.85;
    const auto surface = scan.polygon_tree();
    const auto points = scan.Points();
    const auto triangles = scan.Triangles();
    const auto isWall = [&](int id, const vec3d& out) {
        const auto& [a, b, c] = triangles[id];
        return dot(normalized(vec3d(cross(points[b] - points[a], points[c] - points[a]))), out) > Parallel;
    };
    std::vector<Eigen::Vector3d> places;
    for (double angle = 0; angle < 360; angle += 5)
        for (const double under : {0.3, 0.4, 0.5, 0.6}) {
            const double c = std::cos(angle * kDegree), s = std::sin(angle * kDegree);
            const vec3d start(From * c, From * s, top - under), out(c, s, 0);
            // Leaves out the flats, as the head's own mesh has them: at a radius of 2.5, a side
            // 2.2 from the axis is under 2.47. They would draw the circle inwards.
            if (From - own.first_hit({start, out * -1.}).t < radius - Faceted) continue;
            // The pose takes the ray into the scan, but the place is kept in the head's frame,
            // where its radius can be compared.
            const auto hit = surface->first_hit({pose(start), pose.Turn(out * -1.)});
            const double r = From - hit.t;
            // A Parallel of 0.85 lets the surface lean about 32 degrees from the ray's direction.
            // The 1 behind the place is the constant term in the equation that RadiusOf solves.
            if (hit && std::abs(r - radius) < Near && isWall(hit.id, pose.Turn(out)))
                places.emplace_back(r * c, r * s, 1);
        }
    return places;
}

/// Of a circle through them, wherever its middle is: a wider head fits sideways. Nothing when they are few, or when
/// several lie beside it, as they do on a head that isn't round.
std::optional<double> RadiusOf(const std::vector<Eigen::Vector3d>& places, double radius) {
    constexpr double Near = 0.4, Outlier = 0.08;
    constexpr int Fewest = 25;
    constexpr double Round = 0.85;
    // The circle is written as x² + y² = ax + by + c, which is linear in a, b and c, with its
    // middle at (a/2, b/2). It starts as the expected one around the axis.
    Eigen::Vector3d circle(0, 0, radius * radius);
    const auto beside = [&](const Eigen::Vector3d& p) {
        return std::abs(std::hypot(p.x() - circle.x() / 2, p.y() - circle.y() / 2) - radius);
    };
    // Places may lie 0.4 beside the circle at first, then 0.27, 0.18 and 0.12, and 0.08 in the
    // last two rounds. Each round picks them by the circle of the one before, so stray ones lose
    // their pull step by step.
    for (double most = Near; most > Outlier / 2; most /= 1.5) {
        Eigen::Matrix3d left = Eigen::Matrix3d::Zero();
        Eigen::Vector3d right = Eigen::Vector3d::Zero();
        int count = 0;
        for (const Eigen::Vector3d& p : places) {
            if (beside(p) > std::max(most, Outlier)) continue;
            left += p * p.transpose();
            right += p * p.head<2>().squaredNorm();
            ++count;
        }
        if (count < Fewest) return {};
        circle = left.ldlt().solve(right);
        // For a solution of (0.2, 0, 6.24) the middle is (0.1, 0) and the radius the root of 6.24
        // + 0.01, which is 2.5.
        radius = std::sqrt(circle.z() + circle.head<2>().squaredNorm() / 4);
    }
    // Measured against all places, also those that the fit left out: of 200, at least 170 have to
    // lie on the circle.
    const auto on = std::ranges::count_if(places, [&](const auto& p) { return beside(p) < Outlier; });
    if (static_cast<double>(on) < Round * static_cast<double>(places.size())) return {};
    return radius;
}

/// How wide a recess is in each direction, halfway down.
std::vector<double> OutlineOf(const ScrewDepthMap& map, double top) {
    constexpr double HalfDeep = 0.4, Widest = ScrewDepthMap::Diameter / 2;
    const auto pixel = [](double at) {
        // The axis falls on pixel Size / 2, so places on both sides of it get numbers from 0 up.
        return static_cast<int>(std::lround(at / ScrewDepthMap::Pixel)) + ScrewDepthMap::Size / 2;
    };
    std::vector<double> outline;
    for (double angle = 0; angle < 360; angle += 5) {
        const double c = std::cos(angle * kDegree), s = std::sin(angle * kDegree);
        double r = 0;
        // Walks outwards in half pixels until the surface is no more than 0.4 under the top. A
        // pixel without a height counts as -10, so a gap in the scan doesn't end the walk; Widest
        // does at the latest.
        while (r < Widest && map.HeightAt(pixel(r * c), pixel(r * s)).value_or(-10) < top - HalfDeep)
            r += ScrewDepthMap::Pixel / 2;
        outline.push_back(r);
    }
    return outline;
}

struct Likeness {
    double apart;  ///< mean, in mm
    double shape;  ///< 1: they are wide and narrow in the same directions
};
// Both outlines need the same directions in the same order. `apart` notices another size, `shape`
// another form or turn, as a correlation: own widths of 0.9 and 1.1 against 1.0 and 1.2 seen are
// 0.1 apart with a shape of 1.
Likeness Compare(const std::vector<double>& seen, const std::vector<double>& own) {
    constexpr double Round = 0.01;
    const auto count = static_cast<double>(own.size());
    const double middle = std::accumulate(own.begin(), own.end(), 0.) / count,
                 seenMiddle = std::accumulate(seen.begin(), seen.end(), 0.) / count;
    double apart = 0, both = 0, ownOnly = 0, seenOnly = 0;
    for (std::size_t i = 0; i < own.size(); ++i) {
        const double a = own[i] - middle, b = seen[i] - seenMiddle;
        apart += std::abs(own[i] - seen[i]) / count;
        both += a * b, ownOnly += a * a, seenOnly += b * b;
    }
    // A recess whose widths spread by less than 0.01 is round and has no directions to compare, so
    // `apart` alone decides.
    if (ownOnly < Round * Round * count) return {apart, 1};
    // The lower bound avoids a division by zero: a seen outline without any spread gets 0, which
    // SortByRecess refuses.
    return {apart, both / std::sqrt(std::max(ownOnly * seenOnly, 1e-12))};
}

}  // namespace

CodedMarkers::CodedMarkers(std::vector<std::shared_ptr<xPolyData>> meshes) : m_meshes(std::move(meshes)) {
    constexpr double Same = 0.01;
    for (std::size_t i = 0; i < m_meshes.size(); ++i) {
        xPolyData& mesh = *m_meshes[i];
        const double top = mesh.GetBounds()[5];
        double radius = 0;
        // The radius is that of the top face; the body may be wider further down.
        for (const ml::vec3f& p : mesh.Points())
            if (p.z > top - Same) radius = std::max<double>(radius, std::hypot(p.x, p.y));
        const std::string rim = RimOf(*mesh.polygon_tree(), {}, radius, top);
        auto known = std::ranges::find_if(m_heads, [&](const Head& head) {
            return head.rim == rim && std::abs(head.radius - radius) < Same && std::abs(head.top - top) < Same;
        });
        if (known == m_heads.end()) {
            // Both lists grow together, because Read uses a candidate's body number to look up its
            // head.
            known = m_heads.insert(known, {radius, top, rim, {}});
            // The share of the height that can stand out of the gum: 0.5 for a top at 5, and 1 for
            // one at 2, where the quotient would be 1.25.
            m_bodies.emplace_back(*WithoutRecess(mesh), std::min(1., kSeen / top));
        }
        known->markers.push_back(i);
    }
}

/// Empty when the recess isn't that of one of them for sure.
std::vector<std::size_t> CodedMarkers::SortByRecess(const Head& head, xPolyData& scan, const ToothPose& pose) const {
    constexpr double Above = 3, MostApart = 0.06, LeastBetter = 0.04, LeastAlike = 0.7;
    // Scan and markers go through the same depth map and the same walk, so their outlines can be
    // compared value by value.
    const auto outline = [&](xPolyData& mesh, const ToothPose& at) {
        return OutlineOf({*mesh.polygon_tree(), at, head.top + Above}, head.top);
    };
    const std::vector<double> seen = outline(scan, pose);
    std::vector<std::pair<Likeness, std::size_t>> order;
    for (const std::size_t marker : head.markers)
        order.emplace_back(Compare(seen, outline(*m_meshes[marker], {})), marker);
    std::ranges::sort(order, {}, [](const auto& one) { return one.first.apart; });
    const Likeness& best = order.front().first;
    if (best.apart > MostApart || best.shape < LeastAlike) return {};
    // The runner-up has to be clearly worse: with the best at 0.03 apart, a second one at 0.06
    // makes the reading unsure, and one at 0.08 doesn't.
    if (order.size() > 1 && order[1].first.apart < best.apart + LeastBetter) return {};
    std::vector<std::size_t> markers;
    // The others follow the one that was read, so the caller learns what else has this head.
    for (const auto& [likeness, marker] : order) markers.push_back(marker);
    return markers;
}

Result<CodedMarkerReading> CodedMarkers::Read(xPolyData& scan, const vec3d& click, Job& job) const {
    constexpr double MostWider = 0.07;
    const auto found = FindScanBodies(m_bodies, scan, click, job);
    // Asked before the result is looked at, or a cancelled search could be reported as an abutment
    // that doesn't fit.
    if (job.IsCancelled()) return Cancelled();
    if (!found)
        return tl::unexpected(Unreadable("No known healing abutment fits there. Its rim has to be free all around."));
    const auto surface = scan.polygon_tree();
    std::vector<const ScanBodyCandidate*> right;
    bool isCovered = false;
    for (const ScanBodyCandidate& one : *found) {
        const Head& head = m_heads[one.body];
        const std::string rim = RimOf(*surface, one.fit.pose, head.radius, head.top);
        // Noted for refused candidates too, but it matters only if none is accepted: then it
        // decides which reason is given.
        isCovered = isCovered || rim.find('?') != std::string::npos;
        if (rim != head.rim) continue;
        // Any marker of the head would do, as they were grouped by the same rim, radius and top.
        const auto own = m_meshes[head.markers.front()]->polygon_tree();
        const auto radius = RadiusOf(RoundSide(scan, one.fit.pose, *own, head.radius, head.top), head.radius);
        // Fitting alone doesn't tell neighbouring sizes apart, so the radius measured in the scan
        // must come within 0.07 of the head's. The pointers stay valid because `found` isn't
        // changed any more.
        if (radius && std::abs(*radius - head.radius) < MostWider) right.push_back(&one);
    }
    if (right.empty() && isCovered)
        return tl::unexpected(
            Unreadable("The healing abutment's rim isn't seen all around. Free it, and scan it again."));
    if (right.empty()) return tl::unexpected(Unreadable("The healing abutment isn't a known one."));
    // Several candidates that pass are not ranked; the reading is refused.
    if (right.size() > 1) return tl::unexpected(Unreadable("The scan doesn't show which healing abutment it is."));

    const ScanBodyCandidate& head = *right.front();
    const auto markers = SortByRecess(m_heads[head.body], scan, head.fit.pose);
    if (markers.empty())
        return tl::unexpected(Unreadable("The recess in the healing abutment's top isn't that of a known one."));
    xPolyData& marker = *m_meshes[markers.front()];
    // The head was fitted without its recess. Now that the marker is known, its whole mesh is
    // fitted again from that pose.
    const auto fit = ScanBody(marker, std::min(1., kSeen / m_heads[head.body].top)).Refine(scan, head.fit.pose);
    if (!fit) return tl::unexpected(fit.error());
    return CodedMarkerReading{*fit, markers};
}
