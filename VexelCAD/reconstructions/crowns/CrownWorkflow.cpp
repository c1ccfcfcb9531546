/*
 * Leads crowns from their placed shapes to closed bodies. Most functions return an act that keeps
 * its arguments by value and works on the design it is later given. Whatever changes an outside
 * goes through MergeTeeth, which reads the Crown and Bottom meshes with the margins, and writes
 * Merged. FinishCrowns first merges what is still missing, then closes each outside with its
 * inside. Replacing a crown merges it again only where a merged one existed, so that earlier steps
 * don't run ahead of the user.
 */
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

#include <array>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/teeth/AdaptToBite.h"
#include "VexelCAD/library/teeth/ClearNeighbours.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"
#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// Whether the crown lies where the pontic stands.
bool Replaces(xPolyData& crown, xPolyData* pontic) {
    // Compares centres only, so size and rotation don't count. Without a standing pontic the
    // answer is no.
    constexpr double Near = 6;
    return pontic && ml::distance(ml::vec3d(crown.GetPointsCenter()), ml::vec3d(pontic->GetPointsCenter())) < Near;
}

/// A tooth that still stands there takes nearly all of a pontic.
Status NeedRoomForPontics(const std::vector<int>& teeth, CrownDesign& design) {
    // Compares volumes before and after merging, so it can only run once Merged exists: of a
    // pontic of 100, a rest of 25 is reported and one of 35 is not. Only the amount counts,
    // whatever sign the volume has.
    constexpr double Least = 0.3;
    QStringList crumbs;
    for (const int tooth : teeth)
        if (IsPontic(design, tooth) && std::abs(design.Mesh(Merged, tooth)->ComputeVolume()) <
                                           Least * std::abs(design.Mesh(Crown, tooth)->ComputeVolume()))
            crumbs << ToothText(tooth);
    if (crumbs.isEmpty()) return {};
    return design.Confirm(QObject::tr("Hardly anything is left of these pontics above the scan: %1. Probably a tooth "
                                      "still stands there. Cut it off the scan first.\n\nGo on all the same?")
                              .arg(crumbs.join(", "))
                              .toStdString());
}

/// The new crowns beside it, either those that a bridge joins with it, or the others.
std::vector<xPolyData*> FindBeside(const CrownDesign& design, int tooth, bool joined = false) {
    // Neighbours differ by one in their order along the arch, which is compared instead of the
    // tooth numbers. Those without a merged mesh yet are left out, so the result depends on what
    // was merged before. The design keeps owning the meshes.
    std::vector<xPolyData*> beside;
    const std::vector<int> bridge = design.BridgeOf(tooth);
    for (const int other : design.Restored())
        if (std::abs(teeth::OrderOf(other) - teeth::OrderOf(tooth)) == 1 &&
            joined == (std::ranges::count(bridge, other) > 0))
            if (xPolyData* const crown = design.Mesh(Merged, other)) beside.push_back(crown);
    return beside;
}

/// Its rim is far from the margin at times, and draws the whole crown along. It doesn't get into the other jaw by that.
xPolyDataPtr KeepClear(xPolyDataPtr merged, const CrownDesign& design, int tooth, xPolyData* bite) {
    constexpr float Touch = -0.05f;
    xPolyData& before = *design.Mesh(Crown, tooth);
    const ml::vec3d up(ml::normalized(design.DirectionOf(tooth)));
    // Looks at the crown as it was before merging. One that reached deeper than 0.05 into the bite
    // already was placed like that and is left alone; only contact that merging brought about is
    // removed. Without a bite nothing is measured.
    const bool wasClear = bite && bite->HasPointsPolys() &&
                          std::ranges::min(teeth::WaysToBite(before.Points(), up, std::array{bite})) > Touch;
    if (wasClear)
        teeth::ClearBite(*merged, tooth, up,
                         ml::vec3d(design.Mesh(Model)->GetPointsCenter()) - ml::vec3d(before.GetPointsCenter()), bite);
    return merged;
}

/// As the hand had left them on other insides, which they are led to. Those that stand elsewhere now begin anew.
std::map<int, MeshPtr> TakeSculpted(const std::vector<int>& teeth, const CrownDesign& design) {
    // A hand-made shape is only taken up when the crown beneath it is the same as then and the
    // tooth isn't a coping, because otherwise it would bring back a shape that was replaced.
    std::map<int, MeshPtr> sculpted;
    for (const int tooth : teeth)
        if (const auto own = design.past.shaped.find({Merged, tooth}); own != design.past.shaped.end() &&
                                                                       !design.past.changed.count({Crown, tooth}) &&
                                                                       !design.copings.count(tooth))
            sculpted[tooth] = own->second;
    return sculpted;
}

