/*
 * Leads a provisional from its pillars over the bar and the blockout to the closed wax volume, and
 * declares the steps with the actions that run between them. The actions pass their results on as
 * meshes in the design, stored by role, and keep the user's choices in the ProvisionalDesign
 * behind it. Order matters: the bar is taken over from its guest workflow before it is cut, the
 * blockout is built from the gum and the cut bar, and the volume has to be there before a bridge
 * is made.
 */
#include "VexelCAD/library/bridges/relief.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/waxups/KeepUnder.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace ProvisionalWorkflow;
using CrownWorkflow::Antagonist;
using CrownWorkflow::ScrewAccess;
using WaxupWorkflow::Waxup;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// The user may have deleted them.
Status NeedScans(const CrownDesign& design) {
    if (!design.Mesh(Roles::Model)) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    if (!design.Mesh(Waxup)) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the waxup any more."));
    return {};
}

// The tooth must have a post, as at() throws otherwise.
xPolyDataPtr BoreOf(CrownDesign& design, int tooth, float below, float above) {
    return bars::MakeBore(Own(design).posts.at(tooth).pillar, FrameOf(design, tooth), below, above);
}

/// The pillars carry the bar as abutments do.
std::unique_ptr<xReconstruction> OpenBar(const WorkflowTable::Designs& hosts) {
    // Each host gets one bar design at the same place in the list. The hosts stay as they are,
    // since the meshes are dropped from the copy.
    constexpr float Through = 10;
    std::vector<BarDesign> start;
    for (const auto& host : hosts) {
        auto& own = static_cast<ProvisionalDesign&>(*host);
        BarDesign& bar = start.emplace_back();
        // Copies just the part that both designs have in common; the fields that BarDesign adds
        // keep their defaults until they are set below.
        static_cast<CrownDesign&>(bar) = own;
        // The copy brought along the host's own guest, which must not be nested in the new one.
        bar.guest = nullptr;
        bar.abutments = own.channels;
        bar.clearance = -10;  // the gum and the neighbours trim it on the way on
        // Keys are pairs of role and tooth. This has to come before the loop below, which adds
        // abutments and rooms that the filter would throw out again.
        std::erase_if(bar.meshes, [](const auto& mesh) {
            const Role& role = mesh.first.first;
            return !(role == Roles::Model || role == Antagonist || role == ScrewAccess);
        });
        for (auto& [tooth, plan] : bar.abutments) {
            const TPillarTubeParams& pillar = own.posts.at(tooth).pillar;
            // The offset counts at both ends: an offset of 1 and a height of 5 give 7.
            plan.params.Height = 2 * pillar.PillarOffset + pillar.PillarHeight;
            bar.meshes[{BarRoles::Abutment, tooth}] = own.Shared(Pillar, tooth);
            bar.Set(BarRoles::Room, tooth, BoreOf(own, tooth, Through, Through));
        }
    }
    return BarWorkflow::Open(std::move(start));
}

// Takes the finished bar out of the guest workflow. Without a guest `made` stays empty, so no
// bodies are found and the step fails with NotFound.
Status TakeBar(CrownDesign& design, Job&) {
    const CrownDesign made = design.guest ? BarWorkflow::TakeJaw(*design.guest, design.jaw) : CrownDesign();
    // Bare pointers into `made`, which therefore has to live until the merge is done.
    std::vector<xPolyData*> bodies;
    for (const auto& [part, mesh] : made.meshes)
        if (part.first == CrownWorkflow::Finished) bodies.push_back(mesh.get());
    if (bodies.empty()) return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    xPolyDataPtr bar = MakePolyData();
    xMeshLibrary::MergePolys(bodies, bar.get(), true, false);
    // Stored under 0 instead of a tooth, because a single bar spans them all.
    design.Set(Bar, 0, std::move(bar));
    return {};
}

