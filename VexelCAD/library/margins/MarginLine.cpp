#include "VexelCAD/library/margins/MarginLine.h"

#include <Eigen/Dense>
#include <algorithm>
#include <limits>

#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/margins/closed_way.h"
#include "VexelCAD/library/margins/crest_ground.h"
#include "VexelCAD/library/margins/edge_fit.h"

using namespace ml;
using crest::kind;

namespace {

constexpr float Reach = 0.75f;             ///< how far beside the crest a click may be
constexpr float Spacing = 0.1f;            ///< of the line's points
constexpr int SmoothHalf = 6;              ///< points to each side that smooth the line
constexpr int StraightHalf = 25;           ///< the same, for the way on which the edge is looked for
constexpr float LeastLength = 4;           ///< of a line around a tooth
constexpr float LeastTurn = 0.12f;         ///< of a surface at an edge, in radians
constexpr std::size_t LeastForSpline = 3;  ///< clicks that show a margin's shape by themselves

struct stop {
    int point;
    bool exact;  ///< the way has to lead through it; otherwise past it
    vec3f click;
};

/// A click that lies on a side branch of the crest would draw the line there. So the way is found through the middles
/// between the clicks, and only where it misses a click by far, through the click.
crest::closed_way find_way(const topology::point_point_connectivity& next, std::span<const vec3f> points,
                           std::span<const float> costs, std::vector<stop> stops) {
    constexpr float Miss = 0.75f;
    std::vector<int> through;
    for (const stop& s : stops) through.push_back(s.point);
    crest::closed_way way = crest::find_closed_way(next, points, costs, through);
    const std::vector<int> middles = way.halfway;
    for (int round = 0; round < 2 && !way.points.empty(); ++round) {
        through.clear();
        for (std::size_t i = 0; i < stops.size(); ++i) {
            if (stops[i].exact) through.push_back(stops[i].point);
            if (middles[i] != stops[i].point) through.push_back(middles[i]);
        }
        crest::closed_way past = crest::find_closed_way(next, points, costs, through);
        if (past.points.empty()) break;
        bool missed = false;
        for (stop& s : stops) {
            // Who clicks beside one crest may as well have meant another one as near.
            const float near = Miss + distance(s.click, points[s.point]);
            const auto passes = [&](int p) { return distance(points[p], s.click) < near; };
            if (s.exact || std::any_of(past.points.begin(), past.points.end(), passes)) continue;
            s.exact = missed = true;
        }
        if (!missed) return past;
    }
    return way;
}

/// The stops as they follow each other around their middle.
std::vector<stop> order_around(std::span<const vec3f> points, std::vector<stop> stops) {
    Eigen::Vector3f middle = Eigen::Vector3f::Zero();
    Eigen::Matrix3f spread = Eigen::Matrix3f::Zero();
    const auto at = [&](const stop& s) {
        return Eigen::Vector3f(Eigen::Map<const Eigen::Vector3f>(points[s.point].data()));
    };
    for (const stop& s : stops) middle += at(s) / static_cast<float>(stops.size());
    for (const stop& s : stops) spread += (at(s) - middle) * (at(s) - middle).transpose();
    const Eigen::Matrix3f axes = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3f>(spread).eigenvectors();
    const auto angle = [&](const stop& s) {
        const Eigen::Vector3f d = at(s) - middle;
        return std::atan2(d.dot(axes.col(1)), d.dot(axes.col(2)));
    };
    std::stable_sort(stops.begin(), stops.end(), [&](const stop& a, const stop& b) { return angle(a) < angle(b); });
    return stops;
}

/// Clicks come in any order: of the way through them as they are and the one around their middle, the shorter one.
crest::closed_way find_shortest_way(const topology::point_point_connectivity& next, std::span<const vec3f> points,
                                    std::span<const float> costs, const std::vector<stop>& stops) {
    crest::closed_way given = find_way(next, points, costs, stops);
    if (stops.size() < 4 || given.points.empty()) return given;
    crest::closed_way around = find_way(next, points, costs, order_around(points, stops));
    const auto length = [&](const crest::closed_way& way) {
        if (way.crosses) return std::numeric_limits<float>::max();
        float sum = 0;
        for (std::size_t i = 0; i < way.points.size(); ++i)
            sum += distance(points[way.points[i]], points[way.points[(i + 1) % way.points.size()]]);
        return sum;
    };
    return length(around) < length(given) ? around : given;
}

/// The share of the way that leads over places without a crest.
float share_off_crest(const crest::crest_ground& ground, std::span<const int> way) {
    float all = 0, off = 0;
    for (std::size_t i = 0; i < way.size(); ++i) {
        const int to = way[(i + 1) % way.size()];
        const float step = distance(ground.places[way[i]], ground.places[to]);
        all += step;
        if (ground.costs[to] > 0.5f) off += step;
    }
    return all > 0 ? off / all : 1;
}

}  // namespace