/// A merged crown stays out of the teeth beside it. Around implants there is gum above its edge.
void KeepApart(CrownDesign& design, int tooth) {
    xPolyData *const model = design.Mesh(Model), *const inside = design.Mesh(Bottom, tooth);
    if (IsPontic(design, tooth) || design.implants.count(tooth) || !model || !inside) return;
    // Works on a copy and puts it back at the end, because the mesh in the design may be shared.
    // Folds are smoothed last, since pushing the surface away from the neighbours can cause them.
    xPolyDataPtr merged = MakePolyData();
    merged->DeepCopy(design.Mesh(Merged, tooth));
    teeth::ClearNeighbours(*merged, *inside, ml::vec3d(design.DirectionOf(tooth)), *model, FindBeside(design, tooth),
                           *design.Mesh(Crown, tooth));
    xMeshLibrary::SmoothFolds(merged.get());
    design.Set(Merged, tooth, std::move(merged));
}

/// Crowns get narrower when they are drawn to their margins, and leave their pontics alone.
void CloseGaps(CrownDesign& design, int pontic, xPolyData* bite) {
    xPolyDataPtr body = MakePolyData();
    body->DeepCopy(design.Mesh(Merged, pontic));
    const ml::vec3d up(ml::normalized(design.DirectionOf(pontic)));
    // Stretching comes before the bite is cleared, so that what it adds is kept out of the other
    // jaw as well.
    teeth::StretchToNeighbours(*body, up, FindBeside(design, pontic, true));
    teeth::ClearBite(*body, pontic, up,
                     ml::vec3d(design.Mesh(Model)->GetPointsCenter()) - ml::vec3d(body->GetPointsCenter()), bite);
    xMeshLibrary::SmoothFolds(body.get());
    design.Set(Merged, pontic, std::move(body));
}

// Merges these teeth whether or not they were merged before. All outsides are made first, because
// the later steps look at neighbours. Then crowns are kept out of the teeth beside them, pontics
// are stretched to their crowns, and gum is kept. The question about room for pontics comes last,
// when their final volumes are known.
Status MergeTeeth(const std::vector<int>& teeth, CrownDesign& design, Job& job) {
    const auto areas = design.cutAreas.find(0);
    const MeshPtr gum =
        PaintedPart(design.Shared(Model), areas == design.cutAreas.end() ? std::vector<float>() : areas->second.pontic);
    const MeshPtr bite = teeth.empty() ? nullptr : BiteOf(design);
    std::map<int, MeshPtr> sculpted = TakeSculpted(teeth, design);
    // Pontics need neither inside nor margin, as they are cut at the gum. Any other tooth must
    // have an entry in the margins, or `at` throws.
    const auto merge = [&](int tooth, xPolyData* shape, float preservation) {
        if (IsPontic(design, tooth))
            return bridges::RestOnGum(shape, gum.get(), design.DirectionOf(tooth), design.gum, job);
        return crowns::MergeCrown(shape, design.Mesh(Bottom, tooth), design.margins.at(tooth).direction, preservation,
                                  job, design.OutsideSeatOf(tooth));
    };
    const Status made = MakeForEach(teeth, design, Merged, [&](int tooth) -> Result<xPolyDataPtr> {
        // A sculpted shape is led to the new inside with a preservation of 1 instead of the
        // design's. If that fails, its entry is emptied and the placed crown is merged in its
        // stead, so that the loop below can tell which shapes of the hand were really used.
        if (const auto own = sculpted.find(tooth); own != sculpted.end()) {
            if (auto led = merge(tooth, own->second.get(), 1)) return led;
            own->second = nullptr;
        }
        auto merged = merge(tooth, design.Mesh(Crown, tooth), design.preservation);
        if (!merged || IsPontic(design, tooth)) return merged;
        return KeepClear(std::move(*merged), design, tooth, bite.get());
    });
    if (!made) return made;
    std::vector<int> others = teeth;
    // Teeth that got their sculpted shape back leave the list, so that none of the following
    // corrections changes what the hand made.
    for (const auto& [tooth, shape] : sculpted)
        if (shape && design.past.Take(Merged, tooth)) std::erase(others, tooth);
    // Two loops, because pontics reach for the sides of their crowns: these must have been moved
    // away from other teeth before the first pontic is stretched.
    for (const int tooth : others) KeepApart(design, tooth);
    for (const int tooth : others)
        if (IsPontic(design, tooth)) CloseGaps(design, tooth, bite.get());
    const Status kept = design.KeepGum(others, job);
    return kept ? NeedRoomForPontics(teeth, design) : kept;
}

/// Brushes may have pulled it through itself.
Result<xPolyDataPtr> FinishPontic(xPolyData* shape, Job& job) {
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(shape);
    if (Status united = UniteOverlaps(body.get(), job); !united) return tl::unexpected(united.error());
    return body;
}

}  // namespace

Result<std::vector<CrownDesign>> CrownWorkflow::Begin(const WorkflowCase& material) {
    if (material.teeth.empty()) return Fail(Failure::Kind::BadInput, Tr("Choose the teeth that get a crown."));
    auto start = TakeToothScans<CrownDesign>(material, Antagonist);
    if (start)
        for (const CrownDesign& design : *start)
            if (const Status fits = CheckTeeth(design); !fits) return tl::unexpected(fits.error());
    return start;
}

