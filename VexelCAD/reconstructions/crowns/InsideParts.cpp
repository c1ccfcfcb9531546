/*
 * Leads from margin lines to the insides of crowns: Prepared meshes are made, then directions in
 * which the crowns come off, then the insides along them. NeedMargins comes first, because later
 * steps look up margins without a check, and FindBestDirectionBy needs the Prepared meshes. A new
 * direction, or a material that alters the parameters, drops the Bottom meshes that no longer fit,
 * and NeedBottoms makes those that are absent. Teeth that come off together share one direction,
 * for which Joined finds the group.
 */
#include "VexelCAD/reconstructions/crowns/InsideParts.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// Acts run for each jaw; the other one hasn't the tooth.
std::vector<int> Chosen(const CrownDesign& design, std::optional<int> tooth) {
    // Without a tooth, all crowned ones are chosen. A tooth that isn't crowned here gives an empty
    // list, on which SetMargin and SetGap do nothing.
    std::vector<int> teeth = design.Crowned();
    if (tooth) std::erase_if(teeth, [&](int other) { return other != *tooth; });
    return teeth;
}

/// Those whose insides come off together; of all teeth when there are none.
std::vector<int> Joined(const CrownDesign& design, const std::vector<int>& teeth) {
    std::vector<int> joined = design.Crowned();
    // Take a bridge 14, 15, 16 of which none comes off alone: {14} gives all three. If 14 does
    // come off alone, {14} gives only 14, and 15 and 16 are left out. With an empty list the teeth
    // that come off alone drop out, and those of all bridges stay.
    std::erase_if(joined, [&](int one) {
        if (design.ComesOffAlone(one)) return !std::ranges::count(teeth, one);
        const std::vector<int> bridge = design.BridgeOf(one);
        return !teeth.empty() && std::ranges::none_of(teeth, [&](int tooth) {
            return !design.ComesOffAlone(tooth) && std::ranges::count(bridge, tooth);
        });
    });
    return joined;
}

}  // namespace

std::vector<int> CrownWorkflow::Without(const CrownDesign& design, std::vector<int> teeth, const Role& role) {
    std::erase_if(teeth, [&](int tooth) { return design.Mesh(role, tooth); });
    return teeth;
}

Status CrownWorkflow::NeedMargins(CrownDesign& design, Job&) {
    const xPolyData* const scan = design.Mesh(Model);
    if (!scan) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    // All missing lines are gathered before failing, so that the user gets them in one message.
    QStringList missing;
    for (const int tooth : design.Crowned())
        if (const auto line = design.margins.find(tooth); line == design.margins.end() || !line->second.IsDefined())
            missing << ToothText(tooth);
    if (missing.isEmpty()) return {};
    return Fail(
        Failure::Kind::BadInput,
        QObject::tr("Margin lines have to be defined first. Missing: %1").arg(missing.join(", ")).toStdString());
}

Status CrownWorkflow::CutPreparedTeeth(CrownDesign& design, Job& job) {
    return MakeForEach(design.Crowned(), design, Prepared, [&](int tooth) { return design.Prepare(tooth, job); });
}

Status CrownWorkflow::NeedOwnMargins(CrownDesign& design, Job&) {
    std::vector<teeth::ToothPlace> places;
    ml::vec3d up;
    for (const int tooth : design.Crowned()) {
        const xMarginLine& line = design.margins.at(tooth);
        places.push_back({tooth, ml::crest::middle_of(line.points)});
        // The sum of the single directions gives one common way up for the whole jaw, against
        // which the order of the margin centres is judged.
        up += ml::vec3d(FindInsertDirection(line, design.Mesh(Prepared, tooth)));
    }
    QStringList exchanged;
    for (const int tooth : FindExchangedTeeth(design.Mesh(Model), places, up)) exchanged << ToothText(tooth);
    if (exchanged.isEmpty()) return {};
    return design.Confirm(
        QObject::tr("The margin lines don't lie in the order of their teeth: %1. Trace each on its own tooth.\n\n"
                    "Have these teeth changed places in the patient, and is each line on its own tooth?")
            .arg(exchanged.join(", "))
            .toStdString());
}

