/*
 * Reduces a scan to evenly spread points and describes the surface around each by numbers that
 * stay the same when the scan is turned. SumNormals gives Samples its normals, and Samples
 * averages points and normals by grid cell. Shapes then reads those samples and fills one
 * histogram half for each of two radii.
 */
#include "VexelCAD/library/matching/Features.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::matching {

std::vector<vec3f> SumNormals(const Scan& scan) {
    std::vector<vec3f> normals(scan.Points.size());
    for (const triangle_ids& ids : scan.Triangles) {
        const vec3f& a = scan.Points[ids[0]];
        const vec3f normal = cross(scan.Points[ids[1]] - a, scan.Points[ids[2]] - a);
        // The product isn't normalised, so large triangles weigh more. A point without triangles
        // keeps a zero normal, by which Samples leaves it out.
        for (const auto id : ids) normals[id] += normal;
    }
    return normals;
}

Samples::Samples(const Scan& scan, float cell) {
    const std::vector<vec3f> normals = SumNormals(scan);
    // Means over the cells: they hardly depend on the triangles, which differ from scan to scan.
    struct Sum {
        vec3d Point, Normal;
        int Count = 0;
    };
    std::vector<Sum> sums;
    std::unordered_map<long, std::size_t> cells;
    for (std::size_t i = 0; i < scan.Points.size(); ++i) {
        const float size = length(normals[i]);
        if (!(size > 0)) continue;
        long key = 0;
        // Each axis gets 21 bits, with the cell number shifted by 1048576 so that it isn't
        // negative: at a cell of 1 mm, -0.5 gives cell -1 and so 1048575. Cells further than
        // 1048576 from the origin would run into the next axis.
        for (std::size_t a = 0; a < 3; ++a) key = key * 2097152 + long(std::floor(scan.Points[i][a] / cell)) + 1048576;
        // The map holds only places in `sums`, so the samples come in the order in which the scan
        // first reaches their cells, not in that of the hashes.
        const auto [at, isNew] = cells.try_emplace(key, sums.size());
        if (isNew) sums.emplace_back();
        Sum& sum = sums[at->second];
        sum.Point += vec3d(scan.Points[i]);
        sum.Normal += vec3d(normals[i]) / double(size);
        ++sum.Count;
    }
    for (const Sum& sum : sums) {
        // Unit normals that point apart cancel out: two at 120 degrees add up to length 1, just
        // the limit for a count of 2.
        if (length(sum.Normal) < 0.5 * sum.Count) continue;  // a fold
        Points.emplace_back(sum.Point / double(sum.Count));
        Normals.emplace_back(normalized(sum.Normal));
    }
    Telling.resize(Points.size());
    const rtree::points tree(Points);
    alg::parallel_for(
        long(Points.size()),
        [&](long i) {
            constexpr float bent = 0.99f;  // 8 degrees
            const auto at = std::size_t(i);
            const std::vector<int> near = tree.within(Points[at], 3 * cell);
            Telling[at] = std::any_of(near.begin(), near.end(),
                                      [&](int other) { return dot(Normals[at], Normals[std::size_t(other)]) < bent; });
        },
        64);
}

/// Histograms of the angles between two points with their normals.
constexpr int Bins = 11;
using Angles = std::array<float, 3 * Bins>;

static void Add(Angles& angles, const vec3f& p, const vec3f& n, const vec3f& q, const vec3f& m) {
    // The normal, `v` and `w` form axes that turn along with the surface, so the three values
    // counted below don't depend on how the scan lies.
    const vec3f way = normalized(q - p);
    const vec3f side = cross(n, way);
    const float size = length(side);
    // With the other point straight along the normal there is no side direction. Written this way,
    // the test turns away NaN too.
    if (!(size > 1e-4f)) return;
    const vec3f v = side * (1 / size), w = cross(n, v);
    const auto count = [&](int which, float value) {
        // A value is shared between the two nearest bins, so a small change never makes it jump:
        // 0.1 gives place 5.55, thus 0.45 for bin 5 and 0.55 for bin 6. The upper limit keeps bin
        // + 1 inside the histogram.
        const float place = std::clamp((value + 1) / 2 * Bins - 0.5f, 0.f, Bins - 1.001f);
        const int bin = int(place);
        angles[std::size_t(which * Bins + bin)] += 1 - (place - float(bin));
        angles[std::size_t(which * Bins + bin + 1)] += place - float(bin);
    };
    count(0, dot(v, m));
    count(1, dot(n, way));
    count(2, std::atan2(dot(w, m), dot(n, m)) / float(M_PI));
}

std::vector<Shape> Shapes(const Samples& samples, float reach) {
    const std::vector<vec3f>&points = samples.Points, &normals = samples.Normals;
    const rtree::points tree(points);
    std::vector<Shape> shapes(points.size());
    for (const int scale : {0, 1}) {
        const float radius = scale == 0 ? reach / 2 : reach;
        std::vector<Angles> own(points.size());
        std::vector<std::vector<int>> near(points.size());
        alg::parallel_for(
            long(points.size()),
            [&](long index) {
                const auto i = std::size_t(index);
                near[i] = tree.within(points[i], radius);
                for (const int j : near[i])
                    if (j != int(i))
                        Add(own[i], points[i], normals[i], points[std::size_t(j)], normals[std::size_t(j)]);
                for (float& value : own[i]) value /= float(near[i].size());
            },
            32);
        // With those of the neighbours, the nearer the more.
        alg::parallel_for(
            long(points.size()),
            [&](long index) {
                // Reads the histograms of the neighbours, so the loop above has to be through with
                // all points first.
                const auto i = std::size_t(index);
                Angles sum = own[i];
                for (const int other : near[i]) {
                    const auto j = std::size_t(other);
                    if (i == j) continue;
                    const float weight = 1 / (distance(points[i], points[j]) * float(near[i].size()));
                    for (std::size_t k = 0; k < sum.size(); ++k) sum[k] += weight * own[j][k];
                }
                float total = 1e-6f;
                for (const float value : sum) total += value;
                // With the roots, the squares of each half add up to about 1, and full bins drown
                // the others less. The tiny start of `total` avoids a division by zero.
                for (std::size_t k = 0; k < sum.size(); ++k)
                    shapes[i][std::size_t(scale) * sum.size() + k] = std::sqrt(sum[k] / total);
            },
            32);
    }
    return shapes;
}

}  // namespace ml::matching
