/*
 * Shapes the part of an abutment above its margin, in a frame whose z axis runs along `direction`
 * through the margin's middle. StartPost makes a few control rings by insetting the margin, and
 * SamplePost turns such rings into the dense rows of the surface. Both derive the frame in the
 * same way, and points with the same index in the sampled rings form one column up from the
 * margin. Unless the rings are dense already, SamplePost fills in column after column and regroups
 * them as rows. At the end each row is held by the one below it.
 */
#include "VexelCAD/library/abutments/Post.h"

#include "VexelCAD/library/abutments/Reach.h"
#include "VexelCAD/library/abutments/ShapeRing.h"

#include <vtkPoints.h>

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/curves/shape/CurveOffset.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr double Degree = std::numbers::pi / 180;
constexpr double Bevelled = 0.4;  ///< of the height

/// The curve `inset` within another one, at the same angles about the z axis. Empty when nothing is left there.
std::vector<vec3d> Inset(const std::vector<vec3d>& curve, double inset) {
    if (inset <= 0) return curve;
    vtkNew<vtkPoints> line;
    for (const vec3d& p : curve) line->InsertNextPoint(p.x, p.y, 0);
    int count = 0;
    xMeshLibrary::CurveOffset(line, nullptr, static_cast<float>(-inset), 10'000, 0.005f, &count);
    const auto size = static_cast<int>(line->GetNumberOfPoints());
    std::vector<vec3d> result;
    for (const vec3d& p : curve) {
        const vec3d way = normalized(vec3d(p.x, p.y, 0));
        double radius = 0;
        for (int i = 0; i < size; ++i) {
            const vec3d a(line->GetPoint(i)), b(line->GetPoint((i + 1) % size));
            // `from` and `to` tell on which side of the line along `way` the ends lie. With way
            // (1, 0), a (2, -1) and b (2, 3) they are -1 and 3, so the hit is a quarter of the way
            // along, at (2, 0).
            const double from = way.x * a.y - way.y * a.x, to = way.x * b.y - way.y * b.x;
            if ((from < 0) == (to < 0)) continue;
            const vec3d hit = a + (b - a) * (from / (from - to));
            radius = std::max(radius, dot(hit, way));
        }
        if (radius <= 0) return {};
        result.push_back({way.x * radius, way.y * radius, p.z});
    }
    return result;
}

// Towards the z axis by `way` mm, but not nearer than 0.1 mm, so that a strong taper can't turn a
// ring inside out. A negative `way` moves the point outwards.
void MoveIn(vec3d& p, double way) {
    const double r = std::hypot(p.x, p.y), left = std::max(0.1, r - way) / std::max(r, 1e-9);
    p.x *= left, p.y *= left;
}

double Highest(const std::vector<vec3d>& ring) {
    return std::ranges::max(ring, {}, &vec3d::z).z;
}

/// Of a curve through places with given directions, at part `t` of the way from one to the next.
vec3d Hermite(const vec3d& a, const vec3d& slopeA, const vec3d& b, const vec3d& slopeB, double t) {
    const double s = 1 - t;
    return a * (s * s * (1 + 2 * t)) + slopeA * (t * s * s) + b * (t * t * (3 - 2 * t)) - slopeB * (t * t * s);
}

constexpr int WaxupSteps = 7;                                      ///< between two control rings
constexpr int Ledge = 4, Arc = 16, Wall = 18, Bevel = 5, Cap = 4;  ///< of a telescopic abutment

void AddWaxupColumn(const std::vector<vec3d>& p, bool shoulder, std::vector<vec3d>& column) {
    const std::size_t last = p.size() - 1;
    std::vector<vec3d> slopes(p.size());
    for (std::size_t i = 0; i <= last; ++i) {
        const vec3d in = i > 0 ? p[i] - p[i - 1] : p[1] - p[0], out = i < last ? p[i + 1] - p[i] : in;
        // The shorter neighbour sets the length, so that a long span beside a short one doesn't
        // make the curve overshoot there.
        slopes[i] = normalized(normalized(in) + normalized(out)) * std::min(length(in), length(out));
    }
    // Level from the margin on, so that a crown has a shoulder to stand on.
    if (shoulder) slopes[0] = normalized(vec3d(p[1].x - p[0].x, p[1].y - p[0].y, 0)) * length(p[1] - p[0]);
    // The last place gets no row of its own, since SamplePost returns it as `top`. Row 7 * k lies
    // exactly on place k, and `wall` and `wallEnd` count on that.
    for (std::size_t i = 0; i < last; ++i)
        for (int step = 0; step < WaxupSteps; ++step)
            column.push_back(Hermite(p[i], slopes[i], p[i + 1], slopes[i + 1], static_cast<double>(step) / WaxupSteps));
}

/// A ledge, a fillet, a straight wall and a bevelled top.
void AddTelescopicColumn(const std::vector<vec3d>& p, double fillet, double taper, std::vector<vec3d>& column) {
    const auto line = [&](const vec3d& from, const vec3d& to, int steps) {
        for (int i = 0; i < steps; ++i) column.push_back(from + (to - from) * (static_cast<double>(i) / steps));
    };
    line(p[0], p[1], Ledge);
    const vec3d rise = p[2] - p[1], up(0, 0, rise.z), across = rise - up, in = normalized(across);
    // `foot` is how far in the wall's line meets the shoulder. Where that is less than the fillet,
    // the arc is cut short: with a fillet of 0.5 and a foot of 0.3, turn is about 66 degrees and
    // high 0.46.
    const double tangent = std::tan(taper), foot = length(across) - tangent * rise.z;
    const double width = std::min(fillet, foot);
    if (fillet > 0 && width > 0) {
        // The arc begins on the shoulder and ends on the wall's line.
        const double turn = std::acos((fillet - width) / fillet), high = fillet * std::sin(turn);
        const vec3d end = p[1] + in * (foot + tangent * high) + vec3d(0, 0, high);
        const vec3d middle = end - in * fillet;
        column.push_back(p[1]);
        for (int i = 0; i + 1 < Arc; ++i) {
            const double angle = turn * (1 - i / (Arc - 1.));
            column.push_back(middle + in * (fillet * std::cos(angle)) - vec3d(0, 0, fillet * std::sin(angle)));
        }
        line(end, p[2], Wall);
    } else {
        // As many rows as the arc and the wall give together, 34, because SamplePost needs columns
        // of one length.
        line(p[1], p[2], Arc + Wall);
    }
    line(p[2], p[3], Bevel);
    line(p[3], p[4], Cap);
}

std::vector<vec3d> InFrame(const Frame& frame, const Ring& ring) {
    std::vector<vec3d> own;
    for (const vec3f& p : ring) own.push_back(frame.In(p));
    return own;
}

Ring OutOf(const Frame& frame, const std::vector<vec3d>& own) {
    Ring ring;
    for (const vec3d& p : own) ring.push_back(frame.Out(p));
    return ring;
}

/// No row reaches out over the one below it: a crown has to come off.
void Open(std::vector<std::vector<vec3d>>& rows) {
    for (std::size_t row = 1; row < rows.size(); ++row) {
        // The row below has been held already, so a limit at one height carries on to the top.
        // This works only from the bottom upwards.
        const Reach below(rows[row - 1]);
        for (vec3d& p : rows[row]) below.Hold(p);
    }
}

}  // namespace

