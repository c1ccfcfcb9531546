/*
 * Shapes a volume whose values are positive inside a body, working in a frame where z runs along a
 * sleeve and is 0 at its origin. A support is joined by taking the larger value at a voxel, an
 * access hole is cut by taking the smaller one. So the order counts: a support added after a hole
 * fills it again where they overlap. Both steps mark voxels in shared flags, which the final
 * smoothing reads and then clears. A volume that doesn't hold floats is left alone throughout.
 */
#include "VexelCAD/library/guides/SleeveGuide.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double RoundVoxels = 3;  ///< the radius of edges
constexpr double BandVoxels = 4;   ///< how far around a shape values follow its distance
constexpr double MostFlare = 2;

/// An image of values over a sleeve's cross-section, looked up at the nearest place.
class HeightMap {
public:
    HeightMap(int halfWidth, double step) : m_half(halfWidth), m_step(step), m_heights(Count(), Missing) {}

    long Count() const { return 4L * m_half * m_half; }
    // Cells are numbered row by row, with y running along a row and place 0 in the middle. For a
    // half width of 4 and a step of 0.5, cell 0 lies at (-2, -2) and cell 36 at (0, 0).
    double X(long cell) const { return (cell / (2 * m_half) - m_half) * m_step; }
    double Y(long cell) const { return (cell % (2 * m_half) - m_half) * m_step; }
    double& operator[](long cell) { return m_heights[cell]; }
    double At(double x, double y) const {
        const auto place = [&](double v) {
            return std::clamp(static_cast<int>(std::lround(v / m_step)) + m_half, 0, 2 * m_half - 1);
        };
        return m_heights[2L * m_half * place(x) + place(y)];
    }

    /// Gives places without a height that of the nearest one with a height; false when there is none.
    bool Fill() {
        std::vector<vec3f> known;
        std::vector<double> heights;
        m_known.resize(m_heights.size());
        for (long i = 0; i < Count(); ++i) {
            // Remembered before anything is filled in, because `Smooth` tells known heights from
            // filled ones by it. With `keep`, `Smooth` must therefore come after this.
            m_known[i] = m_heights[i] > Missing;
            if (!m_known[i]) continue;
            known.emplace_back(static_cast<float>(X(i)), static_cast<float>(Y(i)), 0.f);
            heights.push_back(m_heights[i]);
        }
        if (known.empty()) return false;
        const ml::rtree::points tree(known);
        ml::alg::parallel_for(
            Count(),
            [&](long i) {
                if (!m_known[i])
                    m_heights[i] = heights[tree.closest({static_cast<float>(X(i)), static_cast<float>(Y(i)), 0.f}).id];
            },
            256);
        return true;
    }
    /// Takes the mean around each place. Heights that were known from the start don't sink with `keep`.
    void Smooth(int passes, bool keep) {
        constexpr int Reach = 4;
        const int side = 2 * m_half;
        std::vector<double> rows(m_heights.size());
        // Averages up to 9 places in a line; at the edge of the map the window is cut and the sum
        // divided by fewer. Rows first and columns after give the mean of a square.
        const auto mean = [&](const std::vector<double>& from, long start, long step, int place) {
            double sum = 0;
            const int first = std::max(place - Reach, 0), last = std::min(place + Reach, side - 1);
            for (int k = first; k <= last; ++k) sum += from[start + k * step];
            return sum / (last - first + 1);
        };
        for (int pass = 0; pass < passes; ++pass) {
            ml::alg::parallel_for(
                side,
                [&](long row) {
                    for (int k = 0; k < side; ++k) rows[row * side + k] = mean(m_heights, row * side, 1, k);
                },
                8);
            ml::alg::parallel_for(
                side,
                [&](long row) {
                    for (int k = 0; k < side; ++k) {
                        double& height = m_heights[row * side + k];
                        const double smooth = mean(rows, k, side, static_cast<int>(row));
                        height = keep && m_known[row * side + k] ? std::max(height, smooth) : smooth;
                    }
                },
                8);
        }
    }

private:
    static constexpr double Missing = std::numeric_limits<double>::lowest();

