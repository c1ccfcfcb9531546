/*
 * Measures curves and their distances to points and surfaces. The distance functions to sets and
 * meshes share one path: the points are thinned where a sample count is given, a search tree
 * yields the squared distance of each, and Statistic reduces the roots to mean and deviation.
 * Functions that fill a list append to it and don't clear it first.
 */
#include "VexelCAD/library/curves/meshes/CurveDistances.h"

#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
constexpr float None = std::numeric_limits<float>::max();

/// Up to `most` points, spread over the whole set.
std::vector<vec3f> Samples(std::span<const vec3f> all, long long most) {
    // A negative number of samples counts as 0, one above the size of the set as the whole set.
    const long long count = static_cast<long long>(all.size()), samples = std::clamp(most, 0LL, count);
    const long long step =
        samples > 0 ? std::max(1LL, std::llround(static_cast<double>(count) / static_cast<double>(samples))) : 1;
    std::vector<vec3f> chosen;
    // 10 points and 4 samples give a step of 2.5, rounded to 3, and the points 0, 3, 6, 9.
    // Rounding up can run past the end: 6 samples with a step of 2 would reach 10, which wraps to
    // 0.
    for (long long i = 0; i < samples; ++i) chosen.push_back(all[i * step % count]);
    return chosen;
}

// The callback returns squares and is called from several threads at once, so it may only read
// shared data.
template <class Distance2>
std::vector<float> Distances(std::span<const vec3f> points, Distance2&& distance2) {
    std::vector<float> d(points.size());
    ml::alg::parallel_for(
        static_cast<long>(d.size()), [&](long i) { d[i] = std::sqrt(distance2(points[i])); }, 64);
    return d;
}

// The deviation divides by the count, not by one less: 1 and 3 give the mean 2 and the deviation
// 1. The sums are kept in double so that long lists of floats lose little.
std::pair<float, float> Statistic(const std::vector<float>& values) {
    if (values.empty()) return {None, None};
    const long count = static_cast<long>(values.size());
    const double mean = ml::alg::sum_of<double>(count, [&](long i) { return values[i]; }) / static_cast<double>(count);
    const double squares =
        ml::alg::sum_of<double>(count, [&](long i) { return (values[i] - mean) * (values[i] - mean); });
    return {static_cast<float>(mean), static_cast<float>(std::sqrt(squares / static_cast<double>(count)))};
}

float MeanDistance(std::span<const vec3f> curve, const std::vector<vec3f>& samples) {
    if (curve.empty()) return None;
    // Holds the curve's points, not the pieces between them: a sample midway between two points 10
    // apart is 5 away, though it lies on the line.
    const ml::rtree::points tree(curve);
    return Statistic(Distances(samples, [&](const vec3f& p) { return tree.closest(p).distance2; })).first;
}

}  // namespace

void ExtractCurveDistances(xPolyData* mesh, TCurveValues& lengths) {
    if (!mesh->HasPoints()) return;
    const auto lines = mesh->Lines();
    const auto points = mesh->Points();
    for (int i = 0; i < lines.size(); ++i) {
        const auto ids = lines[i];
        // A curve of n ids has n - 1 pieces; a closed one with the ids 0, 1, 2, 0 has three, the
        // last of them closing it.
        const double length = ml::alg::sum_of<double>(
            static_cast<long>(ids.size()) - 1, [&](long k) { return distance(points[ids[k]], points[ids[k + 1]]); });
        lengths.emplace_back(i, static_cast<float>(length));
    }
}

void ExtractCurveToPointDistances(xPolyData* mesh, const float* point, TCurveValues& distances) {
    if (!point || !mesh->HasPoints()) return;
    const auto lines = mesh->Lines();
    for (int i = 0; i < lines.size(); ++i) {
        float nearest = None;
        for (const long long id : lines[i]) nearest = std::min(nearest, distance2(mesh->Points()[id], vec3f(point)));
        // Squares are compared and the root is taken once. None is passed on as it is, since its
        // root would be an ordinary number.
        distances.emplace_back(i, nearest == None ? None : std::sqrt(nearest));
    }
}

float ExtractCurveToPointsDistance(vtkPoints* curve, vtkPoints* points, long long samples) {
    return MeanDistance(ml::vtk::range::points(curve), Samples(ml::vtk::range::points(points), samples));
}

void ExtractCurveToPointsDistances(xPolyData* mesh, vtkPoints* points, TCurveValues& distances, long long samples) {
    const auto set = ml::vtk::range::points(points);
    // An empty set adds no entries at all, while an empty curve further down gets one with None.
    if (set.empty()) return;
    // Chosen once, so that all curves are measured from the same points.
    const std::vector<vec3f> chosen = Samples(set, samples);
    const auto curves = ml::vtk::line_cells::read(mesh);
    for (std::size_t i = 0; i < curves.size(); ++i)
        distances.emplace_back(static_cast<int>(i), MeanDistance(curves[i].points, chosen));
}

std::pair<float, float> ExtractCurveToMeshDistanceStatistic(vtkPoints* curve, xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return {None, None};
    // Searches the surface itself, so a point above the middle of a large triangle gets its
    // height, not the way to a corner.
    const auto tree = mesh->polygon_tree();
    return Statistic(
        Distances(ml::vtk::range::points(curve), [&](const vec3f& p) { return tree->closest(p).distance2; }));
}

float ExtractCurveToMeshDistance(vtkPoints* curve, xPolyData* mesh) {
    return ExtractCurveToMeshDistanceStatistic(curve, mesh).first;
}

std::pair<float, float> ExtractCurveToPointsStatistic(vtkPoints* curve, vtkPoints* points, long long samples) {
    const auto all = ml::vtk::range::points(curve);
    const std::vector<vec3f> chosen = Samples(ml::vtk::range::points(points), samples);
    if (all.empty()) return {None, None};
    // One or two points enclose nothing, so only the points themselves are searched.
    if (all.size() < 3) {
        const ml::rtree::points tree(all);
        return Statistic(Distances(chosen, [&](const vec3f& p) { return tree.closest(p).distance2; }));
    }
    // Each point is joined to the next and the last to the first: four points give 0-1, 1-2, 2-3,
    // 3-0.
    std::vector<std::array<int, 2>> pieces(all.size());
    for (std::size_t i = 0; i < all.size(); ++i)
        pieces[i] = {static_cast<int>(i), static_cast<int>((i + 1) % all.size())};
    const ml::rtree::segments tree(all, pieces);
    return Statistic(Distances(chosen, [&](const vec3f& p) { return tree.closest(p).distance2; }));
}

}  // namespace xMeshLibrary
