/*
 * Intersects the body with a room that MakeGround shapes from it and the wax, then drops small
 * pieces.
 */
#include "VexelCAD/library/waxups/KeepUnder.h"

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bridges/relief.h"

Result<xPolyDataPtr> waxups::KeepUnder(xPolyData* body, xPolyData* wax, const ml::vec3f& up, float distance, Job& job) {
    constexpr double Crumb = 0.05;
    const xPolyDataPtr room = bridges::MakeGround(body, wax, {.up = up, .distance = -distance});
    // Combine leaves its result in its first mesh, so it gets a copy and the caller's body stays
    // in use as it was.
    xPolyDataPtr kept = MakePolyData();
    kept->ShallowCopy(body);
    if (Status cut = xMeshLibrary::Combine(kept.get(), room.get(), BooleanIntersection, job); !cut)
        return tl::unexpected(cut.error());
    if (!kept->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The wax has no room for it.");
    return SolidChain(std::move(kept), 1, job).DropSmall("Keeping what lies under the wax", Crumb).Take();
}
