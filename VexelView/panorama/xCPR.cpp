#include "VexelView/panorama/xCPR.h"

#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>

namespace {

using Triple = std::array<double, 3>;

double Length(const Triple& v) {
    return std::hypot(v[0], v[1], v[2]);
}

/// What one step of rows, and one through the slab, is in voxel indices.
struct Section {
    std::array<float, 3> Base, Up, Through;
};

/// The steps from -half to half for which a line stays between the outermost voxels.
void Clip(const std::array<int, 3>& dims, const std::array<float, 3>& at, const std::array<float, 3>& step, int& first,
          int& last) {
    constexpr float snap = 1e-3f;  // of a surface that lies on the last voxels
    for (int a = 0; a < 3; ++a) {
        const float top = float(dims[a] - 1) + snap;
        if (std::abs(step[a]) < 1e-6f) {
            if (at[a] < -snap || at[a] > top) last = first - 1;
            continue;
        }
        float enter = (-snap - at[a]) / step[a], leave = (top - at[a]) / step[a];
        if (enter > leave) std::swap(enter, leave);
        if (enter > float(first)) first = enter > float(last) ? last + 1 : int(std::ceil(enter));
        if (leave < float(last)) last = leave < float(first) ? first - 1 : int(std::floor(leave));
    }
}

struct Sampler {
    const short* Voxels;
    std::array<int, 3> Dims;
    std::array<std::ptrdiff_t, 3> Next;  // to the neighbour along each axis
    std::array<int, 3> Most;             // the last voxel that has one

    explicit Sampler(const xCPR::Input& volume)
        : Voxels(volume.Voxels.data()),
          Dims(volume.Dims),
          Next{volume.Dims[0] > 1, volume.Dims[1] > 1 ? volume.Dims[0] : 0,
               volume.Dims[2] > 1 ? std::ptrdiff_t(volume.Dims[0]) * volume.Dims[1] : 0},
          Most{std::max(0, volume.Dims[0] - 2), std::max(0, volume.Dims[1] - 2), std::max(0, volume.Dims[2] - 2)} {}

    /// The point must lie inside.
    float At(float x, float y, float z) const {
        const int i = std::clamp(int(x), 0, Most[0]), j = std::clamp(int(y), 0, Most[1]),
                  k = std::clamp(int(z), 0, Most[2]);
        const float u = x - float(i), v = y - float(j), w = z - float(k);
        const short* const p = Voxels + i + std::ptrdiff_t(j) * Dims[0] + std::ptrdiff_t(k) * Dims[0] * Dims[1];
        const auto edge = [&](const short* q) { return float(q[0]) + u * float(q[Next[0]] - q[0]); };
        const float a = edge(p), b = edge(p + Next[1]), c = edge(p + Next[2]), d = edge(p + Next[1] + Next[2]);
        const float near = a + v * (b - a), far = c + v * (d - c);
        return near + w * (far - near);
    }
};

}  // namespace

xCPR::xCPR(const Input& volume)
    : m_volume(volume), m_spacing(std::min({volume.Spacing[0], volume.Spacing[1], volume.Spacing[2]})) {}

// The curve.

std::array<double, 3> xCPR::Segment::At(double u) const {
    Triple p;
    for (int a = 0; a < 3; ++a) p[a] = A[a] + u * (B[a] + u * (C[a] + u * D[a]));
    return p;
}

std::vector<xCPR::Segment> xCPR::Spline(const std::vector<Triple>& points) {
    const int n = int(points.size());
    std::vector<Segment> segments(std::max(0, n - 1));
    std::vector<double> pivot(n), slope(n);
    for (int a = 0; a < 3; ++a) {
        // One equation a point ties its slope to those of its neighbours; the curve ends straight.
        const auto value = [&](int i) { return points[std::clamp(i, 0, n - 1)][a]; };
        for (int i = 0; i < n; ++i) {
            const double diagonal = i == 0 || i == n - 1 ? 2 : 4, right = 3 * (value(i + 1) - value(i - 1));
            pivot[i] = diagonal - (i > 0 ? 1 / pivot[i - 1] : 0);
            slope[i] = right - (i > 0 ? slope[i - 1] / pivot[i - 1] : 0);
        }
        for (int i = n - 1; i >= 0; --i) slope[i] = (slope[i] - (i + 1 < n ? slope[i + 1] : 0)) / pivot[i];
        for (int i = 0; i + 1 < n; ++i) {
            const double rise = value(i + 1) - value(i);
            segments[i].A[a] = value(i);
            segments[i].B[a] = slope[i];
            segments[i].C[a] = 3 * rise - 2 * slope[i] - slope[i + 1];
            segments[i].D[a] = -2 * rise + slope[i] + slope[i + 1];
        }
    }
    return segments;
}

