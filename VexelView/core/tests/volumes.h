/*
 * Builds small volumes in memory and looks up places in them, so that a test can state its voxels
 * as a formula. A source is filled first and moved into TRawData::Create; a refusal there becomes
 * an exception that carries the error's text. The remaining helpers read the finished volume to
 * get a voxel's index or its place in mm.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "VexelView/core/TRawData.h"

/// Small volumes for tests; each voxel takes the value that `fill` gives its index.
inline VolumeSource MakeSource(std::array<int, 3> dims, std::array<double, 3> spacing,
                               const std::function<int(int, int, int)>& fill) {
    VolumeSource source;
    source.Count = std::uint64_t(dims[0]) * dims[1] * dims[2];
    source.Voxels.reset(new short[source.Count]);
    source.Dims = dims;
    source.Spacing = spacing;
    short* voxel = source.Voxels.get();
    for (int z = 0; z < dims[2]; ++z) {
        for (int y = 0; y < dims[1]; ++y) {
            for (int x = 0; x < dims[0]; ++x) *voxel++ = short(fill(x, y, z));
        }
    }
    // Positions holds the x of the slices, then their y, then their z; x and y stay 0. With 4
    // slices 2 mm apart, entries 8 to 11 become 0, 2, 4, 6.
    source.Positions.assign(3 * std::size_t(dims[2]), 0);
    for (int z = 0; z < dims[2]; ++z) source.Positions[2 * dims[2] + z] = z * spacing[2];
    return source;
}

inline std::unique_ptr<TRawData> MakeVolume(VolumeSource source, const VolumeSettings& settings = {}) {
    auto volume = TRawData::Create(std::move(source), settings);
    if (!volume) throw std::runtime_error(volume.error().text);
    return std::move(*volume);
}

inline MmPoint PlaceOf(const TRawData& volume, const VoxelPoint& voxel) {
    return volume.Convert3D_mm(volume.ConvertRaw_3D(voxel));
}

/// The voxel with the highest value.
inline VoxelPoint Brightest(const TRawData& volume) {
    const auto voxels = volume.GetMainImageArray();
    // For equal maxima this is the first one. In a 4 x 3 x 2 volume index 17 gives x = 17 % 4 = 1,
    // y = 4 % 3 = 1, z = 17 / 12 = 1.
    const std::size_t at = std::max_element(voxels.begin(), voxels.end()) - voxels.begin();
    const auto& dims = volume.GetRawDims();
    return {{double(at % dims[0]), double(at / dims[0] % dims[1]), double(at / volume.SliceSize())}};
}