struct xMarginLineDetection::Implementation {
    std::shared_ptr<const topology::point_point_connectivity> next;
    std::shared_ptr<const rtree::points> pointTree;
    crest::scan_surface scan;
    std::vector<crest::crest_ground> grounds;  ///< by kind

    Result<std::vector<vec3f>> Trace(std::span<const vec3f> seeds, const crest::crest_ground& ground) const;
    /// The mesh point near a click at which the surface is bent though noise hides the crest, or -1.
    int FindBend(const vec3f& click, const crest::crest_ground& ground) const;
    /// Moves a line that was drawn roughly onto the edge beside it.
    std::vector<vec3f> Refine(std::vector<vec3f> line, std::span<const crest::pull> pulls,
                              const crest::click_guide& guide, kind k) const;
    /// How well a line suits the clicks and the surface.
    float Rate(std::span<const vec3f> line, const crest::click_guide& guide, kind k) const;
};

xMarginLineDetection::xMarginLineDetection(std::unique_ptr<Implementation> made) : m(std::move(made)) {}
xMarginLineDetection::~xMarginLineDetection() = default;
xMarginLineDetection::xMarginLineDetection(xMarginLineDetection&&) noexcept = default;
xMarginLineDetection& xMarginLineDetection::operator=(xMarginLineDetection&&) noexcept = default;

Result<xMarginLineDetection> xMarginLineDetection::Make(xPolyData* scan, Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    auto made = std::make_unique<Implementation>();
    const crest::surface mesh(scan);
    const crest::graphs found = crest::compute_crest_graphs(mesh, 1.2566371f, job);
    if (job.IsCancelled()) return Cancelled();
    made->scan = {{mesh.points.begin(), mesh.points.end()},
                  {mesh.triangles.begin(), mesh.triangles.end()},
                  topology::compute_polygon_half_edges(mesh.triangles, *mesh.around),
                  scan->polygon_tree(),
                  crest::estimate_noise(mesh)};
    made->next = mesh.next;
    made->pointTree = scan->point_tree();
    for (const kind k : {kind::ridge, kind::ravine}) made->grounds.emplace_back(mesh, found, k);
    return xMarginLineDetection(std::move(made));
}

vec3f xMarginLineDetection::Snap(const vec3f& click, const vec3f& sight, bool ridge) const {
    if (length2(sight) > 0) return crest::find_edge_in_sight(m->scan, click, sight, ridge ? kind::ridge : kind::ravine);
    const crest::crest_ground& ground = m->grounds[ridge ? 0 : 1];
    const int found = ground.find(click, 1.5f);
    return found < 0 ? click : ground.place(found);
}

Result<std::vector<vec3f>> xMarginLineDetection::Trace(std::span<const vec3f> seeds, bool ridge) const {
    return m->Trace(seeds, m->grounds[ridge ? 0 : 1]);
}

MarginDoubt xMarginLineDetection::FindDoubt(const xMarginLine& line) const {
    constexpr float Backwards = 0.5f, Off = 0.15f, Deviation = 0.1f, Missed = 0.45f, LeastLength = 0.5f;
    constexpr float Hidden = 6;    // radians of an edge that a millimetre of noise can feign
    constexpr float Rival = 1.2f;  // by how much the edge has to be sharper than others beside it
    const std::vector<vec3f>& points = line.points;
    MarginDoubt doubt{"", std::vector<unsigned char>(points.size())};
    if (!line.IsDefined()) return doubt;
    const kind k = line.ridge ? kind::ridge : kind::ravine;
    const std::vector<crest::edge_place> edge = crest::find_edge_at(m->scan, points, k);
    // They were clicked in any order.
    std::vector<vec3f> clicks = line.seeds;
    std::ranges::sort(clicks, {}, [&](const vec3f& click) { return crest::nearest_on(points, click); });
    const std::vector<crest::edge_strength> strength =
        crest::compare_edges(m->scan, points, crest::click_guide(clicks), k);
    for (std::size_t i = 0; i < points.size(); ++i)
        doubt.unclear[i] = !(edge[i].turn > 0 && edge[i].off < Off && edge[i].deviation < Deviation &&
                             strength[i].here > LeastTurn + Hidden * m->scan.noise &&
                             strength[i].here > Rival * strength[i].elsewhere);
    for (const vec3f& seed : line.seeds) {
        float least = std::numeric_limits<float>::max();
        for (const vec3f& p : points) least = std::min(least, distance(p, seed));
        if (least < Missed) continue;
        for (std::size_t i = 0; i < points.size(); ++i) doubt.unclear[i] |= distance(points[i], seed) < least + Missed;
    }
    float unclear = 0;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (doubt.unclear[i]) unclear += distance(points[i], points[(i + 1) % points.size()]);
    if (crest::length_backwards(points) > Backwards)
        doubt.text = "The line turns back on its way around the tooth.";
    else if (unclear > LeastLength)
        doubt.text = "The edge isn't clear where the line is yellow. Check it there.";
    return doubt;
}

