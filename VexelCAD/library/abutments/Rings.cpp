/*
 * Samples control rings into smooth curves, skins stacked rings with triangles and changes the
 * number of control points. All of it rests on equal numbering: a point's index names the same
 * column in each ring, so points are put in or taken out of all rings together.
 */
#include "VexelCAD/library/abutments/Rings.h"

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3f;

namespace abutments {

Ring Sample(const Ring& control, int count) {
    if (control.size() < 3) return {};
    return xMeshLibrary::SampleSpline(control, count, true, SplineCardinal, false);
}

vec3f Middle(const Ring& ring) {
    ml::vec3d sum;
    double whole = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const ml::vec3d a(ring[i]), b(ring[(i + 1) % ring.size()]);
        const double piece = ml::distance(a, b);
        // Each edge's midpoint counts by the edge's length, so crowded points don't draw the
        // middle towards them.
        sum += (a + b) * (piece / 2);
        whole += piece;
    }
    return whole > 0 ? vec3f(sum / whole) : vec3f();
}

xPolyDataPtr MakeSurface(const Rings& rings, const vec3f* below, const vec3f* above) {
    const auto around = static_cast<long long>(rings.front().size()), count = static_cast<long long>(rings.size());
    std::vector<vec3f> points;
    for (const Ring& ring : rings) points.insert(points.end(), ring.begin(), ring.end());
    std::vector<ml::triangle_ids> triangles;
    // Takes the size of the first ring for all of them; the remainder joins the last column to the
    // first.
    const auto at = [&](long long ring, long long i) { return ring * around + i % around; };
    for (long long ring = 0; ring + 1 < count; ++ring)
        for (long long i = 0; i < around; ++i) {
            triangles.push_back({at(ring, i), at(ring, i + 1), at(ring + 1, i + 1)});
            triangles.push_back({at(ring, i), at(ring + 1, i + 1), at(ring + 1, i)});
        }
    const auto close = [&](const vec3f* tip, long long ring, bool up) {
        if (!tip) return;
        const auto id = static_cast<long long>(points.size());
        points.push_back(*tip);
        // The two ends need opposite winding for both caps to face outwards.
        for (long long i = 0; i < around; ++i)
            triangles.push_back({id, at(ring, i + (up ? 0 : 1)), at(ring, i + (up ? 1 : 0))});
    };
    close(below, 0, false);
    close(above, count - 1, true);
    return MakeMesh(points, triangles);
}

void InsertPoint(Rings& rings, std::size_t after, double part) {
    constexpr int Steps = 100;
    for (Ring& ring : rings) {
        const auto count = static_cast<int>(ring.size());
        const Ring fine = Sample(ring, Steps * count);
        // Sampling gives 100 steps per control interval, so half way after point 2 is sample 250.
        // After the last point the interval leads back to the first, and the new one goes at the
        // end.
        const auto place = static_cast<std::size_t>((static_cast<double>(after) + part) * Steps);
        ring.insert(ring.begin() + static_cast<std::ptrdiff_t>(after) + 1, fine[std::min(place, fine.size() - 1)]);
    }
}

// A ring of three points is left as it is, and so is one without that number.
void RemovePoint(Rings& rings, std::size_t point) {
    for (Ring& ring : rings)
        if (ring.size() > 3 && point < ring.size()) ring.erase(ring.begin() + static_cast<std::ptrdiff_t>(point));
}

}  // namespace abutments
