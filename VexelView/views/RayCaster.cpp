/*
 * Casts a ray for each pixel through a grid of 16-bit voxels and returns premultiplied colours.
 * The constructor finds the range of values in each block of voxels, and SetLook() derives from it
 * which blocks show nothing and how far around them that holds. Cast() builds the rays in
 * parallel, shortens them by Clip() and lets March() add up colours or Brightest() find the
 * maximum; both leap over blocks that can't contribute. A look has to be set before the first
 * cast, because March() relies on its tables.
 */
#include "VexelView/views/RayCaster.h"

#undef emit  // Qt's word, which TBB uses as a name
#include <emmintrin.h>
#include <tbb/blocked_range.h>
#include <tbb/blocked_range2d.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>

#pragma GCC optimize("O3")  // a solid picture takes millions of samples

/// The nearest whole number, without a call.
static int Nearest(float value) {
    return _mm_cvtss_si32(_mm_set_ss(value));
}

/// In voxel coordinates; t counts volume units.
struct RayCaster::Ray {
    // Step already contains the scale: with half a unit per voxel, one unit of t crosses two
    // voxels.
    float Start[3], Step[3];
    float World[3];  // unit direction in volume units
    float From, To;
    float Jitter = 0;

    void At(float t, float* p) const {
        p[0] = Start[0] + Step[0] * t;
        p[1] = Start[1] + Step[1] * t;
        p[2] = Start[2] + Step[2] * t;
    }
};

RayCaster::RayCaster(const VoxelGrid& grid, const std::array<double, 3>& unitsPerVoxel) : m_grid(grid) {
    for (int a = 0; a < 3; ++a) {
        m_scale[a] = float(1 / unitsPerVoxel[a]);
        // Rounded up, so the rest of an axis gets a block of its own: 2 * Size + 1 voxels make
        // three blocks.
        m_blocks[a] = (grid.Dims[a] + Size - 1) / Size;
    }
    FindRanges();
}

RayCaster::~RayCaster() = default;

void RayCaster::FindRanges() {
    m_ranges.resize(std::size_t(m_blocks[0]) * m_blocks[1] * m_blocks[2]);
    const auto [nx, ny, nz] = m_grid.Dims;
    // Tasks write separate rows of blocks and merely read the voxels that neighbouring blocks
    // share, so no lock is needed.
    tbb::parallel_for(
        tbb::blocked_range2d<int>(0, m_blocks[2], 0, m_blocks[1]), [&, nx = nx, ny = ny, nz = nz](const auto& part) {
            for (int bz = part.rows().begin(); bz != part.rows().end(); ++bz) {
                for (int by = part.cols().begin(); by != part.cols().end(); ++by) {
                    auto* const ranges = &m_ranges[(std::size_t(bz) * m_blocks[1] + by) * m_blocks[0]];
                    // The wrong way round on purpose: the first voxel replaces both ends.
                    for (int bx = 0; bx < m_blocks[0]; ++bx) ranges[bx] = {32767, -32768};
                    // A sample also reads the first voxels of the next block.
                    for (int z = bz * Size; z <= std::min(nz - 1, (bz + 1) * Size); ++z) {
                        for (int y = by * Size; y <= std::min(ny - 1, (by + 1) * Size); ++y) {
                            const short* const row = m_grid.Voxels + (std::size_t(z) * ny + y) * nx;
                            for (int bx = 0; bx < m_blocks[0]; ++bx) {
                                short low = ranges[bx][0], high = ranges[bx][1];
                                for (int x = bx * Size, end = std::min(nx - 1, (bx + 1) * Size); x <= end; ++x) {
                                    low = std::min(low, row[x]);
                                    high = std::max(high, row[x]);
                                }
                                ranges[bx] = {low, high};
                            }
                        }
                    }
                }
            }
        });
}

