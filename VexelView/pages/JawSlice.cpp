#include "VexelView/pages/JawSlice.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelView/core/TRawData.h"

namespace {

constexpr double enamel = 0.002;   // of the voxels; fillings are among them
constexpr double inJaw = 0.2;      // of the teeth, from below or from above
constexpr MmLength toRoots{15};    // then the panorama shows the crowns as well as the canal
constexpr MmLength mostTeeth{50};  // from those of one jaw to the other's

/// Visits a few million voxels of the front half, where no skull base is.
template <class Visit>
void VisitFront(const TRawData& volume, Visit visit) {
    const auto [nx, ny, nz] = volume.GetRawDims();
    const int step = std::max(1, int(std::cbrt(double(volume.VoxelCount()) / 4e6)));
    for (int z = 0; z < nz; ++z)
        for (int y = 0; y < ny * 6 / 10; y += step)
            for (int x = 0; x < nx; x += step) visit(z, volume.GetPixelValue(x, y, z));
}

/// The first entry up to which a part of all counts lies.
std::size_t Quantile(const std::vector<double>& counts, double part) {
    double all = 0, passed = 0;
    for (const double count : counts) all += count;
    std::size_t at = 0;
    while (at + 1 < counts.size() && (passed += counts[at]) < part * all) ++at;
    return at;
}

}  // namespace

std::optional<double> FindJawSlice(const TRawData& volume, bool upper) {
    if (!volume.HasImages()) return {};
    constexpr int lowest = -32768;
    std::vector<double> values(65536), slices(std::size_t(volume.GetRawDims()[2]));
    VisitFront(volume, [&](int, int value) { ++values[std::size_t(value - lowest)]; });
    const int bright = int(Quantile(values, 1 - enamel)) + lowest;
    VisitFront(volume, [&](int z, int value) { slices[std::size_t(z)] += value >= bright; });
    const double lower = double(Quantile(slices, inJaw)), higher = double(Quantile(slices, 1 - inJaw));
    // Without teeth it is bone that is brightest, from the chin to the forehead. The lowest is the lower jaw itself.
    const bool hasTeeth = (higher - lower) * volume.GetRawSpacing()[2] <= mostTeeth.mm;
    if (!hasTeeth && upper) return {};
    VolumePoint at = volume.ConvertRaw_3D({{0, 0, upper ? higher : lower}});
    if (hasTeeth) at.v[2] += (upper ? 1 : -1) * volume.ConvertScalar_mm_3D(toRoots).units;
    return volume.ClipPointTo3D(at).v[2];
}
