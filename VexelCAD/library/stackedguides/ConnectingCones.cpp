/*
 * Fixes a prosthesis to the carrier guide by cones: they are united with the guide, and the same
 * cones, made wider by the tolerance, are cut out of the prosthesis. Two chains collect these
 * steps side by side, and their results replace the caller's meshes once both have succeeded.
 */
#include "VexelCAD/library/stackedguides/ConnectingCones.h"

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/guides/KeepOff.h"

namespace stacked {

xPolyDataPtr MakeCone(const ConnectingCone& cone, const GuideLevels& levels, double deeper, double wider) {
    // The names are bound by position, so the order of the members in the struct matters. The
    // outline is of radius and height: with the default sizes, 0.5 deeper and 0.1 wider, it goes
    // through (2.1, -0.5) and (1.6, 6.1).
    const auto& [height, bottom, top] = cone.Sizes;
    return bars::Revolve({{0, -deeper}, {bottom + wider, -deeper}, {top + wider, height + wider}, {0, height + wider}},
                         ml::frame::upright(cone.Place, levels.Reduction.z));
}

Status AttachCones(xPolyDataPtr& carrier, xPolyDataPtr& prosthesis, const std::vector<ConnectingCone>& cones,
                   double tolerance, const GuideLevels& levels, Job& job) {
    constexpr double Deep = 0.5, High = 1000;
    const std::string step = "Prosthesis";
    // Cut even if there are no cones, so that the prosthesis ends at the guide in any case.
    auto above = KeepBetween(prosthesis.get(), levels.Reduction, levels.Carrier, High, step, job);
    if (!above) return tl::unexpected(above.error());
    const int steps = static_cast<int>(cones.size());
    SolidChain guide(carrier.get(), steps, job), held(above->get(), steps, job);
    for (const ConnectingCone& cone : cones) {
        if (cone.Sizes.TopRadius > cone.Sizes.BottomRadius)
            return Fail(Failure::Kind::BadInput,
                        cone.Name + " is wider at its top, so that the prosthesis wouldn't come off.");
        // Reaching 0.5 below the plane, the cone overlaps the guide instead of touching its face,
        // and the seat made below is open at the prosthesis's lower end.
        const xPolyDataPtr body = MakeCone(cone, levels, Deep);
        for (const auto& [name, other] :
             {std::pair("the prosthesis. Make it higher, or place it elsewhere.", above->get()),
              {"the carrier guide. Place it elsewhere.", carrier.get()}})
            if (!Meet(body.get(), other)) return Fail(Failure::Kind::BadInput, cone.Name + " doesn't reach " + name);
        guide.Unite(cone.Name, body.get());
        held.Subtract(cone.Name, MakeCone(cone, levels, Deep, tolerance).get());
    }
    auto whole = guide.Take();
    if (!whole) return tl::unexpected(whole.error());
    auto seated = held.Take();
    if (!seated) return tl::unexpected(seated.error());
    carrier = std::move(*whole);
    prosthesis = std::move(*seated);
    return {};
}

}  // namespace stacked
