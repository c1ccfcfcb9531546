/*
 * Cuts meshes with planes and measures the resulting lines. Section produces contours, LongestOf
 * picks one, and the other functions measure, resample or centre points. Contours are treated as
 * closed throughout, with the last point joined to the first, which is why the first isn't stored
 * twice.
 */
#include "VexelView/positioning/Sections.h"

#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/ml/parallel.h"

namespace positioning {

std::vector<Contour> Section(xPolyData* mesh, const Plane& plane) {
    std::vector<Contour> contours;
    if (!mesh || !mesh->HasPointsPolys()) return contours;
    const auto points = mesh->Points();
    std::vector<float> values(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        // The signed distance to the plane; the section runs where it changes sign. Points almost
        // on the plane, from either side, are moved just above it.
        const double value = plane.At(Vec(points[i]));
        // So that every point has a side.
        values[i] = static_cast<float>(std::abs(value) < sectionNudge ? sectionNudge : value);
    });
    const auto graph = ml::vtk::poly::make_embedded_graph<float>(mesh, values, 0, ml::csg::classification::above);
    for (int i = 0; i < graph.paths.size(); ++i) {
        auto path = graph.paths[i];
        // A closed path 4, 7, 9, 4 becomes 4, 7, 9; an open one keeps all its points.
        if (path.size() > 1 && path.front() == path.back()) path = path.first(path.size() - 1);
        Contour& contour = contours.emplace_back();
        for (const int id : path) contour.emplace_back(graph.points[id]);
    }
    return contours;
}

// The length includes the closing piece. Without contours the result is empty.
Contour LongestOf(std::vector<Contour> contours) {
    const auto longest =
        std::ranges::max_element(contours, {}, [](const Contour& c) { return CheckContour(c).perimeter; });
    return longest == contours.end() ? Contour() : std::move(*longest);
}

// A square of side 2 gives a perimeter of 8 and a largest gap of 2. On an open line the closing
// piece counts as a gap too.
ContourCheck CheckContour(const Contour& contour) {
    ContourCheck check;
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const double gap = ml::distance(contour[i], contour[(i + 1) % contour.size()]);
        check.perimeter += gap;
        check.largestGap = std::max(check.largestGap, gap);
    }
    return check;
}

Contour Resampled(const Contour& contour, int count) {
    const double step = CheckContour(contour).perimeter / count;
    Contour samples;
    double passed = 0;  // along the contour, up to the current piece
    for (std::size_t i = 0; i < contour.size(); ++i) {
        const Vec &from = contour[i], &to = contour[(i + 1) % contour.size()];
        const double length = ml::distance(from, to);
        // Sample k lies k steps along the contour: a square of side 2 with 8 samples gets two on
        // each side. A corner belongs to the piece that starts there, so none is doubled, and
        // pieces of length 0 are never divided by.
        for (; static_cast<int>(samples.size()) < count && samples.size() * step < passed + length;)
            samples.push_back(from + (to - from) * ((samples.size() * step - passed) / length));
        passed += length;
    }
    return samples;
}

// The plain mean of the points, so densely set stretches pull it towards them unless the points
// are evenly spaced.
Vec CenterOf(const std::vector<Vec>& points) {
    Vec sum;
    for (const Vec& p : points) sum += p;
    return sum / std::max<double>(static_cast<double>(points.size()), 1);
}

std::optional<double> HalfExtentAlong(const std::vector<Vec>& points, const Vec& direction) {
    // minmax needs at least one point.
    if (points.empty()) return std::nullopt;
    const auto [low, high] = std::ranges::minmax(points, {}, [&](const Vec& p) { return ml::dot(p, direction); });
    return ml::dot(high - low, direction) / 2;
}

}  // namespace positioning
