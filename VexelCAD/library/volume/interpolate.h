#pragma once

#include <cmath>

#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// The value between eight voxels; those outside hold `background`.
template <class T>
double interpolate(const grid& g, const T* voxels, const vec3d& point, double background) {
    int index[3];
    double part[3];
    for (int k = 0; k < 3; ++k) {
        const double place = (point[k] - g.origin[k]) / g.spacing[k];
        if (!(place > -1 && place < g.size[k])) return background;
        index[k] = static_cast<int>(std::floor(place));
        part[k] = place - index[k];
    }
    double sum = 0;
    for (int corner = 0; corner < 8; ++corner) {
        int at[3];
        double weight = 1;
        bool inside = true;
        for (int k = 0; k < 3; ++k) {
            const int next = corner >> k & 1;
            at[k] = index[k] + next;
            weight *= next ? part[k] : 1 - part[k];
            inside = inside && at[k] >= 0 && at[k] < g.size[k];
        }
        if (weight > 0)
            sum += weight * (inside ? static_cast<double>(voxels[g.index(at[0], at[1], at[2])]) : background);
    }
    return sum;
}

}  // namespace ml::voxel