    // Has to be declared before `m_heights`, whose size is computed from it during construction.
    int m_half;
    double m_step;
    std::vector<double> m_heights;
    std::vector<char> m_known;
};

}  // namespace

/// The axes of a sleeve, its outline, and the lengths that its shapes are made of.
class SleeveCarver::Frame : public SleeveAxes {
public:
    Frame(vtkImageData* volume, const GuideSleeve& sleeve, const Shape& shape)
        : SleeveAxes(sleeve), origin(sleeve.Origin) {
        const double coarse = xVolumeLibrary::GetMaxSpacing(volume), fine = xVolumeLibrary::GetMinSpacing(volume);
        step = fine / 2;
        round = coarse * RoundVoxels;
        band = coarse * BandVoxels;
        slope = std::tan(shape.Angle);
        // The depth at which the flare has reached its most: a slope of 0.5 gives 2 / 0.5 = 4.
        // Without a slope it is 0, which switches the flare off.
        flareDepth = slope > 0 ? MostFlare / slope : 0;
        // Leaves room for a rounded edge at both ends: with voxels of 0.2 the rounding is 0.6 and
        // the length at least 1.4.
        length = std::max(shape.Length, 2 * round + fine);
        if (shape.Contour && shape.Contour->GetNumberOfPoints() > 2) {
            outline = vtkSmartPointer<xPolygonOnPlaneFunction>::New();
            outline->SetPolygon<float>(shape.Contour, nullptr, nullptr, false, static_cast<float>(shape.Offset));
            for (const vec3f& p : ml::vtk::range::points(shape.Contour))
                radius = std::max(radius, std::hypot(double{p.x}, double{p.y}));
            radius += shape.Offset;
        } else {
            radius = sleeve.Diameter / 2;
        }
        reach = radius + MostFlare + round + band;
    }

    bool IsValid() const { return length2(x) > 0 && length2(z) > 0 && radius > 0; }
    vec3d ToSleeve(const vec3d& p) const {
        // The reverse of `ToWorld` as long as the axes are of unit length and square to each
        // other.
        const vec3d d = p - origin;
        return {dot(d, x), dot(d, y), dot(d, z)};
    }
    vec3d ToWorld(const vec3d& p) const { return origin + x * p.x + y * p.y + z * p.z; }
    /// Negative within the outline.
    double Distance(const vec3d& at) const {
        if (!outline) return std::hypot(at.x, at.y) - radius;
        // The outline is evaluated in the plane z = 0, so the cross-section is the same along the
        // whole axis.
        double place[3]{at.x, at.y, 0};
        return outline->EvaluateFunction(place);
    }

    /// Calls f(voxel, place in the sleeve's frame) for all voxels near the axis, from many threads.
    template <class F>
    void EachVoxel(vtkImageData* volume, double low, double high, F&& f) const {
        const ml::voxel::grid g(volume);
        int first[3], last[3];
        for (int k = 0; k < 3; ++k) {
            double ends[2]{std::numeric_limits<double>::max(), std::numeric_limits<double>::lowest()};
            for (int corner = 0; corner < 8; ++corner) {
                const vec3d p =
                    ToWorld({corner & 1 ? reach : -reach, corner & 2 ? reach : -reach, corner & 4 ? low : high});
                const double at = (p[k] - g.origin[k]) / g.spacing[k];
                ends[0] = std::min(ends[0], at);
                ends[1] = std::max(ends[1], at);
            }
            // A box past the far side gets first = size and last = size - 1, and one well before
            // the near side gets last = -1. The loops then run empty instead of leaving the grid.
            first[k] = static_cast<int>(std::clamp(std::floor(ends[0]), 0., double(g.size[k])));
            last[k] = static_cast<int>(std::clamp(std::ceil(ends[1]), -1., g.size[k] - 1.));
        }
        const long rows = std::max(last[1] - first[1] + 1, 0), slices = std::max(last[2] - first[2] + 1, 0);
        ml::alg::parallel_for(
            rows * slices,
            [&](long row) {
                const int j = first[1] + static_cast<int>(row % rows), k = first[2] + static_cast<int>(row / rows);
                for (int i = first[0]; i <= last[0]; ++i) {
                    const vec3d at = ToSleeve(vec3d(g.at(i, j, k)));
                    // The box around a tilted sleeve also holds voxels that are off it. As each
                    // voxel is visited once, `f` may write to its own without a lock.
                    if (at.z >= low && at.z <= high && std::hypot(at.x, at.y) <= reach) f(g.index(i, j, k), at);
                }
            },
            16);
    }

