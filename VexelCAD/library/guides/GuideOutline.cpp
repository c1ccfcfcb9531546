/*
 * Proposes the closed outline of a guide on a scan. FindBiteDirection and FindArch get the way up
 * and the row of teeth from the highest places around the jaw. ProposeOutline takes an arch and
 * builds a field over the points of the scan, below 0 where the guide has to be: needs are joined
 * by a minimum, and the rim is taken out by a maximum. The longest closed line at 0, smoothed and
 * sampled anew, becomes the outline. Surface holds the searches on the mesh that these steps
 * share.
 */
#include "VexelCAD/library/guides/GuideOutline.h"

#include <vtkNew.h>
#include <vtkPoints.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <optional>

#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// How far the guide reaches around what it needs, along the surface.
constexpr float AroundPins = 4.5f, AroundRim = 0.7f, BesideSleeves = 1;
constexpr double High = 100;  ///< above everything

/// Works on the points of one surface.
class Surface {
public:
    explicit Surface(xPolyData* mesh) : m_mesh(mesh), m_tree(mesh->polygon_tree()) {}

    /// The point that a ray meets first; -1 beside the surface.
    int Meet(const vec3d& origin, const vec3d& direction) const {
        const auto hit = m_tree->first_hit({origin, direction});
        // The hit lies somewhere in a triangle; the point of the mesh nearest to it stands for it,
        // since the fields here have one value per point.
        return hit ? m_mesh->point_tree()->closest(vec3f(hit.point)).id : -1;
    }
    /// Along the way up; empty beside the surface.
    std::optional<double> Height(const vec3d& p, const vec3d& up) const {
        const auto hit = m_tree->first_hit({p + up * High, -up});
        return hit ? std::optional(dot(hit.point, up)) : std::nullopt;
    }
    /// The points on the way through a list of points.
    std::vector<int> Way(const std::vector<int>& stops) const {
        xGeodesicPathWithMap path;
        // Zeros for all points, so that none is dearer to pass than another.
        const std::vector<float> even(m_mesh->Points().size());
        if (stops.size() < 2 ||
            !path.TracePath(*m_mesh->point_point_connectivity(), m_mesh->Points(), stops.begin(), stops.end(), even))
            return stops;
        return path.GetPath();
    }
    /// For each point the distance to the nearest seed less the reach: below 0 within it.
    std::vector<float> Beyond(const std::vector<int>& seeds, float reach) const {
        // At a reach of 4.5, a point 3 mm from a seed gets -1.5. Without seeds everything gets Far
        // less the reach, which is above 0 for the reaches in use here.
        std::vector<float> distances(m_mesh->Points().size(), Far);
        if (!seeds.empty())
            xMeshLibrary::ComputeDistanceFieldFromPoints(m_mesh, std::vector<long long>(seeds.begin(), seeds.end()),
                                                         distances, reach + Far);
        for (float& distance : distances) distance -= reach;
        return distances;
    }
    vec3d Onto(const vec3d& p) const { return vec3d(m_tree->closest(vec3f(p)).point); }
    int Nearest(const vec3d& p) const { return m_mesh->point_tree()->closest(vec3f(p)).id; }

    static constexpr float Far = 20;

private:
    xPolyData* m_mesh;
    std::shared_ptr<const ml::rtree::triangles> m_tree;
};

void Unite(std::vector<float>& all, const std::vector<float>& other) {
    // Below 0 means within, so the lesser value is within either of the two.
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = std::min(all[i], other[i]);
}

std::vector<vec3d> Resample(const std::vector<vec3d>& loop, int count) {
    return xMeshLibrary::SampleSpline(loop, count, true, SplineKochanek, true);
}

/// Rounds the loop off, without taking away what lies in the zone.
void Smooth(std::vector<vec3d>& loop, int passes, const Surface& surface, const std::vector<float>& zone) {
    const std::size_t count = loop.size();
    for (int pass = 0; pass < passes; ++pass) {
        // The means are taken from a copy, so that the result doesn't depend on where the loop
        // starts.
        const std::vector<vec3d> before = loop;
        for (std::size_t i = 0; i < count; ++i) {
            const vec3d mean = (before[(i + count - 1) % count] + before[i] * 2. + before[(i + 1) % count]) / 4.;
            const vec3d moved = surface.Onto(mean);
            // The loop runs outside the zone. A step that would lead into it is dropped, and that
            // point waits for the next pass, when its neighbours may have moved.
            if (zone[surface.Nearest(moved)] >= 0) loop[i] = moved;
        }
    }
}