/// The bar lies on the gum and within the wax.
Status CutBar(CrownDesign& crowns, Job& job) {
    // Trims the bar and asks the user twice before the result replaces it. A refusal or an error
    // returns before Set, so the cut body is dropped.
    ProvisionalDesign& design = Own(crowns);
    xPolyData* const bar = design.Mesh(Bar);
    if (!bar) return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    if (Status there = NeedScans(design); !there) return there;
    const ml::vec3f up = UpOf(design);
    const double before = bar->ComputeVolume();
    const std::string step = Tr("Provisional Bar");
    const xPolyDataPtr gum = bridges::MakeGround(bar, design.Mesh(Roles::Model), {.up = up});
    SolidChain chain(bar, 2 + 2 * static_cast<int>(design.Crowned().size()), job);
    constexpr double Crumb = 0.05, Half = 0.5;
    // The gum comes off before the pillars are added, so that these keep the part that reaches
    // into the gum.
    chain.Subtract(step, gum.get());
    if (!design.cutPillars)
        for (const int tooth : design.Crowned()) chain.Unite(step, design.Mesh(Pillar, tooth));
    // Crumbs go before the pieces are counted, or a tiny shard would raise the question below.
    auto body = chain.DropSmall(step, Crumb).Take();
    // Runs after the pillars were united with the bar, so it shortens them too. If the chain
    // failed, this is skipped and its error is returned by the check that follows.
    if (body && design.cutOcclusal)
        body = waxups::KeepUnder(body->get(), design.Mesh(Waxup), up, -design.cutOcclusalOffset, job);
    if (!body) return tl::unexpected(body.error());
    // Compared with the pieces that the bar had before: one that came in two parts may stay in two
    // without a question, but three raise it.
    const int pieces = (*body)->GetNumberOfRegions();
    if (pieces > bar->GetNumberOfRegions())
        if (Status agreed = crowns.Confirm(QObject::tr("The wax and the gum cut the bar into %1 pieces. Make it lower, "
                                                       "or lay it elsewhere.\n\nGo on all the same?")
                                               .arg(pieces)
                                               .toStdString());
            !agreed)
            return agreed;
    // A bar of 400 that shrinks to 190 raises the question; at exactly 200 it doesn't.
    if ((*body)->ComputeVolume() < Half * before)
        if (Status agreed = crowns.Confirm(
                Tr("Less than half of the bar lies within the wax. Make it smaller.\n\nGo on all the same?"));
            !agreed)
            return agreed;
    design.Set(Bar, 0, std::move(*body));
    return {};
}

/// Gum and bar around the wax. What is farther away the bridge never meets.
xPolyDataPtr MakeBlockoutModel(CrownDesign& design) {
    // Needs the scans of jaw and waxup, so callers run NeedScans first. The bar is optional.
    constexpr float Around = 4;
    ml::box3f box;
    for (const ml::vec3f& p : design.Mesh(Waxup)->Points()) box.add(p);
    const ml::vec3f beyond(Around, Around, Around), low = box.min - beyond, high = box.max + beyond;
    xPolyData* const model = design.Mesh(Roles::Model);
    const auto points = model->Points();
    // Height is left out on purpose of the test: gum at any z counts as long as it is near in x
    // and y. Wax from x = 0 to 30 keeps gum between -4 and 34.
    const auto isNear = [&](const ml::vec3f& p) { return p.x > low.x && p.y > low.y && p.x < high.x && p.y < high.y; };
    std::vector<ml::triangle_ids> near;
    // A triangle stays only if all three corners are near, so the rim of the cutout follows the
    // triangles and not the box.
    for (const ml::triangle_ids& t : model->Triangles())
        if (isNear(points[t[0]]) && isNear(points[t[1]]) && isNear(points[t[2]])) near.push_back(t);
    const xPolyDataPtr gum = MakeMesh(points, near);
    // Owns the bores while `parts` holds bare pointers to them. Growing this vector moves the
    // owners, not the meshes, so the pointers stay valid.
    std::vector<xPolyDataPtr> bores;
    std::vector<xPolyData*> parts{gum.get()};
    if (xPolyData* const bar = design.Mesh(Bar)) {
        parts.push_back(bar);
        for (const int tooth : design.Crowned()) parts.push_back(bores.emplace_back(BoreOf(design, tooth, 0, 0)).get());
    }
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(parts, all.get(), true, false);
    return all;
}

// Runs on leaving the blockout step. It builds the model anew, so the surface is held against the
// gum and bar as they are now, with the parameters stored last.
Status NeedBlockout(CrownDesign& design, Job& job) {
    xPolyData* const surface = design.Mesh(Roles::BlockoutSurface);
    if (!surface) return Fail(Failure::Kind::BadInput, Tr("Blockout surface has to be created first."));
    if (Status there = NeedScans(design); !there) return there;
    return ProtectBlockout(surface, MakeBlockoutModel(design).get(), ml::vec3d(UpOf(design)), Own(design).blockout, job)
        .map([&](MeshPtr&& whole) {
            // Null means that there is nothing to replace, and the surface stays. An error skips
            // this and is passed on.
            if (whole) design.meshes[{Roles::BlockoutSurface, 0}] = std::move(whole);
        });
}

