/*
 * Hollows out a crown by subtracting a smaller copy of its own body. MakeShell takes the insides
 * away, lets the openings go on downwards as pillars, and has Within shrink the result by the
 * thickness. For a margin, RoomAround also makes a widened body from each inside. The bodies are
 * built in an upright frame but turned back before SolidChain subtracts them, as the crown itself
 * never leaves its own frame.
 */
#include "VexelCAD/library/bottoms/Shell.h"

#include <algorithm>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/bottoms/pillar.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// The body, smaller all around.
Result<xPolyDataPtr> Within(const sheet& body, float distance, const upright& frame, Job& job) {
    constexpr double Spacing = 0.08;
    xPolyDataPtr surface = body.ToMesh();
    const double* const box = surface->GetBounds();
    const double longest = std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]});
    // A longest side of 10 mm gets about 125 samples. The limits keep small bodies from becoming
    // coarse and long ones from taking too much memory: 60 mm get 500 instead of 750.
    const int samples = std::clamp(static_cast<int>(longest / Spacing), 50, 500);
    if (const auto done =
            xVolumeLibrary::MeshVolumeOffset(surface.get(), -distance, true, 0, false, samples, true, {}, job);
        !done)
        return tl::unexpected(done.error());
    frame.Out(surface->Points());
    surface->PointsModified();
    return surface;
}

/// What the crown sat on, wider by the margin, and open downwards beyond the crown's edge.
xPolyDataPtr RoomAround(xPolyData* bottom, float margin, float depth, const upright& frame) {
    sheet seat(bottom);
    frame.In(seat.points);
    const facing normals(seat.points, seat.triangles);
    // Places are read from the seat and written to a copy. A corner's normal belongs to its point,
    // so all triangles that meet there write the same place.
    std::vector<vec3f> moved = seat.points;
    for (std::size_t i = 0; i < seat.triangles.size(); ++i)
        for (int k = 0; k < 3; ++k) {
            const auto id = seat.triangles[i][k];
            moved[id] = seat.points[id] +
                        normalized(normals.At(static_cast<int>(i),
                                              ml::geom::feature(static_cast<int>(ml::geom::feature::corner_a) + k))) *
                            margin;
        }
    const loop border = LongestBorder(seat);
    // Replaces what the loop gave the border: its points have triangles on one side only, so they
    // go straight up instead of along their normals.
    for (const int id : border) moved[id] = seat.points[id] + vec3f(0, 0, margin);
    seat.points = std::move(moved);
    constexpr float Beyond = 0.3f;
    std::vector<vec3f> ring = seat.At(border);
    const std::vector<vec3f> outwards = Outwards(ring);
    // The brim leads 0.3 mm outwards, so that the pillar's wall runs down beyond the crown's edge
    // instead of through it.
    for (std::size_t i = 0; i < ring.size(); ++i) ring[i] += outwards[i] * Beyond;
    const loop brim = seat.Add(ring);
    seat.JoinPairs(border, brim);
    sheet room = pillar(seat, brim, depth).body;
    frame.Out(room.points);
    return room.ToMesh();
}

}  // namespace

Result<xPolyDataPtr> MakeShell(xPolyData* crown, const std::vector<xPolyData*>& bottoms, const vec3f& direction,
                               const ShellShape& shape, Job& job) {
    if (!crown || !crown->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!(length(direction) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    if (!(shape.thickness > 0) || !(shape.margin >= 0))
        return Fail(Failure::Kind::BadInput, "The shell has no thickness.");
    const upright frame(direction, vec3d(crown->GetPointsCenter()));
    const sheet whole(crown);
    sheet filled = OutsideOf(whole, bottoms);
    // As many triangles as before mean that none of the insides was found in this crown.
    if (bottoms.empty() || filled.triangles.size() == whole.triangles.size())
        return Fail(Failure::Kind::BadInput, "The crown has no inside that it could be hollowed out from.");
    frame.In(filled.points);
    // Shrinking lifts the floor by the thickness. With 0.5 it lies 1.5 below the lowest point and
    // 1 afterwards, so the hollow still breaks through downwards.
    const float depth = shape.thickness + 1;
    // A bridge may have several openings. Each round closes the longest one, until no border is
    // left.
    for (loop border = LongestBorder(filled); !border.empty(); border = LongestBorder(filled))
        filled = pillar(filled, border, depth).body;
    const auto hollow = Within(filled, shape.thickness, frame, job);
    if (!hollow) return tl::unexpected(hollow.error());
    std::vector<xPolyDataPtr> hollows;
    xMeshLibrary::ExtractMeshes(hollow->get(), hollows, false);
    // What nothing leads into from below can't be hollow.
    std::erase_if(hollows, [&](const xPolyDataPtr& one) {
        return std::ranges::all_of(bottoms, [&](xPolyData* bottom) {
            return one->polygon_tree()->close_pairs(*bottom->polygon_tree(), 0).empty();
        });
    });
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(crown);
    SolidChain chain(std::move(copy), static_cast<int>(hollows.size() + bottoms.size()) + 1, job);
    for (const xPolyDataPtr& one : hollows) chain.Subtract("Shell", one.get());
    if (shape.margin > 0)
        for (xPolyData* const bottom : bottoms)
            chain.Subtract("Shell Margin", RoomAround(bottom, shape.margin, depth, frame).get());
    return chain.KeepLargest("Shell").Take();
}

}  // namespace crowns
