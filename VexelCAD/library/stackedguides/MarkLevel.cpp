/*
 * Cuts a groove 1.25 mm high around a bone by shrinking a slice of it to a core and taking away
 * what surrounds that core at the level.
 */
#include "VexelCAD/library/stackedguides/MarkLevel.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/stackedguides/GuideSupports.h"

namespace stacked {

Result<xPolyDataPtr> MarkLevel(xPolyData* bone, const ml::frame& level, Job& job) {
    constexpr double Half = 0.625;
    const std::string step = "Bone Reduction Line";
    const int pieces = bone->GetNumberOfRegions();
    constexpr double Near = 2.5;  // what lies further away doesn't count for the depth there
    const auto slice = KeepBetween(bone, level, -Near, Near, step, job);
    if (!slice) return SolidChain(bone, 1, job).Take();  // it ends before
    // Shrinking also draws in the slice's cut faces, at 1 mm from 2.5 to 1.5, which is still
    // beyond the groove's 0.625. `Near` has to exceed `Half` plus the depth.
    for (const float deep : {1.f, 0.5f}) {
        auto core = Grow(slice->get(), -deep, job);
        if (!core && core.error().kind == Failure::Kind::Cancelled) return core;
        if (!core) continue;  // the bone is thinner than that
        auto around = SolidChain(MakeLayer(bone, level, -Half, Half), 1, job).Subtract(step, core->get()).Take();
        if (!around) return around;
        auto marked = SolidChain(bone, 1, job).Subtract(step, around->get()).Take();
        // More regions than before mean that the groove parted the bone, so the shallower one is
        // tried next.
        if (!marked || (*marked)->GetNumberOfRegions() <= pieces) return marked;
    }
    return SolidChain(bone, 1, job).Take();
}

}  // namespace stacked