    vec3d origin;
    double step, round, band, slope, flareDepth, length, radius = 0, reach;
    vtkSmartPointer<xPolygonOnPlaneFunction> outline;
};

SleeveCarver::SleeveCarver(vtkImageData* volume)
    : m_volume(volume),
      m_voxels(volume->GetScalarType() == VTK_FLOAT ? xUtil::CastScalarPointer<float>(volume) : nullptr),
      m_changed(volume->GetNumberOfPoints()) {}

void SleeveCarver::AddSupport(const GuideSleeve& sleeve, const Shape& shape, xPolyData* surface, xPolyData* border) {
    const Frame frame(m_volume, sleeve, shape);
    if (!m_voxels || !frame.IsValid() || !surface || !surface->HasPointsPolys()) return;
    HeightMap heights(static_cast<int>(std::ceil(frame.reach / frame.step)), frame.step);
    const auto tree = surface->polygon_tree();
    const auto lines = border && border->HasPointsLines() ? border->curve_tree() : nullptr;
    // From beyond the far end back to the plane: the first surface there is the one that faces the patient.
    const double far = frame.length + 3 * frame.band;
    ml::alg::parallel_for(
        heights.Count(),
        [&](long cell) {
            const vec3d start = frame.ToWorld({heights.X(cell), heights.Y(cell), far});
            const auto hit = tree->first_hit({start, -frame.z}, 0, far + frame.band);
            // Without a hit the cell stays without a height until `Fill`.
            if (!hit) return;
            double height = std::min(far - hit.t, frame.length);
            if (lines) {
                // Takes the place of the border lines that is nearest to the ray. It raises the
                // height where the surface gave a smaller one, but not past the length.
                const auto near = lines->closest(ml::rtree::ray{start, -frame.z});
                const double z = near ? frame.ToSleeve(vec3d(near.point)).z : far;
                if (z < far) height = std::max(height, std::min(z, frame.length));
            }
            // The lower bound keeps the rounded edges of the two ends apart; with voxels of 0.2 it
            // is 1.2 + 0.2 = 1.4.
            heights[cell] = std::max({height, std::min(2 * frame.round + 2 * frame.step, frame.length), -frame.band});
        },
        64);
    if (!heights.Fill()) return;
    // The first call evens out the filled places without lowering known heights; the short second
    // one may lower those too and so softens the ridges that are left.
    heights.Smooth(50, true);
    heights.Smooth(5, false);

    const double R = frame.round;
    frame.EachVoxel(m_volume, -frame.band, frame.length + 3 * frame.band, [&](long voxel, const vec3d& at) {
        const double in = -frame.Distance(at), top = heights.At(at.x, at.y);
        if (at.z > top + 3 * frame.band) return;
        double value;
        if (at.z < R) {
            // A quarter circle instead of a corner. With R = 0.6 the corner itself, where z and
            // `in` are 0, gets 0.6 - 0.85 = -0.25 and is outside, while at z = 0 the value is 0
            // from `in` = 0.6 on.
            value = in <= R ? R - std::hypot(R - at.z, in - R) : at.z;
        } else {
            // The flare starts where the rounding of the lower edge ends, so the wall leans
            // outwards towards the far end.
            const double flare = frame.slope * std::min(at.z - R, frame.flareDepth), edge = in - R + flare;
            const double below = top - at.z;
            if (below < R)
                value = edge <= 0 ? R - std::hypot(R - below, edge) : below;
            else
                value = std::min(in + flare, at.z);
        }
        // Values can only grow here, so what the body already has stays.
        if (const auto v = static_cast<float>(value); v > m_voxels[voxel]) {
            m_voxels[voxel] = v;
            m_changed[voxel] = 1;
        }
    });
}