Status NeedVolume(CrownDesign& design, Job&) {
    if (design.Mesh(Volume)) return {};
    return Fail(Failure::Kind::BadInput, Tr("Waxup volume has to be created first."));
}

/// The wall around a channel, as far up as the wax is there; null where it is closed.
xPolyDataPtr MakeTube(const abutments::Plan& plan, xPolyData* wax, float wall) {
    // These channels get no tube, and neither does a wall of zero.
    if (!plan.params.ExtendTube || plan.channel.Inclined || wall <= 0) return nullptr;
    constexpr double High = 25, Below = 0.5;
    // The topmost hit along the axis counts, up to 25 above the platform. Without a hit it stays
    // 0, and the next check returns null.
    double top = 0;
    for (const auto& hit :
         wax->polygon_tree()->hits({ml::vec3d(plan.seat.platform), ml::vec3d(plan.seat.axis)}, 0, High))
        top = std::max(top, static_cast<double>(hit.t));
    if (top < 2 * Below) return nullptr;
    // The tube ends 0.5 below the topmost wax: wax up to 8 gives a height of 7.5. The wall is
    // added to the radius of the bore, so a slot of 1.2 with a wall of 0.5 gives 1.7. The slot
    // itself is opened when the bridge is finished.
    return bars::MakeBore({.PillarOffset = 0,
                           .PillarHeight = static_cast<float>(top - Below),
                           .PillarInnerRadii = plan.channel.SlotRadii + wall,
                           .PillarOuterRadii = plan.channel.SlotRadii + wall + 1},
                          abutments::Frame(plan.seat.platform, plan.seat.axis), 0, 0);
}

}  // namespace

// Stores the choices and cuts nothing yet; CutBar reads them on the way to the next step. The
// lambda copies `choice`, as it may run after the reference is gone.
Act<CrownDesign> ProvisionalWorkflow::SetCut(const CutChoice& choice) {
    return [=](CrownDesign& design, Job&) -> Status {
        Own(design).cutPillars = choice.pillars;
        Own(design).cutOcclusal = choice.occlusal;
        Own(design).cutOcclusalOffset = choice.offset;
        return {};
    };
}

Act<CrownDesign> ProvisionalWorkflow::MakeBlockout(const TBlockoutParams& params) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (Status there = NeedScans(design); !there) return there;
        // The leading :: picks the global function; without it the name would mean this one.
        auto made = ::MakeBlockout(MakeBlockoutModel(design).get(), ml::vec3d(UpOf(design)), params, job);
        if (!made) return tl::unexpected(made.error());
        // Stored only once the surface was made, so a failure keeps the old parameters. Made has
        // to be set after this assignment, which would overwrite it, and before the mesh is moved
        // away below.
        Own(design).blockout = params;
        Own(design).blockout.Made = (*made)->GetHash(0);
        design.meshes[{Roles::BlockoutSurface, 0}] = std::move(*made);
        return {};
    };
}

// With `remove` the surface goes as well, and NeedBlockout then refuses to go on until a new one
// is made.
Act<CrownDesign> ProvisionalWorkflow::SetBlockout(const TBlockoutParams& params, bool remove) {
    return [=](CrownDesign& design, Job&) -> Status {
        Own(design).blockout = params;
        if (remove) design.meshes.erase({Roles::BlockoutSurface, 0});
        return {};
    };
}

Act<CrownDesign> ProvisionalWorkflow::SetTubeThickness(float thickness) {
    return [thickness](CrownDesign& design, Job&) -> Status {
        Own(design).tubeThickness = thickness;
        return {};
    };
}

// Without a value it just removes the volume. A thickness of 0 is something else: it makes the
// volume, but without tubes.
Act<CrownDesign> ProvisionalWorkflow::MakeVolume(std::optional<float> tubeThickness) {
    return [=](CrownDesign& design, Job& job) -> Status {
        // Goes first, so that after a failure no outdated volume is left for NeedVolume to accept.
        design.meshes.erase({Volume, 0});
        if (!tubeThickness) return {};
        Own(design).tubeThickness = *tubeThickness;
        // TakeWaxup works on a copy, so the crowns that it puts there don't end up in the design.
        CrownDesign parts = design;
        if (Status taken = WaxupWorkflow::TakeWaxup(parts, job); !taken) return taken;
        std::vector<xPolyData*> bodies;
        for (const int tooth : parts.Restored()) bodies.push_back(parts.Mesh(CrownWorkflow::Crown, tooth));
        // Owns the tubes that `bodies` points at until they are united. A closed channel adds a
        // null to both lists.
        std::vector<xPolyDataPtr> tubes;
        for (const auto& [tooth, plan] : Own(design).channels)
            bodies.push_back(tubes.emplace_back(MakeTube(plan, design.Mesh(Waxup), *tubeThickness)).get());
        auto whole = UniteAll(bodies, job);
        if (!whole) return tl::unexpected(whole.error());
        design.Set(Volume, 0, std::move(*whole));
        return {};
    };
}

