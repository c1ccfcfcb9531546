/*
 * Cuts numbered slot bodies out of bone meshes, then out of a guide body that a nested graft
 * workflow makes on the base bone. Results lie in design.meshes under a role and a number, while
 * boneCuts and guideCuts record which slots have cut. The workflow table ties the actions to the
 * ways between steps: NeedSlots opens the cutting of bones, TakeGuide brings in the guide,
 * ConfirmPlaces compares the slots with the cut bones, and ProtectBone cuts bone and slots out
 * again after modelling. Subtract and RejectAll serve bones and guide alike and choose by
 * design.step, which has to be right before they run.
 */
#include "VexelCAD/reconstructions/slotguides/SlotGuideWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/joints/Joints.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"

using namespace SlotGuideWorkflow;

namespace {

// Entries whose mesh is null count as absent. The numbers keep the order of design.meshes, and Add
// takes the last one as the highest.
std::vector<int> NumbersOf(const SlotGuideDesign& design, const Role& role) {
    std::vector<int> numbers;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == role && mesh) numbers.push_back(part.second);
    return numbers;
}

// BadInput keeps these apart from NotFound, which Subtract takes for a mere miss when it comes
// from CutOut.
tl::unexpected<Failure> Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

/// The slot of what comes out, less the offset.
Result<MeshPtr> Smaller(const MeshPtr& slot, float offset, Job& job) {
    // An offset under 0.009 in either direction hands back the slot itself and saves the distance
    // map.
    constexpr float Least = 0.009f, Voxel = 0.08f;
    if (std::abs(offset) < Least) return slot;
    const double* const b = slot->GetBounds();
    // The resolution of the map follows the longest side, so that large and small slots are
    // sampled about equally finely: a side of 10 gives 10 / 0.08 = 125.
    const double longest = std::max({b[1] - b[0], b[3] - b[2], b[5] - b[4]});
    const MeshPtr smaller = MakePolyData();
    // The sign is turned because a positive design offset means a smaller block. It acts on both
    // sides of a dimension, so 0.3 takes 0.6 off the length.
    return xMeshLibrary::MeshOffsetViaDistanceMap(slot.get(), -offset, smaller.get(), false,
                                                  static_cast<int>(longest / Voxel), job)
        .map([&] { return smaller; });
}

Status NeedSlots(SlotGuideDesign& design, Job&) {
    if (SlotsOf(design).empty()) return Refuse(QObject::tr("At least one slot has to be placed."));
    if (BonesOf(design).empty())
        return Refuse(QObject::tr("No segmented bone objects found. Segment a bone for subtraction."));
    // Subtract appends to this list and ConfirmPlaces walks it, so numbers from an earlier round
    // must not stay. A refusal above leaves the list as it was.
    design.boneCuts.clear();  // the way back has closed them
    return {};
}

/// Slots can be moved for the guide, and with it they would lead the saw astray.
Status ConfirmPlaces(SlotGuideDesign& design, Job&) {
    QStringList moved;
    for (const int slot : design.boneCuts) {
        // This is the slot as it stands now, not the copy under BoneCut. A slot that is gone, or
        // that can't be read as a prism, yields no shape and is passed over.
        const auto shape = design.Mesh(Slot, slot) ? SlotPrism::Of(*design.Mesh(Slot, slot)) : std::nullopt;
        // Only bones from which this slot took a part are compared. Its own hole is empty, so if
        // the slot holds any of the cut bone it no longer stands where it cut: one 4 wide that is
        // shifted sideways by 2 covers 2 of uncut bone.
        for (const int bone : NumbersOf(design, CutBone))
            if (design.Mesh(BonePart, NumberOf(slot, bone)) && shape && shape->Holds(design.Mesh(CutBone, bone)))
                moved << QObject::tr("Slot %1").arg(slot);
    }
    if (moved.isEmpty()) return {};
    return design.Confirm(
        QObject::tr("The guide leads the saw to another place than where the bone is cut: %1 was moved "
                    "or changed since. Do you want to proceed anyway?")
            .arg(moved.join(", "))
            .toStdString());
}