void RayCaster::SetLook(RayLook look) {
    static std::atomic<std::uint64_t> looks = 0;
    // The counter is shared by all casters, so two of them don't have the same revision after
    // SetLook(). That lets a kept picture be recognised as outdated when its caster is replaced.
    m_revision = ++looks;  // never 0
    m_look = std::move(look);
    // Entry v is the sum over the values below v, with intensity -32768 at index 0. Between() gets
    // the sum over a range from two entries, whatever its width. Colours are weighted by their
    // opacity.
    m_sums.assign(65537, {});
    for (int v = 0; v < 65536; ++v) {
        const RayColor& c = m_look.Colors[v];
        const std::array<double, 4>& s = m_sums[v];
        m_sums[v + 1] = {s[0] + c.Red * c.Alpha, s[1] + c.Green * c.Alpha, s[2] + c.Blue * c.Alpha, s[3] + c.Alpha};
    }
    FindEmptySpace();
}

void RayCaster::FindEmptySpace() {
    std::vector<int> visible(65537, 0);  // visible values below each
    // Whether a block shows anything is then one subtraction: the count up to and including its
    // highest value, less the count below its lowest.
    for (int v = 0; v < 65536; ++v) visible[v + 1] = visible[v] + (m_look.Colors[v].Alpha > m_look.Threshold);
    constexpr int most = 16;
    m_empty.resize(m_ranges.size());
    for (std::size_t i = 0; i < m_ranges.size(); ++i) {
        // A visible block gets 0. The others start at the upper limit and are reduced below by
        // visible ones nearby.
        m_empty[i] = visible[m_ranges[i][1] + 32769] > visible[m_ranges[i][0] + 32768] ? 0 : most;
    }
    // Distances as a chessboard king counts them, one axis after the other and there and back.
    const std::ptrdiff_t stride[3] = {1, m_blocks[0], std::ptrdiff_t(m_blocks[0]) * m_blocks[1]};
    // A result of k means that blocks fewer than k away in each direction are empty. Along one
    // axis 16, 16, 0, 16 becomes 2, 1, 0, 1. The next axis works on the results of the one before,
    // which extends the distance from lines to planes and then to the whole grid.
    for (int a = 0; a < 3; ++a) {
        const int b = (a + 1) % 3, c = (a + 2) % 3, n = m_blocks[a];
        std::vector<std::uint8_t> line(n);
        for (int j = 0; j < m_blocks[b]; ++j) {
            for (int k = 0; k < m_blocks[c]; ++k) {
                std::uint8_t* const cells = m_empty.data() + j * stride[b] + k * stride[c];
                // The old values are copied, since the cells are overwritten while their
                // neighbours still need them.
                for (int i = 0; i < n; ++i) line[i] = cells[i * stride[a]];
                for (int i = 0; i < n; ++i) {
                    // The largest cube free of visible blocks: a neighbour at distance d limits it to max(d, its own).
                    int reach = line[i];
                    // A neighbour at distance d can't push the result below d, so the search ends
                    // once d arrives there. Blocks beyond the grid's border set no limit.
                    for (int d = 1; d < reach; ++d) {
                        if (i >= d) reach = std::min(reach, std::max<int>(d, line[i - d]));
                        if (i + d < n) reach = std::min(reach, std::max<int>(d, line[i + d]));
                    }
                    cells[i * stride[a]] = std::uint8_t(reach);
                }
            }
        }
    }
}

bool RayCaster::Clip(Ray& ray, const RayView& view) const {
    // The side to which the normal points is kept. Here above is the start's distance from the
    // plane and ahead its growth per unit: with -10 and 0.5 the ray enters at t = 20.
    for (const RayView::Plane& plane : view.Clipping) {
        double ahead = 0, above = 0;
        for (int a = 0; a < 3; ++a) {
            ahead += plane.Normal[a] * ray.World[a];
            above += plane.Normal[a] * (ray.Start[a] / m_scale[a] - plane.Origin[a]);
        }
        const float t = float(-above / ahead);
        if (std::abs(ahead) < 1e-9) {
            // The ray runs along the plane, so it is visible as a whole or not at all, and t isn't
            // used.
            if (above < 0) return false;
        } else if (ahead > 0) {
            ray.From = std::max(ray.From, t);
        } else {
            ray.To = std::min(ray.To, t);
        }
    }
    for (int a = 0; a < 3; ++a) {
        // The box is given in volume units and is limited to the last voxel, beyond which there is
        // nothing to interpolate.
        const float low = std::max(0.0f, float(view.Low[a]) * m_scale[a]);
        const float high = std::min(float(m_grid.Dims[a] - 1), float(view.High[a]) * m_scale[a]);
        if (std::abs(ray.Step[a]) < 1e-9f) {
            if (ray.Start[a] < low || ray.Start[a] > high) return false;
            continue;
        }
        const float t0 = (low - ray.Start[a]) / ray.Step[a], t1 = (high - ray.Start[a]) / ray.Step[a];
        // The ray is inside once it has entered between all three pairs of sides and until it
        // leaves the first. Which side comes first depends on its direction, hence the minimum and
        // maximum.
        ray.From = std::max(ray.From, std::min(t0, t1));
        ray.To = std::min(ray.To, std::max(t0, t1));
    }
    return ray.From < ray.To;
}