int xMarginLineDetection::Implementation::FindBend(const vec3f& click, const crest::crest_ground& ground) const {
    constexpr float Precision = 0.15f, Bent = 0.35f;
    int best = -1;
    float least = std::numeric_limits<float>::max();
    for (const int i : pointTree->within(click, Reach)) {
        const float value = (distance(scan.points[i], click) + Precision) * ground.costs[i];
        if (ground.costs[i] < Bent && value < least) least = value, best = i;
    }
    return best;
}

std::vector<vec3f> xMarginLineDetection::Implementation::Refine(std::vector<vec3f> line,
                                                                std::span<const crest::pull> pulls,
                                                                const crest::click_guide& guide, kind k) const {
    const auto even = [&](int half) { line = crest::resample_closed(crest::smooth_closed(line, half), Spacing); };
    line = crest::resample_closed(line, Spacing);
    // The gum is as near to a click as the edge, and the rough line may run on it. The way across the groove between
    // them is long, and only sections straight across both see which one is sharper.
    even(StraightHalf);
    for (const float reach : {2.2f, 0.8f, 0.4f}) {
        line = crest::find_edge_beside(scan, line, pulls, guide, reach, k);
        even(SmoothHalf);
    }
    for (int round = 0; round < 2; ++round) {
        const std::vector<crest::edge_place> found = crest::find_edge_at(scan, line, k);
        for (std::size_t i = 0; i < line.size(); ++i)
            if (found[i].turn > LeastTurn) line[i] = found[i].corner;
        even(SmoothHalf / 2);
    }
    return line;
}

float xMarginLineDetection::Implementation::Rate(std::span<const vec3f> line, const crest::click_guide& guide,
                                                 kind k) const {
    const std::vector<crest::edge_place> edge = crest::find_edge_at(scan, line, k);
    float sum = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        sum += edge[i].turn;
        const vec3f along = normalized(line[(i + 1) % line.size()] - line[(i + line.size() - 1) % line.size()]);
        if (const auto meant = guide.at(line[i], along)) sum -= meant->cost(line[i]);
    }
    return sum / static_cast<float>(line.size());
}

Result<std::vector<vec3f>> xMarginLineDetection::Implementation::Trace(std::span<const vec3f> seeds,
                                                                       const crest::crest_ground& ground) const {
    const std::vector<vec3f>& points = scan.points;
    const auto none = [](const char* why) { return Fail(Failure::Kind::NoResult, why); };
    std::vector<stop> stops;
    for (const vec3f& seed : seeds) {
        if (scan.tree->closest(seed, 1).id < 0) return Fail(Failure::Kind::BadInput, "A point lies off the scan.");
        int onCrest = ground.snap(seed, Reach);
        if (onCrest < 0) onCrest = FindBend(seed, ground);
        const int point = onCrest >= 0 ? onCrest : pointTree->closest(seed).id;
        const auto isSame = [&](const stop& s) { return s.point == point; };
        if (std::none_of(stops.begin(), stops.end(), isSame)) stops.push_back({point, onCrest < 0, seed});
    }
    if (stops.empty()) return Fail(Failure::Kind::BadInput, "There is no point to start from.");
    const bool single = stops.size() == 1;
    if (single) {
        stops.clear();
        for (const int end : ground.ends_of_line(seeds[0], Reach)) stops.push_back({end, false, points[end]});
    }
    if (stops.empty()) return none("There is no edge near the point. Click on the edge of the preparation.");

    const crest::closed_way way = find_shortest_way(*next, points, ground.costs, stops);
    if (way.points.empty()) return none("The points lie on separate pieces of the scan.");
    if (way.crosses) return none("The line would cross itself. Remove points that don't lie around the tooth.");
    if (single && share_off_crest(ground, way.points) > 0.25f)
        return none("The edge can't be followed all around the tooth from one point. Click further points along it.");

    std::vector<vec3f> line;
    for (const int point : way.points) line.push_back(ground.places[point]);
    if (line.size() < 3 || crest::closed_length(line) < LeastLength)
        return none("The line is too short for a tooth. Click further points along the edge.");
    std::vector<crest::pull> pulls;
    for (const stop& s : stops) pulls.push_back({s.click, s.exact});
    std::vector<vec3f> clicks;
    if (stops.size() >= LeastForSpline)
        for (const stop& s : order_around(points, stops)) clicks.push_back(s.click);
    const crest::click_guide guide(clicks);
    line = Refine(std::move(line), pulls, guide, ground.which);
    // Beside a faint edge the way may have gone along another one. The clicks know better.
    if (!clicks.empty()) {
        std::vector<vec3f> other = Refine(crest::spline_through(clicks), pulls, guide, ground.which);
        if (Rate(other, guide, ground.which) > Rate(line, guide, ground.which)) line = std::move(other);
    }
    if (line.size() < 3) return none("There is no clear edge. Click further points along it.");
    for (vec3f& p : line)
        if (const auto on = scan.tree->closest(p)) p = on.point;
    return line;
}