/// A workflow for grafts, on the bone that the guide lies on.
auto OnBase(const Workflow<GraftDesign>& (*table)()) {
    // The function is captured, not its result, so the graft table is fetched when the guest opens
    // and not while the static Table is being initialised.
    return [table](const std::vector<SlotGuideDesign>& hosts) {
        // Begin makes a single design, so the first host is the one that has the bones.
        const SlotGuideDesign& host = hosts.front();
        return GraftWorkflow::OpenOn(table(), host.Shared(Bone, host.base), host.BoneName(host.base), host.jaw);
    };
}

// Needs design.guest to be an open graft workflow, as it is on the way out of the two guest steps;
// the cast to a reference throws for another kind. The result is null as long as nothing was
// generated, which both callers check.
MeshPtr MadeByGuest(const SlotGuideDesign& design) {
    return dynamic_cast<const Reconstruction<GraftDesign>&>(*design.guest).Take().front().Shared(GraftWorkflow::Graft);
}

Status TakeGuide(SlotGuideDesign& design, Job&) {
    const MeshPtr made = MadeByGuest(design);
    if (!made) return Refuse(QObject::tr("The guide has to be generated first."));
    // Both roles start with the same mesh. Later cuts and additions replace only Guide, so
    // WholeGuide stays as it was made and RejectAll can go back to it.
    design.meshes[{WholeGuide, 0}] = design.meshes[{Guide, 0}] = made;
    // A new guide has no slots in it yet, whatever was cut from the one before.
    design.guideCuts.clear();
    return {};
}

/// Bodies that don't touch the guide would be lost beside it.
Status Join(SlotGuideDesign& design, const std::vector<MeshPtr>& bodies, const QString& name, Job& job) {
    xPolyData* const guide = design.Mesh(Guide);
    if (!guide) return Fail(Failure::Kind::NotFound, QObject::tr("The guide was deleted.").toStdString());
    SolidChain chain(guide, static_cast<int>(bodies.size()), job);
    for (const MeshPtr& body : bodies) chain.Unite(name.toStdString(), body.get());
    auto joined = chain.Take();
    if (!joined) return tl::unexpected(joined.error());
    // A body that touches merges into a region that is there already, while a loose one adds its
    // own: 1 region stays 1 with a bar that touches, and becomes 2 with one that floats. The
    // guide's own count is the measure, as it may have several regions itself. The check comes
    // before Set, so a refusal leaves the guide unchanged.
    if ((*joined)->GetNumberOfRegions() > guide->GetNumberOfRegions())
        return Refuse(QObject::tr("%1 doesn't touch the guide.").arg(name));
    design.Set(Guide, 0, std::move(*joined));
    return {};
}

Status JoinVolume(SlotGuideDesign& design, Job& job) {
    const MeshPtr made = MadeByGuest(design);
    if (!made) return Refuse(QObject::tr("Volume has to be generated first."));
    return Join(design, {made}, QObject::tr("Custom Volume"), job);
}

/// Those that the user has laid in the step, which are seen.
Status JoinBars(SlotGuideDesign& design, Job& job) {
    constexpr TCADObjectType BarType{166};
    std::vector<MeshPtr> bars;
    // Bars that are hidden are left out and don't hinder the step.
    for (const auto& object : FreeObjects::Find())
        if (const auto* const bar = dynamic_cast<const xMeshLabel*>(object.get());
            bar && bar->GetType() == BarType && bar->GetVisibility())
            bars.push_back(PatientMesh(*bar));
    // Without a bar there is nothing to join, and the way back to modelling stays open.
    return bars.empty() ? Status() : Join(design, bars, QObject::tr("Bar"), job);
}

