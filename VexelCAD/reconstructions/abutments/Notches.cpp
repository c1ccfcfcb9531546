#include "VexelCAD/reconstructions/abutments/Notches.h"

#include <algorithm>

void AbutmentNotches::Add(Design& design, AbutmentPlans& plans, int tooth, const TAbutmentNotchParams& params,
                          const ml::vec3f& side) {
    const auto found = plans.find(tooth);
    if (found == plans.end()) return;
    abutments::Plan& plan = found->second;
    const auto isFree = [&](xPolyData& notch) {
        return std::ranges::none_of(Of(design, plans, tooth), [&](xPolyData* other) {
            return other &&
                   distance(ml::vec3d(other->GetPointsCenter()), ml::vec3d(notch.GetPointsCenter())) < params.Width / 2;
        });
    };
    // Where there is one already it goes to another side.
    const ml::vec3f across = cross(plan.direction, side);
    xPolyDataPtr notch;
    for (const ml::vec3f& way : {side, -side, across, -across})
        if (notch = abutments::MakeNotch(plan, params, way); isFree(*notch)) break;
    design.Set(Notch, AbutmentDesign::NotchKey(tooth, plan.notches.size()), std::move(notch));
    plan.notches.push_back(params);
}

void AbutmentNotches::Change(Design& design, AbutmentPlans& plans, int tooth, std::size_t n,
                             const TAbutmentNotchParams& params) {
    const int key = AbutmentDesign::NotchKey(tooth, n);
    const auto plan = plans.find(tooth);
    xPolyData* const notch = design.Mesh(Notch, key);
    if (!notch || plan == plans.end() || n >= plan->second.notches.size()) return;
    plan->second.notches[n] = params;
    design.Set(Notch, key, abutments::ReshapeNotch(notch, params));
}

void AbutmentNotches::RemoveLast(Design& design, AbutmentPlans& plans, int tooth) {
    const auto plan = plans.find(tooth);
    if (plan == plans.end() || plan->second.notches.empty()) return;
    plan->second.notches.pop_back();
    design.meshes.erase({Notch, AbutmentDesign::NotchKey(tooth, plan->second.notches.size())});
}

void AbutmentNotches::RemoveAll(Design& design, AbutmentPlans& plans, int tooth) {
    while (plans.count(tooth) && !plans.at(tooth).notches.empty()) RemoveLast(design, plans, tooth);
}

abutments::Notches AbutmentNotches::Of(const Design& design, const AbutmentPlans& plans, int tooth) {
    abutments::Notches notches;
    for (std::size_t i = 0; i < plans.at(tooth).notches.size(); ++i)
        notches.push_back(design.Mesh(Notch, AbutmentDesign::NotchKey(tooth, i)));
    return notches;
}