// clang-format off
void ProvisionalWorkflow::AddBarSteps(Workflow<CrownDesign>& table) {
    // Two routes meet at Blockout: one over pillars, bar and cut, the other over SlotConstruction
    // without a bar. From Modelation, choice 0 makes the bridge at once, and choice 1 goes through
    // Shrink. The actions in braces belong to the move to the next step.
    table.step(PillarConstruction, QT_TR_NOOP("Pillar Construction"), "ProvisionalPillars").makes({Pillar, ScrewAccess})
            .shows({{Roles::Model, 1}, {Roles::Implant, 1}, {Abutment, 1}, {Pillar, 1}, {ScrewAccess, 0.5}})
            .next(0, BarConstruction, QT_TR_NOOP("Next Step"))
        .step(BarConstruction, QT_TR_NOOP("Bar Construction"), "")
            .next(0, CutOptions, QT_TR_NOOP("Next Step"), {TakeBar})
        .step(CutOptions, QT_TR_NOOP("Cut Options"), "ProvisionalCut").makes({Bar})
            .shows({{Roles::Model, 1}, {Waxup, 0.5}, {Bar, 1}})
            .next(0, Blockout, QT_TR_NOOP("Next Step"), {CutBar})
        .step(SlotConstruction, QT_TR_NOOP("Slot Construction"), "WaxupScrews").makes({ScrewAccess})
            .shows({{Roles::Model, 1}, {Roles::Implant, 1}, {Abutment, 1}, {ScrewAccess, 0.5}})
            .next(0, Blockout, QT_TR_NOOP("Next Step"))
        .step(Blockout, QT_TR_NOOP("Blockout"), "ProvisionalBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Bar, 1}, {Roles::BlockoutSurface, 1}})
            .next(0, WaxupVolume, QT_TR_NOOP("Next Step"), {NeedBlockout})
        .step(WaxupVolume, QT_TR_NOOP("Waxup Volume"), "ProvisionalVolume").makes({Volume})
            .shows({{Roles::BlockoutSurface, 1}, {Waxup, 1}, {Volume, 1}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {NeedVolume})
        .step(Modelation, QT_TR_NOOP("Modelation"), "ProvisionalModelation")
            .shows({{Roles::Model, 1}, {Antagonist, 0}, {Bar, 1}, {Volume, 1}})
            .next(0, FreeFormModeling, QT_TR_NOOP("Fully Anatomical"), {MakeBridge})
            .next(1, ProvisionalWorkflow::Shrink, QT_TR_NOOP("Reduced/Shrink Crowns"), {BeginReducing})
        .step(FreeFormModeling, QT_TR_NOOP("Free Form Modeling"), "ProvisionalFinish").makes({Bridge, ScrewAccess})
            .shows({{Roles::Model, 0}, {Bar, 1}, {Bridge, 1}})
        .step(ProvisionalWorkflow::Shrink, QT_TR_NOOP("Shrink"), "CrownShrink")
            .makes({CrownWorkflow::ShrinkBase, CrownWorkflow::Shrunk})
            .shows({{Roles::Model, 0}, {Bar, 1}, {CrownWorkflow::ShrinkBase, 0.5}, {CrownWorkflow::Shrunk, 1}})
            .next(0, ShrunkBridge, QT_TR_NOOP("Next Step"), {MakeReducedBridge})
        .step(ShrunkBridge, QT_TR_NOOP("Free Form Modeling"), "ProvisionalFinish").makes({Bridge, ScrewAccess})
            .shows({{Roles::Model, 0}, {Bar, 1}, {Bridge, 1}});
    // Has to follow the declarations above, as at() throws for a step that isn't in the table yet.
    // TakeBar later collects what this guest has made.
    table.steps.at(BarConstruction).guest = OpenBar;
}
// clang-format on
