/*
 * Keeps an abutment's notches in two places that have to agree: their sizes in the plan's list,
 * and their meshes in the design under a key made from tooth and index. Adding tries up to four
 * sides and ends in Put; the removers end in Remove, which closes the gap in the keys. Of joins
 * both again, in the order of the list. A tooth without a plan is passed over by all but Of, which
 * throws.
 */
#include "VexelCAD/reconstructions/abutments/Notches.h"

#include <algorithm>

void AbutmentNotches::Add(Design& design, AbutmentPlans& plans, int tooth, const TAbutmentNotchParams& params,
                          const ml::vec3f& side) {
    const auto found = plans.find(tooth);
    if (found == plans.end()) return;
    abutments::Plan& plan = found->second;
    // Free means that no other notch has its centre within half a width: at a width of 2, less
    // than 1 away. Deleted or thin ones are null and block nothing.
    const auto isFree = [&](xPolyData& notch) {
        return std::ranges::none_of(Of(design, plans, tooth), [&](xPolyData* other) {
            return other &&
                   distance(ml::vec3d(other->GetPointsCenter()), ml::vec3d(notch.GetPointsCenter())) < params.Width / 2;
        });
    };
    // Where there is one already it goes to another side.
    const ml::vec3f across = cross(plan.direction, side);
    xPolyDataPtr notch;
    // If all four sides are taken, the last one tried is used all the same.
    for (const ml::vec3f& way : {side, -side, across, -across})
        if (notch = abutments::MakeNotch(plan, params, way); isFree(*notch)) break;
    Put(design, plans, tooth, params, MeshPtr(std::move(notch)));
}

void AbutmentNotches::Put(Design& design, AbutmentPlans& plans, int tooth, const TAbutmentNotchParams& params,
                          const MeshPtr& notch) {
    const auto plan = plans.find(tooth);
    if (plan == plans.end()) return;
    // The mesh comes first: before push_back, the size of the list is the new notch's index.
    design.meshes[{Notch, AbutmentDesign::NotchKey(tooth, plan->second.notches.size())}] = notch;
    plan->second.notches.push_back(params);
}

void AbutmentNotches::Change(Design& design, AbutmentPlans& plans, int tooth, std::size_t n,
                             const TAbutmentNotchParams& params) {
    const int key = AbutmentDesign::NotchKey(tooth, n);
    const auto plan = plans.find(tooth);
    xPolyData* const notch = design.Mesh(Notch, key);
    if (!notch || plan == plans.end() || n >= plan->second.notches.size()) return;
    plan->second.notches[n] = params;
    // Works on the mesh in the design, as the sizes alone don't tell where the user has moved it.
    design.Set(Notch, key, abutments::ReshapeNotch(notch, params));
}

void AbutmentNotches::ChangeAll(Design& design, AbutmentPlans& plans, const TAbutmentNotchParams& params) {
    for (const auto& [tooth, plan] : plans)
        for (std::size_t i = 0; i < plan.notches.size(); ++i) Change(design, plans, tooth, i, params);
}

void AbutmentNotches::Remove(Design& design, AbutmentPlans& plans, int tooth, std::size_t n) {
    const auto plan = plans.find(tooth);
    if (plan == plans.end() || n >= plan->second.notches.size()) return;
    std::vector<TAbutmentNotchParams>& notches = plan->second.notches;
    notches.erase(notches.begin() + static_cast<std::ptrdiff_t>(n));
    // Those behind it move up.
    const auto key = [tooth](std::size_t i) { return AbutmentDesign::NotchKey(tooth, i); };
    // Of three with n = 1, two are left: key 1 gets the mesh of key 2, and key 2 finds none at 3
    // and is erased. A notch whose mesh is missing moves up as a gap, so that the keys still match
    // the plan.
    for (std::size_t i = n; i <= notches.size(); ++i) {
        if (const MeshPtr mesh = design.Shared(Notch, key(i + 1)))
            design.meshes[{Notch, key(i)}] = mesh;
        else
            design.meshes.erase({Notch, key(i)});
    }
}

void AbutmentNotches::RemoveLast(Design& design, AbutmentPlans& plans, int tooth) {
    if (const auto plan = plans.find(tooth); plan != plans.end() && !plan->second.notches.empty())
        Remove(design, plans, tooth, plan->second.notches.size() - 1);
}

void AbutmentNotches::RemoveAll(Design& design, AbutmentPlans& plans, int tooth) {
    while (plans.count(tooth) && !plans.at(tooth).notches.empty()) RemoveLast(design, plans, tooth);
}

abutments::Notches AbutmentNotches::Of(const Design& design, const AbutmentPlans& plans, int tooth) {
    abutments::Notches notches;
    const std::vector<TAbutmentNotchParams>& known = plans.at(tooth).notches;
    for (std::size_t i = 0; i < known.size(); ++i)
        notches.push_back(known[i].Thickness > 0 ? design.Mesh(Notch, AbutmentDesign::NotchKey(tooth, i)) : nullptr);
    return notches;
}
