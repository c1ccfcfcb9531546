/*
 * Cuts parts out of the volume by means of a mask with one byte per voxel. InitMask has to come
 * first and clears earlier marks; CutLine then adds marks without touching voxels, and CutRegion
 * overwrites the chosen voxels and drops the mask. Without a mask the last two do nothing.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <new>

#include "VexelView/core/TRawData.h"

Status TRawData::InitMask() {
    try {
        m_mask.assign(VoxelCount(), 0);
    } catch (const std::bad_alloc&) {
        return Fail(Failure::Kind::Internal, "Not enough memory for sculpting!");
    }
    return {};
}

void TRawData::CutLine(const VoxelPoint& point, double thickness, const std::array<double, 3>& direction) {
    int main = 0;
    for (int a = 1; a < 3; ++a) {
        // Stepping along the largest component moves the other two by at most one voxel per step,
        // so the line has no gaps.
        if (std::abs(direction[a]) > std::abs(direction[main])) main = a;
    }
    if (m_mask.empty() || std::abs(direction[main]) <= 1e-6) return;
    const int u = main == 0 ? 1 : 0, w = main == 2 ? 1 : 2;
    const int nu = m_dims[u], nw = m_dims[w];
    std::array<int, 3> voxel{};
    const auto mark = [&](int iu, int iw) {
        if (iu >= nu || iw >= nw) return;
        voxel[u] = iu, voxel[w] = iw;
        // Other lines may mark the same voxel at the same time.
        std::atomic_ref(m_mask[At(voxel[0], voxel[1], voxel[2])]).store(1, std::memory_order_relaxed);
    };
    for (int k = 0; k < m_dims[main]; ++k) {
        const double t = (k - point.v[main]) / direction[main];
        const double pu = std::trunc(point.v[u] + t * direction[u]), pw = std::trunc(point.v[w] + t * direction[w]);
        // Tested as doubles, because a far-off value wouldn't fit an int; the negated form also
        // rejects NaN.
        if (!(pu >= 0 && pu < nu && pw >= 0 && pw < nw)) continue;
        const int u0 = int(pu), w0 = int(pw);
        voxel[main] = k;
        mark(u0, w0);
        if (thickness == 1) {
            mark(u0 + 1, w0);
            mark(u0, w0 + 1);
        } else if (thickness == 2) {
            for (int i = 0; i < 9; ++i) mark(u0 + i % 3, w0 + i / 3);
        } else {
            // The block grows from the hit voxel towards higher indices: u0 = 10 with thickness 3
            // covers 10 to 13 on a wide grid.
            const int toU = int(std::clamp(u0 + thickness + 1, 0.0, nu - 1.0));
            const int toW = int(std::clamp(w0 + thickness + 1, 0.0, nw - 1.0));
            for (int iw = w0; iw < toW; ++iw) {
                for (int iu = u0; iu < toU; ++iu) mark(iu, iw);
            }
        }
    }
}

void TRawData::CutRegion(bool invert, short value) {
    if (m_mask.empty()) return;
    for (std::size_t i = 0; i < m_mask.size(); ++i) {
        // Without invert the marked voxels are cut, with it the unmarked ones.
        if ((m_mask[i] != 0) != invert) m_voxels[i] = value;
    }
    m_mask = {};
    m_altered = m_modified = true;
    m_image->Modified();
    emit VoxelsChanged();
}