/// What was modelled since may reach into the bone or close a slot.
Status ProtectBone(SlotGuideDesign& design, Job& job) {
    constexpr double Splinter = 0.05;
    xPolyData* const guide = design.Mesh(Guide);
    if (!guide) return Fail(Failure::Kind::NotFound, QObject::tr("The guide was deleted.").toStdString());
    // The count covers one subtraction for each slot, one for the bone and the final DropSmall:
    // three slots make 5.
    SolidChain chain(guide, static_cast<int>(design.guideCuts.size()) + 2, job);
    chain.Subtract(design.BoneName(design.base).toStdString(), design.Mesh(Bone, design.base));
    // The slots are taken at full size, without the offset, and where they stand now.
    for (const int slot : design.guideCuts)
        chain.Subtract(QObject::tr("Slot %1").arg(slot).toStdString(), design.Mesh(Slot, slot));
    // Set runs only if the whole chain succeeded, so a failure or a cancelled job leaves the guide
    // as it was.
    return chain.DropSmall(QObject::tr("RidoDid Guide").toStdString(), Splinter).Take().map([&](xPolyDataPtr&& made) {
        design.Set(Guide, 0, std::move(made));
    });
}

/// On the scan that was chosen, or else on all that the project has.
Result<std::vector<SlotGuideDesign>> Begin(const WorkflowCase& material) {
    SlotGuideDesign design;
    // An upper scan decides for the maxilla even if isUpper is not set, and it also goes before a
    // lower scan below.
    design.jaw = material.upperJaw || material.isUpper ? xDocument::Maxilla : xDocument::Mandible;
    const MeshPtr& scan = material.upperJaw ? material.upperJaw : material.lowerJaw;
    // The project is searched only if no scan was chosen. A chosen scan that isn't closed gives an
    // empty list and so a refusal, not a silent change to other bones.
    const Bones bones = !scan                                    ? FindBones()
                        : xMeshLibrary::IsMeshClosed(scan.get()) ? Bones{{QObject::tr(Bone.name), scan}}
                                                                 : Bones();
    if (bones.empty()) return Refuse(QObject::tr("No segmented bone objects found. Segment a bone for subtraction."));
    Job job;
    return AddBones(bones)(design, job).map([&] { return std::vector{design}; });
}

}  // namespace

QString SlotGuideDesign::BoneName(int bone) const {
    // The number of a bone is its line in boneNames, counted from 0. A number beyond the last line
    // gives an empty string.
    return boneNames.split('\n').value(bone);
}

QString SlotGuideDesign::NameOf(const Part& part) const {
    const auto& [role, number] = part;
    if (role == Bone) return BoneName(number);
    if (role == CutBone) return BoneName(number) + " - " + QObject::tr("Cut");
    // Takes NumberOf apart again: 2003 is slot 3 in bone 2. This holds as long as slot numbers
    // stay below 1000.
    if (role == BonePart)
        return BoneName(number / 1000) + ' ' + QObject::tr("Split") + ' ' + QString::number(number % 1000);
    if (role == BoneCut)
        return BoneName(number / 1000) + ' ' + QObject::tr("Slot") + ' ' + QString::number(number % 1000);
    // Guide pieces are stored with 0 for the bone, so their number is that of the slot itself.
    if (role == GuideCut)
        return QObject::tr("RidoDid Guide") + ' ' + QObject::tr("Slot") + ' ' + QString::number(number);
    if (role == GuidePart)
        return QObject::tr("RidoDid Guide") + ' ' + QObject::tr("Split") + ' ' + QString::number(number);
    return {};
}

