/*
 * Lets a margin line be drawn and changed by hand: a closed line is laid through seeds onto the
 * scan, a further seed finds its place among the others, and a stretch of the line is pulled along
 * the surface. The line is a ring of points without a repeated end, so indices wrap around.
 */
#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/closed_curve.h"

using ml::vec3f;
using ml::crest::nearest_on;

Result<std::vector<vec3f>> DrawMarginLine(xPolyData* scan, std::span<const vec3f> seeds) {
    constexpr float Spacing = 0.1f;
    if (seeds.size() < 3) return Fail(Failure::Kind::NoResult, "A margin line needs three points at least.");
    vtkNew<vtkPoints> smooth, path;
    for (const vec3f& place : ml::crest::spline_through(seeds)) smooth->InsertNextPoint(place.data());
    // The projection gets a plain list of points, so the first one is repeated to include the
    // closing stretch.
    smooth->InsertNextPoint(smooth->GetPoint(0));
    xMeshLibrary::xProjectCurveToMesh().Project(scan, smooth, path);
    std::vector<vec3f> line = ml::crest::resample_closed(ml::vtk::range::points(path.Get()), Spacing);
    if (line.size() < 3) return Fail(Failure::Kind::NoResult, "The points lie too close together.");
    return line;
}

std::size_t FindPlaceOfSeed(const xMarginLine& line, const vec3f& seed) {
    const std::size_t count = line.seeds.size();
    if (!line.IsDefined() || count < 2) return count;
    const std::size_t at = nearest_on(line.points, seed), all = line.points.size();
    // The seed that comes next, going on along the line in the order of the seeds.
    std::vector<std::size_t> places(count);
    std::transform(line.seeds.begin(), line.seeds.end(), places.begin(),
                   [&](const vec3f& s) { return nearest_on(line.points, s); });
    // Once around the ring, the steps add up to the point count if the seeds follow the line, and
    // to more if they run against it. Of 100 points, seeds at 10, 40, 70 give 30 + 30 + 40 = 100;
    // in reverse they give 70 + 70 + 60 = 200.
    std::size_t forwards = 0;
    for (std::size_t i = 0; i < count; ++i) forwards += (places[(i + 1) % count] + all - places[i]) % all;
    const bool reversed = forwards > all;
    std::size_t best = 0, least = all + 1;
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t ahead = reversed ? (at + all - places[i]) % all : (places[i] + all - at) % all;
        if (ahead < least) least = ahead, best = i;
    }
    // Before the first seed is the same place on the ring as after the last, so the new one is
    // appended and the first stays first.
    return best == 0 ? count : best;
}

std::vector<vec3f> PullMarginLine(std::span<const vec3f> line, std::size_t point, const vec3f& to, float reach,
                                  xPolyData* scan) {
    std::vector<vec3f> pulled(line.begin(), line.end());
    const vec3f by = to - line[point];
    const auto tree = scan->polygon_tree();
    const auto pull = [&](std::size_t i, float away) {
        // Falls smoothly from 1 at the pulled point to 0 at reach; halfway it is 0.75 squared,
        // about 0.56.
        const float t = 1 - away * away / (reach * reach);
        const auto on = tree->closest(line[i] + by * (t * t));
        if (on) pulled[i] = on.point;
    };
    pull(point, 0);
    // A step of size - 1 goes backwards modulo the size. Distances add up along the unchanged
    // line, so earlier pulls don't affect later ones.
    for (const std::size_t step : {std::size_t{1}, line.size() - 1}) {
        float away = 0;
        for (std::size_t i = point, n = 0; n < line.size() / 2; ++n) {
            const std::size_t next = (i + step) % line.size();
            away += distance(line[i], line[next]);
            if (away >= reach) break;
            pull(i = next, away);
        }
    }
    return pulled;
}