void SleeveCarver::ClearAccess(const GuideSleeve& sleeve, const Shape& shape) {
    const Frame frame(m_volume, sleeve, shape);
    if (!m_voxels || !frame.IsValid()) return;
    const double R = frame.round;
    frame.EachVoxel(m_volume, -frame.length - frame.band, frame.band, [&](long voxel, const vec3d& at) {
        const double old = m_voxels[voxel], distance = frame.Distance(at);
        // Where it passes through the body's surface the hole widens along a quarter circle.
        const double widening = old < 0 ? R : old >= R ? 0 : R - std::sqrt(R * R - (R - old) * (R - old));
        const double depth = widening - distance, flare = frame.slope * std::clamp(-at.z - R, 0., frame.flareDepth);
        if (depth + flare < -frame.band) return;
        // Marks the layer just beneath the body's surface around the hole, whether or not the
        // value changes below.
        if (old >= 0 && old < R) m_changed[voxel] = 1;
        // The floor is at z = 0 with a rounded edge towards the wall. From there the hole goes to
        // negative z and flares that way.
        const double value =
            at.z > -R ? (depth > R ? at.z : std::hypot(at.z + R, depth - R) - R) : std::max(-depth - flare, at.z);
        m_voxels[voxel] = std::min(m_voxels[voxel], static_cast<float>(value));
    });
}

void SleeveCarver::SmoothChanges() {
    if (!m_voxels) return;
    constexpr int Around = 2;
    const ml::voxel::grid g(m_volume);
    std::vector<long> changed;
    // Listed before the flags spread; otherwise voxels marked on the way would spread further in
    // turn.
    for (long i = 0; i < g.count(); ++i)
        if (m_changed[i]) changed.push_back(i);
    const auto each_near = [&g](long voxel, int reach, auto&& f) {
        const int x = static_cast<int>(voxel % g.size[0]), y = static_cast<int>(voxel / g.size[0] % g.size[1]);
        const int z = static_cast<int>(voxel / g.size[0] / g.size[1]);
        for (int k = std::max(z - reach, 0); k <= std::min(z + reach, g.size[2] - 1); ++k)
            for (int j = std::max(y - reach, 0); j <= std::min(y + reach, g.size[1] - 1); ++j)
                for (int i = std::max(x - reach, 0); i <= std::min(x + reach, g.size[0] - 1); ++i) f(g.index(i, j, k));
    };
    std::vector<long> wider;
    for (const long voxel : changed)
        each_near(voxel, Around, [&](long i) {
            // A flag of 2 means already listed, so overlapping neighbourhoods add a voxel once.
            if (std::exchange(m_changed[i], static_cast<unsigned char>(2)) != 2) wider.push_back(i);
        });
    // The means are kept apart until all are done, as they read neighbours that get new values
    // too. Well inside the volume a mean is over 27 voxels, in its corner over 8.
    std::vector<float> means(wider.size());
    ml::alg::parallel_for(static_cast<long>(wider.size()), [&](long n) {
        double sum = 0;
        int count = 0;
        each_near(wider[n], 1, [&](long i) {
            sum += m_voxels[i];
            ++count;
        });
        means[n] = static_cast<float>(sum / count);
    });
    for (std::size_t n = 0; n < wider.size(); ++n) m_voxels[wider[n]] = means[n];
    std::ranges::fill(m_changed, static_cast<unsigned char>(0));
}