Act<CrownDesign> CrownWorkflow::FindDirectionsBy(const DirectionSearch& search) {
    return [=](CrownDesign& design, Job& job) -> Status {
        for (const int tooth : design.Crowned()) {
            const ml::vec3f& own = design.margins.at(tooth).direction;
            const auto isSame = [&](int other) { return design.margins.at(other).direction == own; };
            // A direction of length 0 counts as not set. The search sets one direction for the
            // whole group, so the other teeth of a bridge pass this test afterwards and the search
            // runs once for them. If a bridge gets a tooth without a direction, the whole bridge
            // is searched again.
            if (ml::length(own) > 0 && std::ranges::all_of(Joined(design, {tooth}), isSame)) continue;
            if (Status found = FindBestDirectionBy(search, {tooth})(design, job); !found) return found;
        }
        return {};
    };
}

Status CrownWorkflow::FindDirections(CrownDesign& design, Job& job) {
    return FindDirectionsBy(crowns::FindInsertionDirection)(design, job);
}

Status CrownWorkflow::NeedBottoms(CrownDesign& design, Job& job) {
    // The list is complete before the loop starts, so the meshes made on the way don't disturb it.
    // Teeth that have an inside keep it.
    for (const int tooth : Without(design, design.Crowned(), Bottom))
        if (Status made = MakeBottoms(design.BottomOf(tooth), tooth)(design, job); !made) return made;
    return {};
}

Status CrownWorkflow::ShowMinimalThickness(CrownDesign& design, Job& job) {
    const std::vector<int> teeth = design.Crowned();
    std::vector<xPolyDataPtr> shells(teeth.size());
    ml::alg::parallel_for(
        static_cast<long>(teeth.size()),
        [&](long i) {
            auto made = crowns::MakeMinimalThickness(
                design.Mesh(Bottom, teeth[i]), design.margins.at(teeth[i]).direction,
                design.BottomOf(teeth[i]).MinimalThickness, job, design.SeatKindOf(teeth[i]));
            // A failure is dropped here on purpose of the loop below: the slot stays null, and the
            // tooth goes without a shell.
            if (made) shells[i] = std::move(*made);
        },
        1);
    // The shells are still outside the design here, so a cancel leaves the old ones in place.
    if (job.IsCancelled()) return Cancelled();
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        design.meshes.erase({MinimalThickness, teeth[i]});  // it showed the inside before this one
        if (shells[i]) design.Set(MinimalThickness, teeth[i], std::move(shells[i]));
    }
    return {};
}

Status CrownWorkflow::ShapeCopings(CrownDesign& design) {
    for (const auto& [tooth, on] : design.copings) {
        // The shell has to come from the present inside, so ShowMinimalThickness runs first. The
        // crown gets a copy, which leaves the shown shell a mesh of its own.
        xPolyData* const shell = design.Mesh(MinimalThickness, tooth);
        if (!shell) return OfTooth(tooth, {Failure::Kind::NoResult, QT_TR_NOOP("The offset coping can't be made.")});
        xPolyDataPtr shape = MakePolyData();
        xMeshLibrary::CopyMesh(shell, shape.get(), false, false);
        design.Set(Crown, tooth, std::move(shape));
    }
    return {};
}

