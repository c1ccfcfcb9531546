#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/room.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// The margin in steps of a tenth of a millimetre. Where the scan was cut, its border may run back a little way.
std::vector<vec3f> EvenLine(std::vector<vec3f> border) {
    constexpr float Step = 0.1f;
    for (int pass = 0; pass < 10; ++pass) {
        const std::vector<vec3f> line = ml::crest::resample_closed(border, Step / 2);
        const std::size_t n = line.size();
        border.clear();
        for (std::size_t i = 0; i < n; ++i)
            if (dot(line[i] - line[(i + n - 1) % n], line[(i + 1) % n] - line[i]) > 0) border.push_back(line[i]);
        if (border.size() == n) break;
    }
    return ml::crest::resample_closed(border, Step);
}

/// Amid the prepared surface: the top of a stump, or the floor of a cavity.
vec3f FarthestFrom(const ml::rtree::segments& margin, const sheet& stump) {
    vec3f farthest;
    float most = -1;
    for (const vec3f& p : stump.points)
        if (const float away = margin.closest(p).distance2; away > most) most = away, farthest = p;
    return farthest;
}

/// The part of the surface within the margin, up to `seam` before it.
Result<sheet> Trim(const sheet& surface, const sheet& stump, std::span<const vec3f> margin, float seam) {
    const ml::rtree::segments line = ClosedLine(margin);
    constexpr float Far = 1;  // longer than any edge that is cut
    std::vector<float> away(surface.points.size(), Far);
    ml::alg::parallel_for(
        static_cast<long>(away.size()),
        [&](long i) {
            if (const auto near = line.closest(surface.points[i], Far * Far)) away[i] = std::sqrt(near.distance2);
        },
        64);
    const xPolyDataPtr mesh = surface.ToMesh(), inner = MakePolyData();
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status cut = cutter.build<float>(mesh.get(), away, seam); !cut) return tl::unexpected(cut.error());
    inner->ShallowCopy(cutter.take(ml::csg::classification::above, false).mesh);
    return PieceAt(sheet(inner.get()), FarthestFrom(line, stump));
}

/// The crown's edge: from the margin outwards and up.
void AddEdge(sheet& bottom, const loop& margin, const TMilledBottomParams& params) {
    const int n = static_cast<int>(margin.size());
    const std::vector<vec3f> outwards = Outwards(bottom.At(margin));
    loop from = margin;
    const auto step = [&](float out, float up) {
        std::vector<vec3f> ring(n);
        for (int i = 0; i < n; ++i) ring[i] = bottom.points[margin[i]] + outwards[i] * out + vec3f(0, 0, up);
        const loop to = bottom.Add(ring);
        bottom.JoinPairs(from, to);
        from = to;
    };
    float out = std::max(params.HorizontalOffset, 0.f), up = 0;
    if (out > 0) step(out, 0);
    if (params.AngledLength > 0) {
        out += std::cos(params.Angle) * params.AngledLength;
        up += std::sin(params.Angle) * params.AngledLength;
        step(out, up);
    }
    if (params.VerticalOffset > 0) step(out, up + params.VerticalOffset);
}

/// The share of the margin at which the stump lies over a place so far outwards, and would hold the crown back.
float Held(const sheet& stump, std::span<const vec3f> line, float allowed) {
    constexpr double Above = 0.2;  // the edge itself may be folded where the scan was cut
    const ml::rtree::triangles tree(stump.points, stump.triangles);
    const std::vector<vec3f> outwards = Outwards(line);
    int held = 0;
    for (std::size_t i = 0; i < line.size(); ++i)
        if (tree.first_hit({vec3d(line[i] + outwards[i] * allowed), {0, 0, 1}}, Above)) ++held;
    return static_cast<float>(held) / static_cast<float>(line.size());
}

/// A surface up to the margin, and the margin's points on it.
struct cover {
    sheet surface;
    loop margin;
};

/// Leads the surface to the line, which runs near its border.
Result<cover> EndAt(std::span<const vec3f> line, sheet surface) {
    const loop border = LongestBorder(surface);
    if (border.empty() || CountBorders(surface) != 1)
        return Fail(Failure::Kind::NoResult, "The stump leaves no room for the inside of a crown.");
    cover made{std::move(surface), {}};
    made.margin = made.surface.Add(line);
    made.surface.Join(border, made.margin);
    return made;
}