// clang-format off
const Workflow<SlotGuideDesign> SlotGuideWorkflow::Table =
    Workflow<SlotGuideDesign>(47, "RidoDidPluginReconstruction", QT_TR_NOOP("RidoDid Plugin Reconstruction"))
        .step(AddBoneCuts, QT_TR_NOOP("Add Bone Cuts"), "RidoDidAddSlots").makes({Bone, Slot})
            .shows({{Bone, 1}, {Slot, 0.6}})
            .next(0, SubtractBoneSlots, QT_TR_NOOP("Next Step"), {NeedSlots})
        .step(SubtractBoneSlots, QT_TR_NOOP("Subtract Bone Slots"), "RidoDidSubtractSlots").makes({CutBone, BonePart, BoneCut})
            .shows({{Bone, 1}, {CutBone, 1}, {BonePart, 1}, {Slot, 0.6}})
            .next(0, BoneGraft, QT_TR_NOOP("RidoDid guide modelling"))
        .step(BoneGraft, QT_TR_NOOP("Guide Body Generation"), "").guest(OnBase(GraftWorkflow::GuideTable))
            .next(0, SubtractGuideSlots, QT_TR_NOOP("Next Step"), {TakeGuide})
        .step(SubtractGuideSlots, QT_TR_NOOP("Subtract Bone Slots"), "RidoDidSubtractSlots")
            .makes({WholeGuide, Guide, GuidePart, GuideCut}).shows({{Guide, 1}, {GuidePart, 1}, {CutBone, 1}, {Slot, 0.6}})
            .next(0, FreeFormModeling, QT_TR_NOOP("RidoDid guide modelling"), {ConfirmPlaces})
        .step(FreeFormModeling, QT_TR_NOOP("Free Form Modeling"), "RidoDidFreeform").shows({{Guide, 1}, {CutBone, 1}})
            .next(0, ExportData, QT_TR_NOOP("Export Data"), {ProtectBone})
            .next(1, CustomBar, QT_TR_NOOP("Custom Bar"))
            .next(2, Volume, QT_TR_NOOP("Volume From Contact Surface"))
        .step(CustomBar, QT_TR_NOOP("Custom Bar"), "SandboxBar").shows({{Guide, 0.3}, {CutBone, 1}})
            .next(0, FreeFormModeling, QT_TR_NOOP("Next Step"), {JoinBars})
        .step(Volume, QT_TR_NOOP("Volume Generation"), "").guest(OnBase(GraftWorkflow::VolumeTable))
            .next(0, FreeFormModeling, QT_TR_NOOP("Next Step"), {JoinVolume})
        .step(ExportData, QT_TR_NOOP("Export Data"), "RidoDidExport").shows({{Guide, 1}, {CutBone, 1}});
// clang-format on

std::vector<int> SlotGuideWorkflow::SlotsOf(const SlotGuideDesign& design) {
    return NumbersOf(design, Slot);
}

std::vector<int> SlotGuideWorkflow::BonesOf(const SlotGuideDesign& design) {
    return NumbersOf(design, Bone);
}

Bones SlotGuideWorkflow::FindBones() {
    constexpr TCADObjectType Kinds[]{TCADObjectType::Generic, Bone.type, TCADObjectType{156}, TCADObjectType{157}};
    Bones bones;
    // Open surfaces are left out, as Begin does with a chosen scan. Names may repeat here;
    // AddBones makes them differ.
    for (const auto& object : FreeObjects::Find())
        if (const auto* const surface = dynamic_cast<const xMeshLabel*>(object.get());
            surface && std::ranges::count(Kinds, surface->GetType()))
            if (const MeshPtr mesh = PatientMesh(*surface); xMeshLibrary::IsMeshClosed(mesh.get()))
                bones.emplace_back(surface->GetDisplayText(), mesh);
    return bones;
}