Act<CrownDesign> CrownWorkflow::SetMargin(const xMarginLine& line) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (Chosen(design, line.tooth).empty()) return {};
        design.margins[line.tooth] = line;
        design.gaps.erase(line.tooth);  // they were drawn within the old one
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::SetGap(const GapDrawing& drawn, int tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (!Chosen(design, tooth).empty()) design.gaps[tooth] = drawn;
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::SetDirection(const ml::vec3f& direction, const std::vector<int>& teeth) {
    return [=](CrownDesign& design, Job&) -> Status {
        // The insides were made along the old direction. Without their Bottom mesh, NeedBottoms
        // makes them again, and the parameters stored for these teeth go with them.
        for (const int one : Joined(design, teeth)) {
            design.margins[one].direction = direction;
            design.meshes.erase({Bottom, one});
            design.bottoms.erase(one);
        }
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::FindBestDirection(const std::vector<int>& chosen) {
    return FindBestDirectionBy(crowns::FindInsertionDirection, chosen);
}

Act<CrownDesign> CrownWorkflow::FindBestDirectionBy(const DirectionSearch& search, const std::vector<int>& chosen) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const std::vector<int> teeth = Joined(design, chosen);
        if (teeth.empty()) return {};
        std::vector<xPolyData*> stumps;
        ml::vec3f start;
        for (const int one : teeth) {
            // A missing stump has to be caught here, before the list goes to MergePolys. The
            // directions of the single stumps add up to the start of the search, which is
            // normalized because its length grows with their number.
            xPolyData* const prepared = stumps.emplace_back(design.Mesh(Prepared, one));
            if (!prepared) return OfTooth(one, {Failure::Kind::NotFound, QT_TR_NOOP("The prepared tooth is missing.")});
            start += FindInsertDirection(design.margins.at(one), prepared);
        }
        const xPolyDataPtr all = MakePolyData();
        xMeshLibrary::MergePolys(stumps, all.get(), true, false);
        const auto found = search(all.get(), ml::normalized(start), job);
        if (!found) return Fail(found.error().kind, TeethName(teeth).toStdString() + ": " + found.error().text);
        // SetDirection widens `chosen` through Joined itself, so it writes to the same teeth whose
        // stumps were searched.
        return SetDirection(*found, chosen)(design, job);
    };
}

Act<CrownDesign> CrownWorkflow::SetMaterial(const TProductionCenterMaterial& material) {
    return [=](CrownDesign& design, Job&) -> Status {
        design.material = material;
        for (auto& [tooth, params] : design.bottoms) {
            // Hold changes the parameters in place, so only a copy from before can tell whether
            // the material altered them. Teeth whose values it leaves alone keep their insides.
            const TMilledBottomParams before = params;
            material.Hold(params);
            if (!(params == before)) design.meshes.erase({Bottom, tooth});
        }
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::MakeBottoms(const TMilledBottomParams& wanted, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        // What the act has captured is const, and it may run more than once, so Hold works on a
        // copy.
        TMilledBottomParams params = wanted;
        design.material.Hold(params);
        const std::vector<int> teeth = Chosen(design, tooth);
        Status made = MakeForEach(teeth, design, Bottom, [&](int one) {
            return crowns::MakeCrownBottom(design.StumpOf(one).get(), design.margins.at(one).direction, params, job,
                                           design.GapOf(one), design.SeatKindOf(one))
                .and_then([&](xPolyDataPtr&& inside) { return design.LeadOn(one, std::move(inside), job); });
        });
        // The parameters are stored only after all insides were made, so a failure can't leave
        // values behind that don't belong to the meshes.
        if (!made) return made;
        design.bottoms[0] = params;
        for (const int one : teeth) design.bottoms[one] = params;
        // Crowns that were merged before still have the old inside and need to follow the new one.
        // When there are none yet, the work ends here.
        std::vector<int> standing = teeth;
        std::erase_if(standing, [&](int one) { return !design.Mesh(Merged, one); });
        if (standing.empty()) return {};
        // The order matters: shells are made from the new insides, copings are copied from the
        // shells, and the merge below reads those copings as Crown. In another order a coping
        // would keep the thickness over its old inside.
        made = ShowMinimalThickness(design, job);
        if (made) made = ShapeCopings(design);
        if (!made) return made;
        // Other crowns start from their present Merged mesh, so that earlier cuts and sculpting
        // aren't lost, and use 1 in place of the design's preservation. MakeForEach stores the
        // results after the last one is made, so reading and writing the same role doesn't
        // collide.
        made = MakeForEach(standing, design, Merged, [&](int one) {
            const bool coping = design.copings.count(one);
            return crowns::MergeCrown(design.Mesh(coping ? Crown : Merged, one), design.Mesh(Bottom, one),
                                      design.margins.at(one).direction, coping ? design.preservation : 1, job,
                                      design.OutsideSeatOf(one));
        });
        return made ? FollowBottoms(design, standing, job) : made;
    };
}

Act<CrownDesign> CrownWorkflow::SetPostCore(bool on, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (const int one : Chosen(design, tooth)) {
            // Erasing first serves both ways: off removes the post, and on leaves none at a tooth
            // whose seat isn't a cavity.
            design.posts.erase(one);
            if (on && design.SeatKindOf(one) == crowns::Seat::Cavity) design.posts[one] = 1;
        }
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::SetOffsetCopings(bool on) {
    return [=](CrownDesign& design, Job&) -> Status {
        // Clearing also removes teeth that are no longer crowned, for which ShapeCopings would
        // find no shell and fail. Being listed is what counts there and in MakeBottoms, not the
        // value 1.
        design.copings.clear();
        if (on)
            for (const int tooth : design.Crowned()) design.copings[tooth] = 1;
        return {};
    };
}