/// A hole in the scan of a cavity is where an inlay has to fit; only specks are closed.
Status NeedWhole(const sheet& cavity) {
    constexpr float Speck = 4;  // mm around
    const float hole = SecondBorder(cavity);
    if (hole < Speck) return {};
    return Fail(Failure::Kind::BadInput, "The scan of the cavity has a hole of " + std::to_string(std::lround(hole)) +
                                             " mm around. Scan it again, or close the hole.");
}

/// The surface that covers a stump with the gap of the parameters. `isShell`: nothing has to fit it, so it may come
/// near the margin in more places than along its border.
Result<cover> Cover(sheet stump, const TMilledBottomParams& params, const GapDrawing& drawn, double spacing, Seat seat,
                    Job& job, bool isShell = false) {
    if (const Status closed = CloseHoles(stump, false, job); !closed) return tl::unexpected(closed.error());
    const loop margin = LongestBorder(stump);
    const std::vector<vec3f> line = EvenLine(stump.At(margin));
    if (line.size() < 8) return Fail(Failure::Kind::BadInput, "The prepared tooth has no margin.");
    double facing = 0;
    for (const auto& [a, b, c] : stump.triangles)
        facing += cross(stump.points[b] - stump.points[a], stump.points[c] - stump.points[a]).z;
    if (facing <= 0) return Fail(Failure::Kind::BadInput, "The insertion direction leads into the tooth.");

    if (const float held = Held(stump, line, std::max(params.UndercutUpTo, 0.1f)); held > 0.02f)
        return Fail(Failure::Kind::NoResult, "The crown can't come off in this direction: the stump overhangs " +
                                                 std::to_string(std::lround(100 * held)) + " % of its margin.");
    const Result<cement_gap> gap = MeasureGap(stump, margin, params, drawn);
    if (!gap) return tl::unexpected(gap.error());
    const Result<room> free = room::Make(stump, margin, *gap, params, spacing, seat, job);
    if (!free) return tl::unexpected(free.error());
    Result<cover> made;
    // Where the gap lifts it off the margin, it is cut a little farther in.
    for (const float seam : {0.12f, 0.2f}) {
        Result<sheet> inner = Trim(free->Surface(), stump, line, seam);
        if (!inner) return tl::unexpected(inner.error());
        if (isShell)
            if (const Status closed = CloseHoles(*inner, false, job); !closed) return tl::unexpected(closed.error());
        if (job.IsCancelled()) return Cancelled();
        made = EndAt(line, std::move(*inner));
        if (made) break;
    }
    job.Report(0.8);
    return made;
}

}  // namespace

Result<xPolyDataPtr> MakeCrownBottom(xPolyData* prepared, const vec3f& direction, const TMilledBottomParams& params,
                                     Job& job, const GapDrawing& drawn, Seat seat) {
    if (!prepared || !prepared->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "There is no prepared tooth within the margin line.");
    if (!(length(direction) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    const upright frame(direction, vec3d(prepared->GetPointsCenter()));
    sheet stump(prepared);
    if (seat == Seat::Cavity)
        if (Status whole = NeedWhole(stump); !whole) return tl::unexpected(whole.error());
    frame.In(stump.points);
    GapDrawing placed = drawn;
    frame.In(placed.tightCurve);
    frame.In(placed.customArea);
    Result<cover> made = Cover(std::move(stump), params, placed, room::Spacing, seat, job);
    if (!made) return tl::unexpected(made.error());
    if (seat == Seat::Stump) AddEdge(made->surface, made->margin, params);
    frame.Out(made->surface.points);
    xPolyDataPtr bottom = made->surface.ToMesh();
    // Where the gap begins to widen.
    if (!xMeshLibrary::SmoothFolds(bottom.get(), job))
        return Fail(Failure::Kind::NoResult,
                    "The margin line is too uneven for a crown. Correct it where it turns back.");
    if (job.IsCancelled()) return Cancelled();
    job.Report(1);
    return bottom;
}

Result<xPolyDataPtr> MakeMinimalThickness(xPolyData* bottom, const vec3f& direction, float thickness, Job& job,
                                          Seat seat) {
    if (!bottom || !bottom->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The crown has no inside yet.");
    if (!(length(direction) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    const upright frame(direction, vec3d(bottom->GetPointsCenter()));
    const sheet whole(bottom);
    sheet stump = WithoutEdge(whole, LongestBorder(whole));
    frame.In(stump.points);
    const TMilledBottomParams offset{.TightHeight = 0, .Offset = thickness, .ApplyTool = false};
    Result<cover> made = Cover(std::move(stump), offset, {}, 2 * room::Spacing, seat, job, true);
    if (!made) return tl::unexpected(made.error());
    frame.Out(made->surface.points);
    return made->surface.ToMesh();
}

}  // namespace crowns
