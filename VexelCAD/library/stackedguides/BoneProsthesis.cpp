/*
 * Cuts the prosthesis at the reduction level and joins to it, for the holes it stands over, pegs
 * made from the upper ends of those holes.
 */
#include "VexelCAD/library/stackedguides/BoneProsthesis.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/stackedguides/GuideSupports.h"

namespace stacked {

Result<xPolyDataPtr> PlugIntoBone(xPolyData* prosthesis, const std::vector<xPolyData*>& holes,
                                  const GuideLevels& levels, Job& job) {
    // A peg is taken from 3 below the level to 0.5 above it. The part above overlaps the
    // prosthesis, so that solids are joined and not faces that merely touch.
    constexpr double High = 1000, Long = 3, Held = 0.5;
    constexpr float Loose = -0.05f;  // a printed peg would jam otherwise
    constexpr double Fine = 0.1;
    const std::string step = "Bone Prosthesis";
    const auto above = KeepBetween(prosthesis, levels.Reduction, 0, High, step, job);
    if (!above) return tl::unexpected(above.error());
    SolidChain chain(above->get(), static_cast<int>(holes.size()), job);
    for (xPolyData* const hole : holes) {
        auto peg = KeepBetween(hole, levels.Reduction, -Long, Held, step, job);
        if (peg) peg = Grow(peg->get(), Loose, job, Fine);
        if (!peg) return peg;
        // Without this test a peg beside the prosthesis would be a loose piece in the result.
        if (Meet(above->get(), peg->get())) chain.Unite(step, peg->get());
    }
    return chain.Take();
}

}  // namespace stacked
