/*
 * Makes an act that cuts a jaw's waxup against one scan and puts the result in its place. A design
 * that lacks either mesh passes unchanged and without an error.
 */
#include "VexelCAD/reconstructions/waxups/CutWaxup.h"

#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

Act<Design> WaxupWorkflow::CutWaxup(const Role& scan, float offset, float roundness, std::shared_ptr<int> cut) {
    // The act runs later, so it holds its own copy of the role; the counter stays shared with the
    // caller.
    return [=](Design& design, Job& job) -> Status {
        xPolyData *const waxup = design.Mesh(Waxup), *const other = design.Mesh(scan);
        if (!waxup || !other) return {};
        auto made = bridges::CutPieces(waxup, other, scan == CrownWorkflow::Antagonist,
                                       ml::vec3f(SetupWorkflow::FindUp(design)), offset, roundness, job);
        if (!made) return tl::unexpected(made.error());
        // Null without an error means that nothing had to be cut, so the design isn't counted.
        if (!*made) return {};
        ++*cut;
        design.Set(Waxup, 0, std::move(**made));
        return {};
    };
}
