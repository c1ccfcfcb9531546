#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Cones below a piece of gum, which hold it in its place. Lengths in mm.
struct TGingivaSlotParams {
    bool Primitives = false;
    float Spacing = 5, Height = 2;
    float BottomRadius = 1, TopRadius = 0.5f;  ///< at the piece, and at the cone's end
    bool operator==(const TGingivaSlotParams&) const = default;

    /// The members under the names that files know.
    static void Fields(auto&& field) {
        field("Primitives", &TGingivaSlotParams::Primitives);
        field("Spacing", &TGingivaSlotParams::Spacing);
        field("Height", &TGingivaSlotParams::Height);
        field("BottomRadius", &TGingivaSlotParams::BottomRadius);
        field("TopRadius", &TGingivaSlotParams::TopRadius);
    }
};

/// The space of gum that comes off a printed model: what the closed line on it encloses, down to `depth` below the line
/// and up along `out`, with cones where there is room for them. `offset` makes it smaller all around, below 0 larger.
/// `moved`: how far the bottom is led away from below each point of the line; without it the walls stand upright, and
/// it is flat. Fails when nothing is left.
Result<xPolyDataPtr> MakeGingivaSlot(std::span<const ml::vec3f> line, const ml::vec3d& out, double depth, double offset,
                                     const TGingivaSlotParams& cones = {}, std::span<const ml::vec3f> moved = {},
                                     Job& job = Job::Silent());

/// Moves that were made at some places of a closed line, in their order along it, for all of its points. Empty when
/// there are none.
std::vector<ml::vec3f> SpreadMoves(std::span<const ml::vec3f> line, std::span<const ml::vec3f> places,
                                   std::span<const ml::vec3f> moves);
