/*
 * Turns a curve through a volume into a flat image: each column stands at an equal distance along
 * the curve, and each row at a height above or below it. SetInputCurve fits smooth splines through
 * the points and their up directions; PerformCPR then places the columns, derives the slab
 * direction for each, and hands sections and projection settings to the sampler. The curve is
 * handled in millimetres, so that spacing may differ between axes, and goes back to voxel steps
 * for sampling. The curve has to be set before an image can come out.
 */
#include "VexelView/panorama/xCPR.h"

#include <algorithm>
#include <cmath>

#include "VexelView/panorama/CPRSampler.h"

namespace {

using Triple = std::array<double, 3>;

double Length(const Triple& v) {
    return std::hypot(v[0], v[1], v[2]);
}

}  // namespace

// The finest of the three spacings becomes the step for columns, rows and slab depth, so no axis
// is sampled more coarsely than its voxels.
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
    // Fewer than two points give no segments, which later means no image.
    std::vector<Segment> segments(std::max(0, n - 1));
    std::vector<double> pivot(n), slope(n);
    for (int a = 0; a < 3; ++a) {
        // One equation a point ties its slope to those of its neighbours; the curve ends straight.
        const auto value = [&](int i) { return points[std::clamp(i, 0, n - 1)][a]; };
        // Forward pass. An inner row reads s[i-1] + 4 s[i] + s[i+1] = 3 (p[i+1] - p[i-1]); the end
        // rows have 2 on the diagonal and one neighbour. The pivots stay at 1.5 or more, so the
        // divisions are sound.
        for (int i = 0; i < n; ++i) {
            const double diagonal = i == 0 || i == n - 1 ? 2 : 4, right = 3 * (value(i + 1) - value(i - 1));
            pivot[i] = diagonal - (i > 0 ? 1 / pivot[i - 1] : 0);
            slope[i] = right - (i > 0 ? slope[i - 1] / pivot[i - 1] : 0);
        }
        // Back substitution. For the two values 0 and 1, the pivots are 2 and 1.5 and the right
        // sides 3 and 1.5, so both slopes become 1 and the segment is a straight line.
        for (int i = n - 1; i >= 0; --i) slope[i] = (slope[i] - (i + 1 < n ? slope[i + 1] : 0)) / pivot[i];
        for (int i = 0; i + 1 < n; ++i) {
            const double rise = value(i + 1) - value(i);
            segments[i].A[a] = value(i);
            segments[i].B[a] = slope[i];
            // C and D make the segment arrive at the next point with the next point's slope, so
            // neighbouring segments join without a kink.
            segments[i].C[a] = 3 * rise - 2 * slope[i] - slope[i + 1];
            segments[i].D[a] = -2 * rise + slope[i] + slope[i + 1];
        }
    }
    return segments;
}

std::array<double, 3> xCPR::At(const std::vector<Segment>& spline, double t) {
    // The whole part of t picks the segment, the rest is the place within it. With three segments,
    // t = 2.5 is the middle of the last, and t = 3 is clamped to its end. The spline must not be
    // empty.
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
        // A skipped point takes its direction with it. Both splines thus have the same segments,
        // and one t fits both.
        ups.push_back({directions[i].v[0], directions[i].v[1], directions[i].v[2]});
    }
    m_curve = Spline(places);
    m_directions = Spline(ups);
}