/// Moves the places to the middle of the ridge of teeth, wherever beside it they were drawn.
std::vector<vec3d> Centred(const std::vector<vec3d>& arch, const vec3d& up, const Surface& surface) {
    // Probes heights across the arch at 37 places from -9 to 9 mm. The mean of those less than 2.5
    // mm below the top is the middle of the ridge: if these lie at 1 to 4 mm, the arch moves by
    // 2.5.
    constexpr double Between = 2, Aside = 9, Step = 0.5, Ridge = 2.5;
    std::vector<vec3d> places;
    for (const vec3d& p : arch)
        if (places.empty() || distance(p, places.back()) > Between) places.push_back(p);
    std::vector<double> shifts(places.size());
    std::vector<vec3d> across(places.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        const vec3d along = places[std::min(i + 1, places.size() - 1)] - places[i > 0 ? i - 1 : 0];
        across[i] = normalized(cross(up, along));
        std::vector<std::pair<double, double>> heights;  // and where
        for (double aside = -Aside; aside <= Aside; aside += Step)
            if (const auto height = surface.Height(places[i] + across[i] * aside, up))
                heights.emplace_back(*height, aside);
        // Beside the scan there is nothing to go by, and the shift stays 0. Otherwise the top
        // itself counts, so the division below has at least one.
        if (heights.empty()) continue;
        const double top = std::ranges::max_element(heights)->first;
        double sum = 0;
        int count = 0;
        for (const auto& [height, aside] : heights)
            if (height > top - Ridge) sum += aside, ++count;
        shifts[i] = sum / count;
    }
    constexpr int Neighbours = 3;
    std::vector<vec3d> centred;
    for (int i = 0; i < static_cast<int>(places.size()); ++i) {
        // Averages the shifts of up to seven places, fewer at the ends, so that a single tooth or
        // gap doesn't bend the arch.
        const int first = std::max(i - Neighbours, 0), last = std::min<int>(i + Neighbours, places.size() - 1);
        const double sum = std::accumulate(shifts.begin() + first, shifts.begin() + last + 1, 0.);
        centred.push_back(places[i] + across[i] * (sum / (last - first + 1)));
    }
    return centred;
}

double Length(const std::vector<vec3d>& loop) {
    double length = 0;
    for (std::size_t i = 1; i < loop.size(); ++i) length += distance(loop[i], loop[i - 1]);
    return length;
}

/// The highest place in each direction from the middle of the jaw.
using Tops = std::array<std::optional<vec3d>, 72>;
Tops FindTops(xPolyData* scan, const vec3d& up) {
    // Any two axes across the way up will do. The one to start from changes when `up` is close to
    // x, as the cross product would nearly vanish.
    const vec3d x = normalized(cross(std::abs(up.x) < 0.9 ? vec3d(1, 0, 0) : vec3d(0, 1, 0), up)), y = cross(up, x);
    double low[2]{1e9, 1e9}, high[2]{-1e9, -1e9};
    for (const vec3f& p : scan->Points())
        for (const int axis : {0, 1}) {
            const double place = dot(vec3d(p), axis ? y : x);
            low[axis] = std::min(low[axis], place);
            high[axis] = std::max(high[axis], place);
        }
    // The middle of the extent, not the mean of the points, which would lean to where the mesh is
    // dense. Its height doesn't matter, since just x and y are used.
    const vec3d middle = x * ((low[0] + high[0]) / 2) + y * ((low[1] + high[1]) / 2);
    Tops tops;
    for (const vec3f& p : scan->Points()) {
        const vec3d to = vec3d(p) - middle;
        // From 0 to 1 around the jaw, in 72 sectors of 5 degrees. A place straight along y has
        // 0.25 + 0.5 = 0.75 and falls into sector 54. A full 1 would lead past the end, hence the
        // limit.
        const double turn = std::atan2(dot(to, y), dot(to, x)) / (2 * M_PI) + 0.5;
        auto& top = tops[std::min(static_cast<std::size_t>(turn * tops.size()), tops.size() - 1)];
        if (!top || dot(vec3d(p) - *top, up) > 0) top = vec3d(p);
    }
    return tops;
}

