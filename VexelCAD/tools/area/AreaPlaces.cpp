/*
 * Converts a selection between one value per mesh point, negative where selected, and a list of
 * places in the world, so that neither direction relies on how the points are numbered.
 */
#include "VexelCAD/tools/area/AreaPlaces.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3f;

std::vector<vec3f> MarkedPlaces(const xMeshLabel& object, const std::vector<float>& scalars) {
    xPolyDataPtr placed = MakePolyData();
    object.GetTransformedMesh(placed.get());
    std::vector<vec3f> places;
    for (std::size_t i = 0; i < scalars.size(); ++i)
        if (scalars[i] < 0) places.push_back(placed->Points()[i]);
    return places;
}

std::vector<float> MarkPlaces(const xMeshLabel& object, std::span<const vec3f> marked) {
    constexpr float Near = 0.12f;
    const ml::rtree::points places(marked);
    xPolyDataPtr placed = MakePolyData();
    object.GetTransformedMesh(placed.get());
    const auto points = placed->Points();
    std::vector<float> scalars(points.size());
    ml::alg::parallel_for(static_cast<long>(scalars.size()), [&](long i) {
        // A point 0.05 from a place gets -0.07 and is selected. Capping the squared distance at
        // 100 keeps values at or below 9.88.
        scalars[i] = std::sqrt(std::min(places.closest(points[i]).distance2, 100.f)) - Near;
    });
    return scalars;
}