void xCPR::PlaceColumns(double step) {
    m_columns.clear();
    m_through.clear();
    constexpr int Parts = 64;  // chords for each segment: their sum is exact to a thousandth of a millimetre
    // arc[k] is the length up to the k-th chord's end; entry 65 closes the first chord of the
    // second segment. An empty curve leaves a single 0.
    std::vector<double> arc(m_curve.size() * Parts + 1);
    for (std::size_t k = 1; k < arc.size(); ++k) {
        const Segment& s = m_curve[(k - 1) / Parts];
        const Triple p = s.At(double((k - 1) % Parts) / Parts), q = s.At(double((k - 1) % Parts + 1) / Parts);
        arc[k] = arc[k - 1] + Length({q[0] - p[0], q[1] - p[1], q[2] - p[2]});
    }
    const double length = arc.back();
    // 100 mm at a step of 0.25 mm make 400 gaps and 401 columns. The tiny factor keeps a quotient
    // just under 400 from losing a column. What is left over is spread over all the gaps, which
    // may thus be slightly wider than the step.
    const int count = int(length / step * (1 + 1e-9)) + 1;
    // A curve shorter than one step has no columns either, and PerformCPR then returns an empty
    // image.
    if (m_curve.empty() || count < 2) return;
    std::vector<Triple> places(count);
    // The distances only grow, so k never has to go back, and one pass over the chords serves all
    // columns.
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
            // Between opposed directions the mix can vanish; the column then points along z.
            column.Up[a] = size > 1e-9 ? up[a] / size : a == 2;
        }
        m_columns.push_back(column);
    }
    m_through.resize(count);
    for (int j = 0; j < count; ++j) {
        // The direction of the curve is taken from the neighbours on both sides, at the ends from
        // the one there is.
        const Triple &p = places[std::max(0, j - 1)], &q = places[std::min(count - 1, j + 1)], &up = m_columns[j].Up;
        const Triple t{q[0] - p[0], q[1] - p[1], q[2] - p[2]};
        Triple n{up[1] * t[2] - up[2] * t[1], up[2] * t[0] - up[0] * t[2], up[0] * t[1] - up[1] * t[0]};
        const double size = Length(n);
        // Where the curve turns straight back or runs along the up direction there is no sideways
        // direction, and the vector stays zero.
        for (double& c : n) c = size > 1e-9 ? c / size : 0;
        m_through[j] = n;
    }
}

// The picture.

double xCPR::Weight(double value) const {
    if (Opacity.empty()) return 1;
    // The table must be sorted by value. Outside it the end opacities hold; between (499, 0) and
    // (500, 1), a value of 499.5 gets 0.5. As next lies strictly above the value, the division
    // below never meets a zero.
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
    // Measured again between the placed columns, so the reported spacing fits the chords that the
    // image really shows.
    double length = 0;
    for (int j = 1; j < columns; ++j) {
        const VoxelPoint &p = m_columns[j - 1].Point, &q = m_columns[j].Point;
        Triple d;
        for (int a = 0; a < 3; ++a) d[a] = (q.v[a] - p.v[a]) * m_volume.Spacing[a];
        length += Length(d);
    }
    image.ColumnSpacing = length / (columns - 1);
    // A height of 10 mm at a step of 0.5 mm reaches 10 rows each way, which makes 21. The number
    // is always odd, so the middle row lies on the curve.
    const int reach = int(height / 2 / step * (1 + 1e-9));
    image.Rows = 2 * reach + 1;
    image.Values.resize(std::size_t(columns) * image.Rows);

    std::vector<CPRSection> sections(columns);
    for (int j = 0; j < columns; ++j) {
        for (int a = 0; a < 3; ++a) {
            sections[j].Middle[a] = float(m_columns[j].Point.v[a]);
            // From a unit vector in millimetres to one step in voxels: with a step of 0.25 mm and
            // slices 0.3 mm apart, an upright row step is 0.83 of a slice.
            sections[j].Up[a] = float(m_columns[j].Up[a] * step / m_volume.Spacing[a]);
            sections[j].Through[a] = float(m_through[j][a] * step / m_volume.Spacing[a]);
        }
    }
    CPRProjection project;
    project.Mode = FilterMode;
    // Steps to each side of the surface: 5 mm at 0.5 mm gives 5, or 11 samples in all. The small
    // addition makes up for rounding just below a whole number.
    project.Half = FilterMode == TFilterMode::MPR ? 0 : int(Thickness / 2 / step + 1e-6);
    project.Inner = float(InnerWeight), project.Outer = float(OuterWeight);
    project.Outside = short(m_volume.OutsideValue);
    if (project.Half > 0 && !Opacity.empty()) {
        // One weight for each possible short, so that value v is found at index v + 32768 and
        // needs no search in the opacity table.
        for (int v = -32768; v < 32768; ++v) project.Weights.push_back(float(Weight(v)));
    }
    SampleSections(m_volume, sections, project, image);
    return image;
}