/// Across most of them; what lies beside the others' plane, such as gum behind the teeth, doesn't count. Empty when
/// they are too few, or in a line.
std::optional<vec3d> FitMost(std::vector<vec3d> tops) {
    constexpr std::size_t Fewest = 12;
    constexpr int Passes = 8;
    constexpr double Usual = 2.5, Near = 1, Narrowest = 12;
    const std::vector<vec3d> all = tops;
    std::optional<vec3d> normal;
    // Fits a plane, drops what lies too far from it, and fits again until the number of places no
    // longer changes. If too few are left after a pass, the last normal is kept; with too few from
    // the start there is none.
    for (int pass = 0; pass < Passes && tops.size() >= Fewest; ++pass) {
        const vtkNew<vtkPoints> points;
        vec3d middle{};
        for (const vec3d& p : tops) points->InsertNextPoint(p.data()), middle = middle + p / double(tops.size());
        std::vector<std::array<float, 3>> axes;
        xMeshLibrary::PointsEigenVectors(points, axes);
        // The second axis shows how wide the places spread across their longest extent, the third
        // is the normal of their plane.
        const vec3d across(axes[1][0], axes[1][1], axes[1][2]), n(axes[2][0], axes[2][1], axes[2][2]);
        const auto [first, last] = std::ranges::minmax(tops, {}, [&](const vec3d& p) { return dot(p, across); });
        // Places nearly in a line would let the plane turn freely around that line.
        if (dot(last - first, across) < Narrowest) return {};
        normal = n;
        const auto off = [&](const vec3d& p) { return std::abs(dot(p - middle, n)); };
        std::vector<double> distances;
        for (const vec3d& p : tops) distances.push_back(off(p));
        const auto half = distances.begin() + static_cast<long>(distances.size() / 2);
        std::ranges::nth_element(distances, half);
        // The median isn't moved by a few places far off. At 0.8 mm the limit is 2 mm; at 0.3 it
        // would be 0.75, and the least of 1 mm holds.
        const double limit = std::max(*half * Usual, Near);
        const std::size_t before = tops.size();
        tops.clear();
        // Chooses from all places again, so one that an early, tilted plane dropped can come back.
        std::ranges::copy_if(all, std::back_inserter(tops), [&](const vec3d& p) { return off(p) < limit; });
        if (tops.size() == before) break;
    }
    return normal;
}

}  // namespace

// More height takes away from the reach around the teeth, down to 1.5 mm. A smoothness of 1 keeps
// the preset passes, 3 adds 96, and 0 takes 48 off.
OutlineNeeds OutlineNeeds::At(float height, int smoothness) {
    constexpr float Least = 1.5f;
    constexpr int Passes = 48;
    OutlineNeeds needs;
    needs.Around = std::max(needs.Around - height, Least);
    needs.Smoothness += Passes * (smoothness - 1);
    return needs;
}

// Which places are highest depends on the way up, and the way up on them, so both are found in
// turns. When the fit fails or leads more than about 37 degrees away from the start, the rough
// direction is returned, normalised.
vec3d FindBiteDirection(xPolyData* scan, const vec3d& roughly) {
    constexpr int Rounds = 6;
    constexpr double Farthest = 0.8;  // the cosine
    const vec3d begin = normalized(roughly);
    vec3d up = begin;
    for (int round = 0; round < Rounds; ++round) {
        std::vector<vec3d> places;
        for (const auto& top : FindTops(scan, up))
            if (top) places.push_back(*top);
        const auto normal = FitMost(std::move(places));
        if (!normal) return begin;
        // The normal of a plane may point to either side; the start decides which.
        up = dot(*normal, begin) < 0 ? -*normal : *normal;
        if (dot(up, begin) < Farthest) return begin;
    }
    return up;
}

std::vector<vec3d> FindArch(xPolyData* scan, const vec3d& direction) {
    constexpr int Fewest = 12;
    constexpr double Stands = 6;  // mm, of the lowest teeth below the highest
    const vec3d up = FindBiteDirection(scan, direction);
    Tops tops = FindTops(scan, up);
    constexpr int Sectors = std::tuple_size_v<Tops>;
    std::vector<double> heights;
    for (const auto& top : tops)
        if (top) heights.push_back(dot(*top, up));
    if (heights.empty()) return {};
    // Three quarters of the heights lie at or below this one, so a few very high places don't set
    // the measure. What is more than 6 mm lower is taken for something other than teeth.
    const auto usual = heights.begin() + static_cast<long>(heights.size() * 3 / 4);
    std::ranges::nth_element(heights, usual);
    for (auto& top : tops)
        if (top && dot(*top, up) < *usual - Stands) top.reset();
    // The jaw is open where the most directions lead past the teeth.
    int begin = 0, widest = 0;
    // Goes round twice, so that a gap across the seam is seen whole. With sectors 70 to 3 empty,
    // the first round finds 4, the second 6, and `begin` becomes 76, which is sector 4.
    for (int i = 0, wide = 0; i < 2 * Sectors; ++i) {
        wide = tops[i % Sectors] ? 0 : wide + 1;
        if (wide > widest) widest = wide, begin = i + 1;
    }
    std::vector<vec3d> arch;
    for (int i = 0; i < Sectors; ++i)
        if (const auto& top = tops[(begin + i) % Sectors]) arch.push_back(*top);
    // Without a gap there is no end to start from, and a ring isn't an arch.
    return widest > 0 && arch.size() >= Fewest ? arch : std::vector<vec3d>();
}