/// Where the ray leaves the cube of `reach` blocks around one.
float RayCaster::Leap(const Ray& ray, float t, const int* block, int reach) const {
    float leave = 1e30f;
    for (int a = 0; a < 3; ++a) {
        if (std::abs(ray.Step[a]) < 1e-9f) continue;
        // For block 5 and a reach of 2, the blocks 4 to 6 are empty: the walls are the start of
        // block 7 going forward and the start of block 4 going backward.
        const int wall = ray.Step[a] > 0 ? block[a] + reach : block[a] - reach + 1;
        leave = std::min(leave, (float(wall * Size) - ray.Start[a]) / ray.Step[a]);
    }
    // Rounding may put the wall slightly behind t; the ray must not go back.
    return std::max(leave, t);
}

inline float RayCaster::Sample(const float* p, float* gradient) const {
    const std::ptrdiff_t row = m_grid.Dims[0], slice = row * m_grid.Dims[1];
    // The lower corner stops at the last voxel but one, because its upper neighbour is read too.
    // At 99 of 100 voxels x is 98 and the share fx is 1.
    const int x = std::clamp(int(p[0]), 0, m_grid.Dims[0] - 2), y = std::clamp(int(p[1]), 0, m_grid.Dims[1] - 2),
              z = std::clamp(int(p[2]), 0, m_grid.Dims[2] - 2);
    const float fx = p[0] - float(x), fy = p[1] - float(y), fz = p[2] - float(z);
    const short* const v = m_grid.Voxels + x + y * row + z * slice;
    const float a0 = v[0], a1 = v[1], b0 = v[row], b1 = v[row + 1], c0 = v[slice], c1 = v[slice + 1],
                d0 = v[slice + row], d1 = v[slice + row + 1];
    // Blended along x first, then y, then z. The differences that arise on the way serve again for
    // the gradient.
    const float a = a0 + fx * (a1 - a0), b = b0 + fx * (b1 - b0), c = c0 + fx * (c1 - c0), d = d0 + fx * (d1 - d0);
    const float near = a + fy * (b - a), far = c + fy * (d - c);
    if (gradient) {
        const float dx0 = (a1 - a0) + fy * ((b1 - b0) - (a1 - a0)), dx1 = (c1 - c0) + fy * ((d1 - d0) - (c1 - c0));
        // Differences are per voxel. The scale turns them into slopes per volume unit, or grids
        // with uneven spacing would be lit askew.
        gradient[0] = (dx0 + fz * (dx1 - dx0)) * m_scale[0];
        gradient[1] = ((b - a) + fz * ((d - c) - (b - a))) * m_scale[1];
        gradient[2] = (far - near) * m_scale[2];
    }
    return near + fz * (far - near);
}

