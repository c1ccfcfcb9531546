/*
 * Cuts out the part of a surface within a ball, as an area for tests to cover.
 */
#pragma once

#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// What of a surface lies in a ball.
inline std::shared_ptr<xPolyData> AreaAround(xPolyData* surface, const ml::vec3f& middle, float radius) {
    std::vector<float> values;
    for (const ml::vec3f& p : surface->Points()) values.push_back(length(p - middle) - radius);
    ml::vtk::poly::scalar_cutter cutter;
    std::shared_ptr<xPolyData> area = MakePolyData();
    // If the cutter can't be built, the area stays empty.
    if (cutter.build<float>(surface, values, 0))
        (void)area->Adopt(cutter.take(ml::csg::classification::below, false).mesh);
    return area;
}