Result<std::vector<vec3d>> ProposeOutline(xPolyData* mesh, const OutlineNeeds& needs, Job& job) {
    const Surface surface(mesh);
    const vec3d up = normalized(needs.Up);
    std::vector<int> stops;
    // Looks down from above at the centred places. Those beside the scan are left out, and so is
    // one that meets the same point as the last.
    for (const vec3d& p : Centred(needs.Arch, up, surface))
        if (const int at = surface.Meet(p + up * High, -up); at >= 0 && (stops.empty() || stops.back() != at))
            stops.push_back(at);
    if (stops.size() < 2) return Fail(Failure::Kind::NotFound, "The dental arch doesn't lie over the scan.");
    const std::vector<int> way = surface.Way(stops);
    if (job.IsCancelled()) return Cancelled();
    std::vector<float> zone = surface.Beyond(way, needs.Around);
    const auto points = mesh->Points();

    if (!needs.Rim.empty()) {
        std::vector<int> rim;
        for (const vec3d& p : needs.Rim) rim.push_back(surface.Nearest(p));
        const std::vector<float> away = surface.Beyond(rim, AroundRim);
        // Takes the strip around the rim out of the zone: a point at -2 and 0.4 mm from the rim
        // has `away` = -0.3 and becomes 0.3. Implants and pins come after this, so the rim can't
        // cut into the room they need.
        for (std::size_t i = 0; i < zone.size(); ++i) zone[i] = std::max(zone[i], -away[i]);
    }
    for (const OutlineNeeds::Site& site : needs.Implants) {
        const int at = surface.Meet(site.Origin - site.Direction * High, site.Direction);
        if (at < 0) continue;
        // The surface's depth along the axis and a radius more. This ends the cylinder below, so
        // that it doesn't take in parts of the scan farther down the same axis.
        const double depth = dot(vec3d(points[at]) - site.Origin, site.Direction) + site.Diameter / 2;
        ml::alg::parallel_for(static_cast<long>(zone.size()), [&](long i) {
            const vec3d to = vec3d(points[i]) - site.Origin;
            const double along = dot(to, site.Direction);
            const double beside = length(to - site.Direction * along) - site.Diameter / 2 - BesideSleeves;
            // The larger value keeps what is both near the axis and above the end. With a diameter
            // of 5, a point 3 mm from the axis has 3 - 2.5 - 1 = -0.5 and is within.
            zone[i] = std::min(zone[i], static_cast<float>(std::max(beside, along - depth)));
        });
    }
    for (const OutlineNeeds::Site& site : needs.Pins) {
        const int at = surface.Meet(site.Origin - site.Direction * High, site.Direction);
        if (at < 0) continue;
        // Joined with the rest by the shortest way, wide enough to hold.
        const auto nearest = std::ranges::min_element(way, {}, [&](int i) { return distance2(points[i], points[at]); });
        // A diameter of 8 gives a reach of 5 mm, and one of 2 stays at 4.5. The path ends on the
        // way along the teeth, so the pin doesn't become an island with an outline of its own.
        Unite(zone, surface.Beyond(surface.Way({at, *nearest}),
                                   std::max(AroundPins, static_cast<float>(site.Diameter / 2 + BesideSleeves))));
    }
    if (job.IsCancelled()) return Cancelled();

    const auto lines = ml::vtk::poly::make_embedded_graph<float>(mesh, zone, 0, ml::csg::classification::below);
    std::vector<vec3d> longest;
    for (int i = 0; i < lines.paths.size(); ++i) {
        const auto path = lines.paths[i];
        // Lines that run off the scan's border don't close and can't be an outline. The last point
        // repeats the first and is left out below.
        if (path.size() < 4 || path.front() != path.back()) continue;
        std::vector<vec3d> loop;
        for (const auto id : path.first(path.size() - 1)) loop.emplace_back(lines.points[id]);
        // Holes in the zone and separate patches give loops as well; the longest is taken.
        if (Length(loop) > Length(longest)) longest = std::move(loop);
    }
    if (longest.empty()) return Fail(Failure::Kind::NoResult, "No outline fits on this scan.");
    constexpr int Samples = 150, ControlPoints = 35;
    std::vector<vec3d> outline = Resample(longest, Samples);
    // Smoothing works on many points, then fewer are kept for the curve. The spline between them
    // may leave the surface, so they are put back onto it at the end.
    Smooth(outline, needs.Smoothness, surface, zone);
    outline = Resample(outline, ControlPoints);
    for (vec3d& p : outline) p = surface.Onto(p);
    return outline;
}