/// What the eight corners of a cube around the point tell of its slope: that evens out the stairs of a sharp edge. They
/// are sampled four voxels at a time, since a solid picture spends most of its time here.
void RayCaster::Surroundings(const float* p, float* slope) const {
    const std::ptrdiff_t stride[3] = {1, m_grid.Dims[0], std::ptrdiff_t(m_grid.Dims[0]) * m_grid.Dims[1]};
    std::ptrdiff_t at[3][2];  // the voxel below each side of the cube
    float part[3][2];
    for (int a = 0; a < 3; ++a) {
        for (int side = 0; side < 2; ++side) {
            // The corners lie one voxel to either side of the point and are held inside the grid
            // at its border.
            const float q = std::clamp(p[a] + (side ? 1.0f : -1.0f), 0.0f, float(m_grid.Dims[a] - 1));
            const int low = std::clamp(int(q), 0, m_grid.Dims[a] - 2);
            at[a][side] = low * stride[a], part[a][side] = q - float(low);
        }
    }
    const auto blend = [](__m128 from, __m128 to, __m128 share) {
        return _mm_add_ps(from, _mm_mul_ps(share, _mm_sub_ps(to, from)));
    };
    // Two neighbours on both sides of x, as whole numbers of 32 bits.
    const auto load = [&](const short* row) {
        int left, right;
        // Copies two adjacent voxels at once; memcpy allows an address that isn't aligned for an
        // int.
        std::memcpy(&left, row + at[0][0], sizeof left);
        std::memcpy(&right, row + at[0][1], sizeof right);
        const __m128i both = _mm_unpacklo_epi32(_mm_cvtsi32_si128(left), _mm_cvtsi32_si128(right));
        // Doubling a 16-bit value fills both halves of its lane, and the arithmetic shift then
        // drops one of them and keeps the sign: -5 stays -5.
        return _mm_cvtepi32_ps(_mm_srai_epi32(_mm_unpacklo_epi16(both, both), 16));
    };
    const __m128 alongX = _mm_setr_ps(part[0][0], part[0][1], part[0][0], part[0][1]);
    const __m128 alongY = _mm_setr_ps(part[1][0], part[1][0], part[1][1], part[1][1]);
    // The four corners of a slice, x first.
    const auto slice = [&](const short* voxels) {
        const short *const front = voxels + at[1][0], *const back = voxels + at[1][1];
        const auto rows = [&](std::ptrdiff_t next) {
            const __m128 a = load(front + next), b = load(back + next);
            // The even lanes hold the lower voxel of each pair and the odd ones the upper. The
            // result is front left, front right, back left, back right, the order in which alongX
            // and alongY are laid out.
            return blend(_mm_shuffle_ps(a, b, _MM_SHUFFLE(2, 0, 2, 0)), _mm_shuffle_ps(a, b, _MM_SHUFFLE(3, 1, 3, 1)),
                         alongX);
        };
        return blend(rows(0), rows(stride[1]), alongY);
    };
    const __m128 eighth = _mm_set1_ps(0.125f);
    alignas(16) float values[8];
    for (int side = 0; side < 2; ++side) {
        const short* const voxels = m_grid.Voxels + at[2][side];
        const __m128 corners = blend(slice(voxels), slice(voxels + stride[2]), _mm_set1_ps(part[2][side]));
        _mm_store_ps(values + 4 * side, _mm_mul_ps(corners, eighth));
    }
    for (int a = 0; a < 3; ++a) {
        slope[a] = 0;
        // The bits of a corner's number tell its sides: 1 for x, 2 for y, 4 for z. Values that
        // rise by 10 per voxel along x give 8 * 10 / 8 = 10, thanks to the eighth above.
        for (int corner = 0; corner < 8; ++corner) slope[a] += corner >> a & 1 ? values[corner] : -values[corner];
    }
}

void RayCaster::Light(RayColor& color, const float* p, const float* gradient, const Ray& ray, bool smooth) const {
    float g[3] = {gradient[0], gradient[1], gradient[2]};
    if (smooth) {
        // Replaces the gradient from Sample(), which is already scaled, so the scaling is needed
        // here once more.
        Surroundings(p, g);
        for (int a = 0; a < 3; ++a) g[a] *= m_scale[a];
    }
    const float length = std::sqrt(g[0] * g[0] + g[1] * g[1] + g[2] * g[2]);
    // An even region has no side that could face the light; its colour stays as it is.
    if (length < 1e-3f) return;
    // The light comes from the viewer's direction. The absolute value lights a surface alike
    // whether values rise or fall along the ray.
    const float facing = std::abs(g[0] * ray.World[0] + g[1] * ray.World[1] + g[2] * ray.World[2]) / length;
    // Sides that the light only grazes keep some of it, and what shines never turns plain white.
    const float light = m_look.Ambient + m_look.Diffuse * (0.2f + 0.8f * facing);
    const float shine = m_look.Specular > 0 ? m_look.Specular * std::pow(facing, m_look.Power) : 0;
    for (float* const channel : {&color.Red, &color.Green, &color.Blue}) {
        // Limited before the shine is added, which then fills a part of what is left up to 1: 0.6
        // with a shine of 0.5 becomes 0.8.
        const float lit = std::min(1.0f, *channel * light);
        *channel = lit + (1 - lit) * shine;
    }
}