Act<SlotGuideDesign> SlotGuideWorkflow::AddBones(const Bones& bones) {
    return [=](SlotGuideDesign& design, Job&) -> Status {
        constexpr float Same = 0.01f;
        for (const auto& [name, mesh] : bones) {
            // Read anew for each bone, so that two equal meshes in one call are added only once.
            const std::vector<int> known = BonesOf(design);
            // Geometry decides, not the name: the same points within 0.01 are the same bone, even
            // under another name.
            if (std::ranges::any_of(known,
                                    [&](int bone) { return HaveSamePoints(*design.Mesh(Bone, bone), *mesh, Same); }))
                continue;
            // Splitting an empty string would otherwise give one empty name, and the first bone
            // would get number 1 instead of 0.
            QStringList names = design.boneNames.split('\n', Qt::SkipEmptyParts);
            QString own = name;
            // Tries names until one is free: with "Jaw" taken comes "Jaw (modified)", then "Jaw
            // (modified 2)".
            for (int n = 1; names.contains(own); ++n)
                own =
                    QString("%1 (%2)").arg(name, QObject::tr("modified") + (n > 1 ? QString(" %1").arg(n) : QString()));
            // The count of names before the new one is added is just the line that it gets, which
            // keeps number and name together for BoneName.
            design.meshes[{Bone, static_cast<int>(names.size())}] = mesh;
            design.boneNames = (names << own).join('\n');
        }
        return {};
    };
}

Act<SlotGuideDesign> SlotGuideWorkflow::Add(const SlotPrism& slot) {
    return [=](SlotGuideDesign& design, Job&) -> Status {
        std::vector<xPolyData*> bones;
        for (const int bone : BonesOf(design)) bones.push_back(design.Mesh(Bone, bone));
        // SettleOn changes the prism, while the captured one is const and has to stay as given.
        SlotPrism settled = slot;
        settled.SettleOn(bones);
        const auto all = SlotsOf(design);
        // The first slot is 1 and each new one goes above the last, so gaps stay open: after 1 and
        // 3 comes 4. Parts and cuts are keyed by this number.
        design.Set(Slot, all.empty() ? 1 : all.back() + 1, settled.MakeBody());
        return {};
    };
}

Act<SlotGuideDesign> SlotGuideWorkflow::Reshape(int number, const SlotPrism& slot) {
    return [=](SlotGuideDesign& design, Job&) -> Status {
        // A number that has no slot is ignored without a failure. Unlike Add, this takes the shape
        // as given and doesn't settle it on the bones.
        if (design.Mesh(Slot, number)) design.Set(Slot, number, slot.MakeBody());
        return {};
    };
}

Act<SlotGuideDesign> SlotGuideWorkflow::Remove(const std::vector<int>& numbers) {
    return [=](SlotGuideDesign& design, Job&) -> Status {
        // Only the slot goes. The pieces that it cut and its copy under BoneCut or GuideCut stay
        // until RejectAll.
        for (const int number : numbers) design.meshes.erase({Slot, number});
        return {};
    };
}

Act<SlotGuideDesign> SlotGuideWorkflow::SetOffset(float offset) {
    // Counts for later calls of Subtract; pieces that are cut already keep their size.
    return [=](SlotGuideDesign& design, Job&) -> Status { return design.offset = offset, Status(); };
}

Act<SlotGuideDesign> SlotGuideWorkflow::SetBase(int bone) {
    // Subtract may still move the base, as long as the bone chosen here hasn't been cut.
    return [=](SlotGuideDesign& design, Job&) -> Status { return design.base = bone, Status(); };
}