Result<Rings> StartPost(const Ring& margin, const vec3f& direction, const TAbutmentParams& params) {
    const Frame frame(Middle(Sample(margin)), direction);
    const std::vector<vec3d> edge = InFrame(frame, Sample(margin));
    const double taper = std::tan(params.Angle * Degree / 2), s = params.ShrinkValue, fillet = params.Diameter / 2;
    const bool waxup = params.Kind != TAbutmentKind::Telescopic;
    std::vector<std::vector<vec3d>> rings;
    // With a ShrinkValue of 0.5 the insets are 0.35, 0.5, 0.5, 0.7 and 0.9. The fourth ring is
    // placed anew further down, from its neighbours.
    for (const double inset : waxup ? std::vector{std::max(0.5 * s, s - 0.15), s, s, s + 0.2, s + 0.4}
                                    : std::vector{0., fillet, fillet + 0.4}) {
        rings.push_back(Inset(edge, inset));
        if (rings.back().empty()) return Fail(Failure::Kind::NoResult, "Select different undercut direction!");
    }
    const double highest = Highest(edge);
    for (std::size_t i = 0; i < edge.size(); ++i) {
        const double low = edge[i].z;
        if (!waxup) {
            rings[0][i].z = low + 0.25;
            for (const int ring : {1, 2}) {
                rings[ring][i].z = highest + params.Height - (ring == 1 ? Bevelled : 0);
                // With a Height of 6 over a level margin, an Angle of 4 and a Diameter of 1, the
                // top moves in by 4.75 times the tangent of 2 degrees, about 0.17 mm.
                MoveIn(rings[ring][i], (rings[ring][i].z - rings[0][i].z - params.Diameter) * taper);
            }
            continue;
        }
        const double base = params.FlatTop ? highest : low;
        const double heights[]{low + 0.25, low + 1, base + params.Height - Bevelled, 0, base + params.Height};
        // A post that is shrunk tapers from 1 mm above the margin, one that isn't from the margin
        // itself. Measured from there, the lowest ring of a shrunk post would move outwards, so
        // the loop leaves it where it is.
        const double from = s > 0 ? heights[1] : low;
        for (const int ring : {0, 1, 2, 4}) {
            rings[ring][i].z = heights[ring];
            if (ring > 1 || s <= 0) MoveIn(rings[ring][i], (heights[ring] - from) * taper);
        }
        // The edge of the top is round.
        const vec3d &below = rings[1][i], &a = rings[2][i], &b = rings[4][i], way = b - a, came = a - below;
        // The part of the wall's way that is square to the bevel. Going out along it by a quarter
        // of the bevel's length comes close to a quarter circle, which rises by 0.21 of its chord.
        const vec3d out = normalized(came - way * (dot(came, way) / std::max(length2(way), 1e-9)));
        rings[3][i] = (a + b) / 2. + out * (0.25 * length(way));
    }
    if (params.Shape != TAbutmentShape::Standard) {
        std::vector<float> angles;
        // Taken before any ring is shaped, as the lowest one may be shaped as well.
        for (const vec3d& p : rings[0]) angles.push_back(static_cast<float>(std::atan2(p.y, p.x)));
        for (std::size_t ring = waxup ? 0 : 1; ring < rings.size(); ++ring) ShapeRing(rings[ring], angles, params);
    }
    Rings controls;
    for (const auto& ring : rings) {
        Ring& control = controls.emplace_back();
        for (std::size_t i = 0; i < margin.size(); ++i)
            control.push_back(frame.Out(ring[i * ring.size() / margin.size()]));
    }
    return controls;
}