Act<CrownDesign> CrownWorkflow::Merge(float preservation, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        design.preservation = preservation;
        // A given tooth is merged anew, and one that the design doesn't have is passed over.
        // Without a tooth, crowns that are merged already keep their shape even if `preservation`
        // differs now; ResetMerge has to come first to change them.
        if (tooth) return design.teeth.count(*tooth) ? MergeTeeth({*tooth}, design, job) : Status();
        return MergeTeeth(Without(design, design.Restored(), Merged), design, job);
    };
}

Status CrownWorkflow::NeedMerged(CrownDesign& design, Job& job) {
    return Merge(design.preservation)(design, job);
}

Act<CrownDesign> CrownWorkflow::FinishCrowns(const Role& body) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (Status merged = NeedMerged(design, job); !merged) return merged;
        design.thinnest.clear();
        design.bodies.clear();
        design.remarks.clear();
        // Makes an entry for each crown beforehand, so that the function below only assigns to it
        // and `at` finds it. Pontics get none.
        for (const int tooth : design.Crowned()) design.thinnest[tooth];
        return MakeForEach(design.Restored(), design, body, [&](int tooth) -> Result<xPolyDataPtr> {
            if (IsPontic(design, tooth)) return FinishPontic(design.Mesh(Merged, tooth), job);
            // With a thickness of 0 no walls are thickened. The parameters of the inside are only
            // looked up when they are needed, so an entry for the tooth is required just then.
            return crowns::FinishCrown(design.Mesh(Merged, tooth), design.Mesh(Bottom, tooth),
                                       design.margins.at(tooth).direction,
                                       design.anticipatesThickness ? design.bottoms.at(tooth).MinimalThickness : 0, job,
                                       design.OutsideSeatOf(tooth))
                .map([&](crowns::FinishedCrown&& made) {
                    design.thinnest.at(tooth) = made.thinnest;
                    return std::move(made.body);
                });
        });
    };
}

Act<CrownDesign> CrownWorkflow::ReplaceCrown(int tooth, MeshPtr crown) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (!design.teeth.count(tooth)) return {};
        xPolyData* const standing = design.Mesh(Crown, tooth);
        MeshPtr placed = crown;
        const auto neck = IsPontic(design, tooth) ? std::vector<ml::vec3f>() : design.NeckOf(tooth);
        if (!neck) return OfTooth(tooth, neck.error());
        // A pontic has no neck, and is compared with the crown that stands there. A crown in the
        // right place stays exactly where it lies; any other one is moved to the standing one, and
        // fails if there is none to show the place.
        if (neck->empty() ? !Replaces(*crown, standing) : !CoversNeck(*crown, *neck, design.DirectionOf(tooth))) {
            if (!standing)
                return OfTooth(tooth, {Failure::Kind::BadInput, QT_TR_NOOP("The crown doesn't lie over the tooth.")});
            placed = StandIn(*crown, *standing, design.DirectionOf(tooth));
        }
        design.meshes[{Crown, tooth}] = placed;
        design.copings.erase(tooth);
        return design.Mesh(Merged, tooth) ? MergeTeeth({tooth}, design, job) : Status();
    };
}

Act<CrownDesign> CrownWorkflow::TakeFromLibrary(const std::vector<int>& teeth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        std::vector<int> own = teeth, merged;
        std::erase_if(own, [&](int tooth) { return !design.teeth.count(tooth); });
        if (own.empty()) return {};
        for (const int tooth : own) design.copings.erase(tooth);
        // The library places all crowns at once, so it works on a copy of which only the chosen
        // teeth are taken over. The copings are cleared before, so that the copy already knows
        // these teeth get a real shape.
        CrownDesign placed = design;
        if (Status done = PlaceCrowns(placed, job); !done) return done;
        for (const int tooth : own) {
            design.meshes[{Crown, tooth}] = placed.meshes.at({Crown, tooth});
            if (design.Mesh(Merged, tooth)) merged.push_back(tooth);
        }
        return MergeTeeth(merged, design, job);
    };
}

Act<CrownDesign> CrownWorkflow::CutPontics(float distance) {
    return [=](CrownDesign& design, Job& job) -> Status {
        // Set before merging, which reads the distance from the design. All pontics are cut, also
        // those that weren't merged yet.
        design.gum = distance;
        std::vector<int> pontics = design.Restored();
        std::erase_if(pontics, [&](int tooth) { return !IsPontic(design, tooth); });
        return MergeTeeth(pontics, design, job);
    };
}

Act<CrownDesign> CrownWorkflow::ResetMerge(std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        // Only the merged outsides go. The placed crowns stay, and the next Merge without a tooth
        // finds these missing and makes them again.
        for (const int one : design.Restored())
            if (!tooth || one == *tooth) design.meshes.erase({Merged, one});
        return {};
    };
}

void CrownWorkflow::Register() {
    Overpress::Register();
}