std::array<double, 3> xCPR::At(const std::vector<Segment>& spline, double t) {
    const int segment = std::clamp(int(t), 0, int(spline.size()) - 1);
    return spline[segment].At(t - segment);
}

void xCPR::SetInputCurve(const std::vector<VoxelPoint>& points, const std::vector<VolumeVector>& directions) {
    std::vector<Triple> places, ups;
    for (std::size_t i = 0; i < points.size(); ++i) {
        Triple p;
        for (int a = 0; a < 3; ++a) p[a] = points[i].v[a] * m_volume.Spacing[a];
        // A point that was set twice would make the curve stop and turn there.
        if (!places.empty()) {
            const Triple& q = places.back();
            if (Length({p[0] - q[0], p[1] - q[1], p[2] - q[2]}) < 1e-3) continue;
        }
        places.push_back(p);
        ups.push_back({directions[i].v[0], directions[i].v[1], directions[i].v[2]});
    }
    m_curve = Spline(places);
    m_directions = Spline(ups);
}

void xCPR::PlaceColumns(double step) {
    m_columns.clear();
    m_through.clear();
    constexpr int Parts = 64;  // chords for each segment: their sum is exact to a thousandth of a millimetre
    std::vector<double> arc(m_curve.size() * Parts + 1);
    for (std::size_t k = 1; k < arc.size(); ++k) {
        const Segment& s = m_curve[(k - 1) / Parts];
        const Triple p = s.At(double((k - 1) % Parts) / Parts), q = s.At(double((k - 1) % Parts + 1) / Parts);
        arc[k] = arc[k - 1] + Length({q[0] - p[0], q[1] - p[1], q[2] - p[2]});
    }
    const double length = arc.back();
    const int count = int(length / step * (1 + 1e-9)) + 1;
    if (m_curve.empty() || count < 2) return;
    std::vector<Triple> places(count);
    for (std::size_t k = 1, j = 0; j < places.size(); ++j) {
        const double s = length * double(j) / (count - 1);
        while (k + 1 < arc.size() && arc[k] < s) ++k;
        const double chord = arc[k] - arc[k - 1];
        const double t = (double(k - 1) + (chord > 0 ? std::clamp((s - arc[k - 1]) / chord, 0.0, 1.0) : 0)) / Parts;
        const Triple &p = places[j] = At(m_curve, t), up = At(m_directions, t);
        const double size = Length(up);
        Column column;
        for (int a = 0; a < 3; ++a) {
            column.Point.v[a] = p[a] / m_volume.Spacing[a];
            column.Up[a] = size > 1e-9 ? up[a] / size : a == 2;
        }
        m_columns.push_back(column);
    }
    m_through.resize(count);
    for (int j = 0; j < count; ++j) {
        const Triple &p = places[std::max(0, j - 1)], &q = places[std::min(count - 1, j + 1)], &up = m_columns[j].Up;
        const Triple t{q[0] - p[0], q[1] - p[1], q[2] - p[2]};
        Triple n{up[1] * t[2] - up[2] * t[1], up[2] * t[0] - up[0] * t[2], up[0] * t[1] - up[1] * t[0]};
        const double size = Length(n);
        for (double& c : n) c = size > 1e-9 ? c / size : 0;
        m_through[j] = n;
    }
}

// The picture.