Post SamplePost(const Ring& margin, const Rings& controls, const vec3f& direction, const TAbutmentParams& params) {
    const Frame frame(Middle(Sample(margin)), direction);
    std::vector<std::vector<vec3d>> rings{InFrame(frame, Sample(margin))};
    // Those of an anatomical abutment are its surface already.
    const bool whole = controls.front().size() == Columns;
    for (const Ring& ring : controls) rings.push_back(InFrame(frame, whole ? ring : Sample(ring)));
    vec3d top;
    double lowest = rings.back().front().z;
    for (const vec3d& p : rings.back()) {
        top += p / static_cast<double>(rings.back().size());
        lowest = std::min(lowest, p.z);
    }
    Post post;
    if (whole) {
        post.top = frame.Out(top);
        post.wall = rings.size() / 4;
        post.wallEnd = rings.size() / 2;
        Open(rings);
        for (const auto& ring : rings) post.rings.push_back(OutOf(frame, ring));
        return post;
    }
    const bool waxup = params.Kind != TAbutmentKind::Telescopic;
    top.z = waxup && !params.FlatTop ? top.z + 0.35 : lowest;
    post.top = frame.Out(top);
    // Rows 14 to 21 of a waxup, or 20 to 38 of a telescopic post. These sums repeat how the
    // columns are put together, so both have to change together.
    post.wall = waxup ? 2 * WaxupSteps : Ledge + Arc;
    post.wallEnd = waxup ? 3 * WaxupSteps : Ledge + Arc + Wall;
    std::vector<std::vector<vec3d>> rows;
    for (std::size_t i = 0; i < rings.front().size(); ++i) {
        std::vector<vec3d> places, column;
        for (const auto& ring : rings) places.push_back(ring[i]);
        // A telescopic column reads five places, margin and top included, so it needs three
        // control rings: `params` and `controls` have to be of the same kind.
        places.push_back(top);
        if (waxup)
            AddWaxupColumn(places, params.ShrinkValue > 0, column);
        else
            AddTelescopicColumn(places, params.Diameter / 2, params.Angle * Degree / 2, column);
        rows.resize(column.size());
        for (std::size_t row = 0; row < column.size(); ++row) rows[row].push_back(column[row]);
    }
    Open(rows);
    for (const auto& row : rows) post.rings.push_back(OutOf(frame, row));
    return post;
}

}  // namespace abutments