/// What is seen between two samples. A thin bright layer between them counts too, which keeps surfaces smooth.
inline RayColor RayCaster::Between(int from, int to) const {
    // Also avoids a division by 0 below.
    if (from == to) return m_look.Colors[from + 32768];
    // The values from the smaller up to but without the larger one, averaged. Between 100 and 103,
    // if only 101 is visible with an alpha of 0.6, the result is its colour with 0.6 / 3 = 0.2.
    const auto &a = m_sums[std::min(from, to) + 32768], &b = m_sums[std::max(from, to) + 32768];
    const double alpha = b[3] - a[3];
    if (alpha <= 0) return {};
    const double share = 1 / alpha;
    return {float((b[0] - a[0]) * share), float((b[1] - a[1]) * share), float((b[2] - a[2]) * share),
            float(alpha / std::abs(to - from))};
}

RayColor RayCaster::March(const Ray& ray, const RayView& view) const {
    const float step = float(view.Step);
    RayColor sum;
    float t = ray.From + ray.Jitter * step;
    bool fresh = true;  // there is no sample right before this one
    int last = 0;
    while (t < ray.To) {
        float p[3], gradient[3];
        ray.At(t, p);
        const int block[3] = {int(p[0]) >> Shift, int(p[1]) >> Shift, int(p[2]) >> Shift};
        const int reach = m_empty[(std::size_t(block[2]) * m_blocks[1] + block[1]) * m_blocks[0] + block[0]];
        if (reach > 0) {
            // Steps stay on their raster, or the picture would show the blocks.
            t += std::max(1.0f, std::ceil((Leap(ray, t, block, reach) - t) / step)) * step;
            // After a leap the last value belongs to a place far behind and must not be paired
            // with the next one.
            fresh = true;
            continue;
        }
        // The sample one step back, though not before the ray's start, gives the first pair.
        // Without it a layer right at the edge of the skipped space would be lost.
        if (fresh) {
            float before[3];
            ray.At(std::max(t - step, ray.From), before);
            last = Nearest(Sample(before, nullptr));
            fresh = false;
        }
        const int value = Nearest(Sample(p, m_look.Shade ? gradient : nullptr));
        RayColor color = Between(last, value);
        last = value;
        if (color.Alpha > m_look.Threshold) {
            // Opacities are meant for one unit. With a step of 0.5, an alpha of 0.75 becomes 1 -
            // sqrt(0.25) = 0.5, and two such steps cover 0.75 again.
            if (step != 1) color.Alpha = 1 - std::pow(1 - std::min(color.Alpha, 0.9999f), step);
            if (m_look.Shade) Light(color, p, gradient, ray, view.Smooth);
            // From front to back: a sample gets what those before it let through. The sums are
            // therefore already multiplied by opacity.
            const float share = (1 - sum.Alpha) * color.Alpha;
            sum.Red += share * color.Red;
            sum.Green += share * color.Green;
            sum.Blue += share * color.Blue;
            sum.Alpha += share;
            // What lies behind could change the pixel by 2 percent at most.
            if (sum.Alpha > 0.98f) break;
        }
        t += step;
    }
    return sum;
}

