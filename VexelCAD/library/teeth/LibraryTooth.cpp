/*
 * Hands out library teeth and derives what belongs to them. FindLibraryTooth asks the source that
 * SetToothSource stored or, without one, FindGenericTooth, which makes a tooth at its first
 * request and mirrors those of even quadrants from the other side. Teeth handed out are shared, so
 * MirroredTooth and PlacedTooth work on deep copies. FindToothLandmarks reads contacts and cusps
 * off a crown in its own frame, with Peaks telling tips from ripples.
 */
#include "VexelCAD/library/teeth/LibraryTooth.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <numeric>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/GenericTooth.h"

namespace teeth {
namespace {

std::mutex g_mutex;
ToothSource g_source;

/// Points from which one has to go down by more than `depth` before it goes higher; the highest first.
std::vector<int> Peaks(std::span<const ml::vec3f> points, const ml::topology::id_lists& next, float depth) {
    // Points are met from the highest down. Through hill each of them leads to the top it belongs
    // to, and -1 marks those still under water.
    std::vector<int> order(points.size()), hill(points.size(), -1), peaks;
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, [&](int a, int b) { return points[a].z > points[b].z; });
    const auto top = [&](int point) {
        while (hill[point] != point) point = hill[point] = hill[hill[point]];
        return point;
    };
    // The water sinks, and hills grow together.
    for (const int point : order) {
        hill[point] = point;
        for (const int other : next[point]) {
            if (hill[other] < 0) continue;
            int high = top(other), low = top(point);
            if (high == low) continue;
            if (points[high].z < points[low].z) std::swap(high, low);
            // Two hills meet, and the point is the pass between them. With a depth of .25, a top
            // at 4 beside one at 5 counts if the pass is at 3, but not if it is at 3.9. A point
            // that just joins a slope is its own top, so its depth is 0.
            if (points[low].z - points[point].z > depth) peaks.push_back(low);
            hill[low] = high;
        }
    }
    // No other hill takes in the highest one, so the loop never adds it.
    if (!order.empty()) peaks.push_back(order.front());
    std::ranges::sort(peaks, [&](int a, int b) { return points[a].z > points[b].z; });
    return peaks;
}

}  // namespace

Result<std::shared_ptr<const LibraryTooth>> FindGenericTooth(int number) {
    if (!IsToothNumber(number)) return Fail(Failure::Kind::NotFound, "The teeth library has no such tooth.");
    static std::array<std::once_flag, 32> made;
    static std::array<std::shared_ptr<const LibraryTooth>, 32> all;
    const int place = OrderOf(number);
    // The call for the mirrored tooth comes back here with another flag: 21 waits for 11, and 11
    // waits for none, so they can't lock each other.
    std::call_once(made[place], [&] {
        // Those of the patient's left above and of the right below are mirror images.
        all[place] = std::make_shared<LibraryTooth>(
            QuadrantOf(number) % 2 ? MakeGenericTooth(number) : MirroredTooth(**FindGenericTooth(number - 10)));
    });
    return all[place];
}

Result<std::shared_ptr<const LibraryTooth>> FindLibraryTooth(int number) {
    // The source is copied under the lock and runs outside it, so a slow load doesn't hold up
    // other threads. It has to bear being called by several at once.
    ToothSource source;
    {
        const std::lock_guard lock(g_mutex);
        source = g_source;
    }
    return source ? source(number) : FindGenericTooth(number);
}

void SetToothSource(ToothSource source) {
    const std::lock_guard lock(g_mutex);
    g_source = std::move(source);
}

ToothLandmarks FindToothLandmarks(xPolyData* crown, int number) {
    ToothLandmarks found;
    const std::span<const ml::vec3f> points = crown->Points();
    if (points.empty()) return found;
    const auto [low, high] = std::minmax_element(points.begin(), points.end(),
                                                 [](const ml::vec3f& a, const ml::vec3f& b) { return a.y < b.y; });
    // In odd quadrants y leads towards the middle of the arch, in even ones away from it: 16 has
    // its mesial contact at the highest y, 26 at the lowest.
    const bool storedSide = QuadrantOf(number) % 2 == 1;
    found.mesial = ml::vec3d(storedSide ? *high : *low);
    found.distal = ml::vec3d(storedSide ? *low : *high);

    for (const int tip : Peaks(points, *crown->point_point_connectivity(), .25f))
        if (points[tip].z > 0) found.cusps.push_back(ml::vec3d(points[tip]));
    if (PlaceOf(number) > 2) return found;
    // An edge is flat: its middle counts.
    const double top = found.cusps.front().z;
    ml::vec3d sum;
    int count = 0;
    // With the top at 5, the points above 4.7 are averaged.
    for (const ml::vec3f& p : points)
        if (p.z > top - .3) sum += ml::vec3d(p), ++count;
    found.cusps = {sum / count};
    return found;
}

LibraryTooth MirroredTooth(const LibraryTooth& tooth) {
    const auto mirror = [](xPolyData* mesh) {
        std::shared_ptr<xPolyData> copy(MakePolyData());
        copy->DeepCopy(mesh);
        copy->ClearNormals();
        for (ml::vec3f& p : copy->Points()) p.y = -p.y;
        copy->PointsModified();
        // Flipping one axis turns the faces inside out. Reversing their corners undoes that, and
        // has to come before the normals are computed.
        copy->ReversePolys();
        copy->ComputeNormals(false);
        return copy;
    };
    LibraryTooth other{MirroredNumber(tooth.number), mirror(tooth.crown.get()), mirror(tooth.pontic.get()),
                       tooth.landmarks};
    if (tooth.neck) other.neck = mirror(tooth.neck.get());
    for (ml::vec3d& cusp : other.landmarks.cusps) cusp.y = -cusp.y;
    other.landmarks.mesial.y = -other.landmarks.mesial.y;
    other.landmarks.distal.y = -other.landmarks.distal.y;
    return other;
}

xPolyDataPtr PlacedTooth(xPolyData* tooth, const ToothPose& pose) {
    xPolyDataPtr placed = MakePolyData();
    placed->DeepCopy(tooth);
    placed->ClearNormals();
    const std::span<ml::vec3f> points = placed->Points();
    ml::alg::parallel_for(static_cast<long>(points.size()),
                          [&](long i) { points[i] = ml::vec3f(pose(ml::vec3d(points[i]))); });
    placed->PointsModified();
    placed->ComputeNormals(false);
    return placed;
}

}  // namespace teeth