Act<SlotGuideDesign> SlotGuideWorkflow::Subtract(const std::vector<int>& numbers, const std::vector<int>& bones) {
    return [=](SlotGuideDesign& design, Job& job) -> Status {
        const bool ofGuide = design.step == SubtractGuideSlots;
        for (const int slot : numbers) {
            const QString name = QObject::tr("Slot %1").arg(slot);
            // Held as a shared pointer because the same mesh is kept below as the record of the
            // cut, even if Reshape or Remove later takes it from Slot.
            const MeshPtr cutter = design.Shared(Slot, slot);
            if (!cutter) return Fail(Failure::Kind::NotFound, QObject::tr("%1 was deleted.").arg(name).toStdString());
            // Made once for each slot and used for all bodies that it meets.
            const auto smaller = Smaller(cutter, design.offset, job);
            if (!smaller) return tl::unexpected(smaller.error());
            bool any = false;
            // There is one guide, under number 0, so the list of bones is ignored in its step.
            for (const int bone : ofGuide ? std::vector{0} : bones) {
                xPolyData* body = design.Mesh(ofGuide ? Guide : CutBone, bone);
                // Cuts add up: a bone that has been cut is cut further, and the whole one serves
                // only for the first cut. Bone itself is never changed.
                if (!body && !ofGuide) body = design.Mesh(Bone, bone);
                if (!body) continue;
                const auto shape = SlotPrism::Of(*cutter);
                // Asked before anything is cut, and only of the guide. A slot whose shape can't be
                // read skips this check.
                if (ofGuide && shape && !shape->IsOpenAbove(body))
                    return Refuse(QObject::tr("%1 doesn't lead through the guide. Make it higher.").arg(name));
                // The hole is made with the full slot and the piece with the smaller one, which
                // leaves the gap between them.
                auto pieces = joints::CutOut(body, cutter.get(), smaller->get(), job);
                // Comes before the errors are read, so that a cancelled job isn't taken for a miss
                // or a failed cut.
                if (job.IsCancelled()) return Cancelled();
                // The slot misses this body, which is fine if it meets another one.
                if (!pieces && pieces.error().kind == Failure::Kind::NotFound) continue;
                if (!pieces) return Fail(pieces.error().kind, name.toStdString() + ": " + pieces.error().text);
                design.Set(ofGuide ? Guide : CutBone, bone, std::move(pieces->rest));
                design.Set(ofGuide ? GuidePart : BonePart, NumberOf(slot, bone), std::move(pieces->piece));
                design.meshes[{ofGuide ? GuideCut : BoneCut, NumberOf(slot, bone)}] = cutter;
                // The guide has to lie on a bone that was cut. With base 0 untouched, a first cut
                // in bone 2 makes 2 the base, and a later one in bone 3 leaves it there.
                if (!ofGuide && !design.Mesh(CutBone, design.base)) design.base = bone;
                any = true;
            }
            // One hit among the bodies is enough. An empty list of bones also ends here.
            if (!any)
                return Refuse(
                    QObject::tr("%1 doesn't meet anything that is shown. Move it, or make it higher.").arg(name));
            (ofGuide ? design.guideCuts : design.boneCuts).push_back(slot);
        }
        return {};
    };
}

Status SlotGuideWorkflow::RejectAll(SlotGuideDesign& design, Job&) {
    const bool ofGuide = design.step == SubtractGuideSlots;
    // The bones need no restoring, since dropping CutBone lets Bone count again. The slots stay in
    // both cases and can be subtracted anew.
    std::erase_if(design.meshes, [&](const auto& mesh) {
        const Role& role = mesh.first.first;
        return ofGuide ? role == GuidePart || role == GuideCut : role == BonePart || role == BoneCut || role == CutBone;
    });
    // Guide was overwritten by the cuts, so it comes back from WholeGuide. This also takes back
    // what was joined to it while modelling.
    if (ofGuide) design.meshes[{Guide, 0}] = design.Shared(WholeGuide);
    (ofGuide ? design.guideCuts : design.boneCuts).clear();
    return {};
}

// The texts are only marked for translation here. Bones get nullptr and so no group name.
static const char* GroupOf(const Role& role, const Design&) {
    if (role == Slot) return QT_TR_NOOP("Slots");
    if (role == BonePart || role == GuidePart) return QT_TR_NOOP("Split Volumes");
    if (role == BoneCut || role == GuideCut) return QT_TR_NOOP("Split Slots");
    return role == Guide || role == WholeGuide ? QT_TR_NOOP("RidoDid Guide") : nullptr;
}

void SlotGuideWorkflow::Register() {
    TreeGroups::Register(Table.element, GroupOf);
    Workflows::Register<SlotGuideDesign>(
        Table, "SlotGuide", QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from segmentation</ul>"), Begin);
}
