/*
 * Reads a volume at any position by trilinear interpolation. The point becomes a voxel index and a
 * fraction per axis. Where all eight corners exist they are read by fixed offsets, otherwise each
 * is checked and replaced by the background, so values fade into it within one spacing.
 */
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
        // The negated test also catches NaN, which must not reach the cast below.
        if (!(place > -1 && place < g.size[k])) return background;
        // The cast cuts towards zero: -0.3 would become 0, but needs index -1 and part 0.7.
        index[k] = place < 0 ? -1 : static_cast<int>(place);
        part[k] = place - index[k];
    }
    double sum = 0;
    if (index[0] >= 0 && index[1] >= 0 && index[2] >= 0 && index[0] + 1 < g.size[0] && index[1] + 1 < g.size[1] &&
        index[2] + 1 < g.size[2]) {
        const T* const first = voxels + g.index(index[0], index[1], index[2]);
        const long row = g.size[0], slice = row * g.size[1];
        const double x[2]{1 - part[0], part[0]}, y[2]{1 - part[1], part[1]}, z[2]{1 - part[2], part[2]};
        for (int corner = 0; corner < 8; ++corner) {
            const int i = corner & 1, j = corner >> 1 & 1, k = corner >> 2;
            const double weight = x[i] * y[j] * z[k];
            // An infinite or NaN voxel times 0 would spoil the sum, so corners without weight are
            // left out.
            sum += weight > 0 ? weight * static_cast<double>(first[i + j * row + k * slice]) : 0;
        }
        return sum;
    }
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
        // A point exactly on the last voxel also comes here, but its missing neighbour has weight
        // 0, so the background plays no part.
        if (weight > 0)
            sum += weight * (inside ? static_cast<double>(voxels[g.index(at[0], at[1], at[2])]) : background);
    }
    return sum;
}

}  // namespace ml::voxel
