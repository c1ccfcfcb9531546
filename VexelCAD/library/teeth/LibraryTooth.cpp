#include "VexelCAD/library/teeth/LibraryTooth.h"

#include <algorithm>
#include <array>
#include <mutex>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/GenericTooth.h"

namespace teeth {
namespace {

std::mutex g_mutex;
ToothSource g_source;

/// The generic teeth, each made when it is first needed.
Result<std::shared_ptr<const LibraryTooth>> FindGenericTooth(int number) {
    if (!IsToothNumber(number)) return Fail(Failure::Kind::NotFound, "The teeth library has no such tooth.");
    static std::array<std::once_flag, 32> made;
    static std::array<std::shared_ptr<const LibraryTooth>, 32> all;
    const int place = OrderOf(number);
    std::call_once(made[place], [&] { all[place] = std::make_shared<LibraryTooth>(MakeGenericTooth(number)); });
    return all[place];
}

}  // namespace

Result<std::shared_ptr<const LibraryTooth>> FindLibraryTooth(int number) {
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
    const bool storedSide = QuadrantOf(number) % 2 == 1;
    found.mesial = ml::vec3d(storedSide ? *high : *low);
    found.distal = ml::vec3d(storedSide ? *low : *high);

    // Tips are higher than all that surrounds them within a good part of a cusp.
    const auto connectivity = crown->point_point_connectivity();
    std::vector<int> tips;
    for (int i = 0; i < static_cast<int>(points.size()); ++i)
        if (std::ranges::all_of((*connectivity)[i], [&](int j) { return points[j].z <= points[i].z; }))
            tips.push_back(i);
    std::ranges::sort(tips, [&](int a, int b) { return points[a].z > points[b].z; });
    const float reach = (high->y - low->y) * .25f, top = points[tips.front()].z;
    for (const int tip : tips) {
        const ml::vec3d p(points[tip]);
        if (points[tip].z < top - 3) break;
        if (std::ranges::all_of(found.cusps, [&](const ml::vec3d& other) { return ml::distance(p, other) > reach; }))
            found.cusps.push_back(p);
    }
    if (PlaceOf(number) > 2) return found;
    // An edge is flat: its middle counts.
    ml::vec3d sum;
    int count = 0;
    for (const ml::vec3f& p : points)
        if (p.z > top - .3f) sum += ml::vec3d(p), ++count;
    found.cusps = {sum / count};
    return found;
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
