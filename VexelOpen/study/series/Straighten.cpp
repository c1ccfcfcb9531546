/*
 * Resamples a stack of slices by trilinear interpolation into a volume whose axes are the
 * patient's. `Straighten` first bounds the eight corners of the stack to get the new origin,
 * spacing and size, and reserves the voxels. It then walks over the target voxels instead of the
 * source ones, so that none is left unfilled: each is carried back into the stack by the inverse
 * of the step matrix and read there by `Stack::At`.
 */
#include "VexelOpen/study/series/Straighten.h"

#include <algorithm>

#include "VexelOpen/study/ForEach.h"

namespace {

struct Stack {
    const std::int16_t* voxels;
    std::array<int, 3> counts;

    /// Where all eight neighbours exist; a point on the border counts as inside.
    double At(Vec p, double outside) const {
        // `cell` is the lower neighbour on each axis and `share` the way from it to the next, from
        // 0 to 1. On the last voxel the cell stays one below: with 5 voxels and p = 4, low is 3
        // and share 1, so nothing past the end is read.
        std::array<std::size_t, 3> cell{}, step{};
        Vec share{};
        for (std::size_t a = 0; a < 3; ++a) {
            const double last = counts[a] - 1;
            if (p[a] < -1e-6 || p[a] > last + 1e-6) return outside;
            const double clamped = std::clamp(p[a], 0.0, last);
            const int low = std::min(static_cast<int>(clamped), std::max(0, counts[a] - 2));
            cell[a] = static_cast<std::size_t>(low);
            share[a] = clamped - low;
        }
        const std::size_t row = static_cast<std::size_t>(counts[0]);
        const std::size_t slice = row * static_cast<std::size_t>(counts[1]);
        // An axis with a single voxel gets step 0, so both neighbours are the same voxel and the
        // read stays inside the stack.
        step = {counts[0] > 1 ? 1u : 0u, counts[1] > 1 ? row : 0u, counts[2] > 1 ? slice : 0u};
        const std::int16_t* v = voxels + cell[0] + cell[1] * row + cell[2] * slice;
        const auto line = [&](std::size_t at) { return v[at] + share[0] * (v[at + step[0]] - v[at]); };
        const auto plane = [&](std::size_t at) { return line(at) + share[1] * (line(at + step[1]) - line(at)); };
        return plane(0) + share[2] * (plane(step[2]) - plane(0));
    }
};

}  // namespace

Status Straighten(const TMemoryStream& stack, const std::array<int, 3>& counts, const Vec& origin,
                  const std::array<Vec, 3>& steps, std::int16_t background, StudyVolume& volume, Job& job) {
    // The box around all corners, with the finest step along each axis of the patient.
    Vec low = origin, high = origin;
    // Bit i of `corner` adds the full length of axis i: corner 5 is binary 101, the far end of
    // rows and stack. Corner 0 is the origin, with which the box begins.
    for (int corner = 1; corner < 8; ++corner) {
        Vec p = origin;
        for (std::size_t i = 0; i < 3; ++i)
            if (corner >> i & 1) p = p + steps[i] * (counts[i] - 1);
        for (std::size_t a = 0; a < 3; ++a) {
            low[a] = std::min(low[a], p[a]);
            high[a] = std::max(high[a], p[a]);
        }
    }
    std::int64_t bytes = 2;
    for (std::size_t a = 0; a < 3; ++a) {
        // Picks the step whose direction is nearest to axis a. Dividing by the length keeps a long
        // oblique step from beating a short one that runs along the axis.
        const auto main = std::max_element(steps.begin(), steps.end(), [&](const Vec& s, const Vec& t) {
            return std::abs(s[a]) / Length(s) < std::abs(t[a]) / Length(t);
        });
        volume.spacing[a] = Length(*main);
        // Rounds up so that the last voxel reaches the far side: 10 mm at 3 mm gives 4 + 1 = 5
        // voxels. The small deduction keeps a rounding error in an exact fit from adding a voxel.
        volume.dims[a] = static_cast<int>(std::ceil((high[a] - low[a]) / volume.spacing[a] - 1e-6)) + 1;
        bytes *= volume.dims[a];
    }
    volume.origin = low;
    if (Status sized = volume.voxels.SetSize(bytes); !sized) return sized;

    // Rows of the inverse of the matrix whose columns are the steps.
    const Vec across = Cross(steps[1], steps[2]);
    // The volume spanned by the three steps. Near zero they lie in one plane, and the division
    // below has no meaning.
    const double size = Dot(steps[0], across);
    if (std::abs(size) < 1e-12)
        return Fail(Failure::Kind::BadInput, "The images don't tell how they lie in the patient.");
    const std::array<Vec, 3> inverse = {across * (1 / size), Cross(steps[2], steps[0]) * (1 / size),
                                        Cross(steps[0], steps[1]) * (1 / size)};
    const Stack source{reinterpret_cast<const std::int16_t*>(stack.Memory()), counts};
    const auto width = static_cast<std::size_t>(volume.dims[0]), height = static_cast<std::size_t>(volume.dims[1]);
    return ForEach(
        static_cast<std::size_t>(volume.dims[2]),
        [&](std::size_t z) -> Status {
            std::int16_t* out = volume.Samples() + z * width * height;
            for (std::size_t y = 0; y < height; ++y)
                for (std::size_t x = 0; x < width; ++x) {
                    const Vec p =
                        low - origin +
                        Vec{static_cast<double>(x) * volume.spacing[0], static_cast<double>(y) * volume.spacing[1],
                            static_cast<double>(z) * volume.spacing[2]};
                    // Row i of the inverse gives 1 with step i and 0 with the others, so the
                    // products are fractional voxel numbers in the stack.
                    const Vec index = {Dot(inverse[0], p), Dot(inverse[1], p), Dot(inverse[2], p)};
                    *out++ = static_cast<std::int16_t>(std::lround(source.At(index, background)));
                }
            return {};
        },
        job);
}