RayColor RayCaster::Brightest(const Ray& ray, const RayView& view) const {
    const float step = float(view.Step);
    // Below the range of 16 bits, so the first sampled block can't be skipped, and an unchanged
    // value tells that nothing was read.
    float best = -40000;
    float t = ray.From;
    while (t < ray.To) {
        float p[3];
        ray.At(t, p);
        const int block[3] = {int(p[0]) >> Shift, int(p[1]) >> Shift, int(p[2]) >> Shift};
        // Interpolated values don't exceed the highest voxel of the block, which therefore can't
        // beat the best so far. This is known for the one block only, hence a reach of 1.
        if (m_ranges[(std::size_t(block[2]) * m_blocks[1] + block[1]) * m_blocks[0] + block[0]][1] <= best) {
            t += std::max(1.0f, std::ceil((Leap(ray, t, block, 1) - t) / step)) * step;
            continue;
        }
        const float value = Sample(p, nullptr);
        best = std::max(best, value);
        t += step;
    }
    if (best < -32768) return {};
    RayColor color = m_look.Colors[std::size_t(Nearest(best) + 32768)];
    // The table's colours are plain, while Cast() expects them multiplied by opacity, as March()
    // returns them.
    color.Red *= color.Alpha, color.Green *= color.Alpha, color.Blue *= color.Alpha;
    return color;
}

void RayCaster::Cast(const RayView& view, std::vector<std::uint32_t>& pixels) const {
    // With Kept set, the vector has to hold the earlier picture in the same size, because its kept
    // pixels stay.
    if (!view.Kept) pixels.assign(std::size_t(view.Width) * view.Height, 0);
    // Interpolation needs two voxels along each axis. A thinner grid or none leaves the new
    // picture transparent.
    if (!m_grid.Voxels || *std::min_element(m_grid.Dims.begin(), m_grid.Dims.end()) < 2) return;
    tbb::parallel_for(tbb::blocked_range2d<int>(0, view.Height, 16, 0, view.Width, 32), [&](const auto& part) {
        for (int j = part.rows().begin(); j != part.rows().end(); ++j) {
            for (int i = part.cols().begin(); i != part.cols().end(); ++i) {
                const std::size_t pixel = std::size_t(j) * view.Width + i;
                if (view.Kept && view.Kept[pixel]) continue;
                // A ray that misses the volume ends at the continue below, and an earlier colour
                // must not remain.
                pixels[pixel] = 0;
                double start[3], direction[3];
                for (int a = 0; a < 3; ++a) {
                    start[a] = view.Corner[a] + i * view.Right[a] + j * view.Up[a];
                    direction[a] = view.Perspective ? start[a] - view.Eye[a] : view.Direction[a];
                }
                if (view.Perspective) {
                    const double length = std::hypot(direction[0], direction[1], direction[2]);
                    // The corner served to find the direction; the ray itself starts at the eye.
                    for (int a = 0; a < 3; ++a) direction[a] /= length, start[a] = view.Eye[a];
                }
                Ray ray;
                for (int a = 0; a < 3; ++a) {
                    ray.Start[a] = float(start[a]) * m_scale[a];
                    ray.Step[a] = float(direction[a]) * m_scale[a];
                    ray.World[a] = float(direction[a]);
                }
                ray.From = 0;
                ray.To = float(view.Length);
                // Ends the ray at the geometry; the sign merely marks solid planes.
                if (view.Depth) ray.To = std::min(ray.To, std::abs(view.Depth[pixel]));
                if (!Clip(ray, view)) continue;
                // Neighbours start a little apart: noise is less disturbing than rings.
                const float noise = 0.06711056f * float(i) + 0.00583715f * float(j);
                const float spread = 52.9829189f * (noise - std::floor(noise));
                ray.Jitter = spread - std::floor(spread);
                RayColor c = m_look.Maximum ? Brightest(ray, view) : March(ray, view);
                // Geometry that isn't on a solid plane lies behind this pixel, so the look's
                // opacity lets it shine through.
                const bool before = view.Depth && view.Depth[pixel] > 0 && view.Depth[pixel] < RayView::NoDepth;
                const float opacity = 255 * (before ? m_look.Opacity : 1);
                const auto byte = [opacity](float v) {
                    return std::uint32_t(std::clamp(v * opacity + 0.5f, 0.0f, 255.0f));
                };
                // Red is in the lowest byte, so the bytes lie in memory as red, green, blue, alpha
                // on a little-endian processor. All four get the same factor, which keeps the
                // colours premultiplied.
                pixels[pixel] = byte(c.Alpha) << 24 | byte(c.Blue) << 16 | byte(c.Green) << 8 | byte(c.Red);
            }
        }
    });
}