double xCPR::Weight(double value) const {
    if (Opacity.empty()) return 1;
    const auto next =
        std::find_if(Opacity.begin(), Opacity.end(), [value](const CPROpacityPoint& p) { return p.Value > value; });
    if (next == Opacity.begin()) return next->Opacity;
    if (next == Opacity.end()) return Opacity.back().Opacity;
    const CPROpacityPoint &a = *(next - 1), &b = *next;
    return a.Opacity + (b.Opacity - a.Opacity) * (value - a.Value) / (b.Value - a.Value);
}

CPRImage xCPR::PerformCPR(double height) {
    const double step = m_spacing;
    PlaceColumns(step);
    CPRImage image;
    if (m_columns.empty()) return image;
    const int columns = image.Columns = int(m_columns.size());
    double length = 0;
    for (int j = 1; j < columns; ++j) {
        const VoxelPoint &p = m_columns[j - 1].Point, &q = m_columns[j].Point;
        Triple d;
        for (int a = 0; a < 3; ++a) d[a] = (q.v[a] - p.v[a]) * m_volume.Spacing[a];
        length += Length(d);
    }
    image.ColumnSpacing = length / (columns - 1);
    const int reach = int(height / 2 / step * (1 + 1e-9));
    image.Rows = 2 * reach + 1;
    image.Values.resize(std::size_t(columns) * image.Rows);

    std::vector<Section> sections(columns);
    for (int j = 0; j < columns; ++j) {
        for (int a = 0; a < 3; ++a) {
            sections[j].Base[a] = float(m_columns[j].Point.v[a]);
            sections[j].Up[a] = float(m_columns[j].Up[a] * step / m_volume.Spacing[a]);
            sections[j].Through[a] = float(m_through[j][a] * step / m_volume.Spacing[a]);
        }
    }
    const int half = FilterMode == TFilterMode::MPR ? 0 : int(Thickness / 2 / step + 1e-6);
    const bool mean = half > 0 && FilterMode != TFilterMode::MIP && FilterMode != TFilterMode::MIN;
    // The weight of every value there can be, by value.
    std::vector<float> weights;
    if (mean && !Opacity.empty()) {
        weights.resize(65536);
        for (int v = -32768; v < 32768; ++v) weights[v + 32768] = float(Weight(v));
    }
    const bool even = InnerWeight == OuterWeight;
    const Sampler sampler(m_volume);
    const short outside = short(m_volume.OutsideValue);
    // Row by row: neighbouring columns of one row share the voxels of a few slices.
    tbb::parallel_for(tbb::blocked_range<int>(0, image.Rows, 4), [&](const tbb::blocked_range<int>& rows) {
        for (int r = rows.begin(); r != rows.end(); ++r) {
            short* const out = image.Values.data() + std::size_t(r) * columns;
            for (int j = 0; j < columns; ++j) {
                const Section& section = sections[j];
                std::array<float, 3> at;
                for (int a = 0; a < 3; ++a) at[a] = section.Base[a] + float(r - reach) * section.Up[a];
                int first = -half, last = half;
                Clip(m_volume.Dims, at, section.Through, first, last);
                float sum = 0;
                int count = 0;
                for (int s = first; s <= last; ++s) {
                    const auto f = float(s);
                    const float v = sampler.At(at[0] + f * section.Through[0], at[1] + f * section.Through[1],
                                               at[2] + f * section.Through[2]);
                    if (half > 0 && v < float(outside) + 0.5f) continue;  // nothing was scanned there
                    if (!mean) {
                        const bool better = FilterMode == TFilterMode::MIN ? v < sum : v > sum;
                        if (count++ == 0 || better) sum = v;
                        continue;
                    }
                    float weight = weights.empty() ? 1 : weights[int(std::lrintf(v)) + 32768];
                    if (weight <= 0) continue;
                    if (!even || InnerWeight != 1) {
                        const double depth = double(s + half) / (2 * half);
                        weight *= float((1 - depth) * InnerWeight + depth * OuterWeight);
                    }
                    sum += weight * v;
                    ++count;
                }
                if (mean && count > 1) sum /= float(count);
                out[j] = count > 0 ? short(std::lrintf(std::clamp(sum, -32768.0f, 32767.0f))) : outside;
            }
        }
    });
    return image;
}
