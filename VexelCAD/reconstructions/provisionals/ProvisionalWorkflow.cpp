/*
 * Sets up provisionals on planned implants and leads them from the first margins to the bridge.
 * Begin or OpenOnScanned puts each crowned tooth on its implant and lays a circle around the screw
 * as its margin. The ways out of the margin step then open the gum, derive a post from the radius
 * of that circle and build pillars or spacers from it. The acts share the design: implants give
 * the axes, margins the places and posts the shapes, so each has to be filled before the next is
 * used. The bridge on spacers is a guest with a design of its own.
 */
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace ProvisionalWorkflow;

namespace {

// The mean distance of the points from their middle, so a line that isn't quite a circle has a
// radius, too. The line needs at least one point, as their number divides the sum.
float RadiusOf(const xMarginLine& margin) {
    const ml::vec3f middle = abutments::Middle(margin.points);
    float sum = 0;
    for (const ml::vec3f& p : margin.points) sum += ml::distance(p, middle);
    return sum / static_cast<float>(margin.points.size());
}

void PutMargin(CrownDesign& design, int tooth, const MarginCircle& margin) {
    constexpr float Thickness = 0.08f;
    const abutments::Seat seat = SeatOf(design, tooth);
    const abutments::Frame frame(seat.platform + seat.axis * margin.height, seat.axis);
    xMarginLine& line = design.margins[tooth];
    line = {.tooth = tooth, .points = bars::MakeCircle(margin.radius, 0, frame), .direction = seat.axis};
    design.Set(Margin, tooth,
               bars::MakePillar({.PillarOffset = -Thickness,
                                 .PillarHeight = 2 * Thickness,
                                 .PillarInnerRadii = margin.radius - Thickness,
                                 .PillarOuterRadii = margin.radius + Thickness},
                                frame));
}

/// On the shoulder of its abutment. Without one it lies on the gum.
MarginCircle FindFirstMargin(const CrownDesign& design, int tooth, xPolyData* abutment) {
    const abutments::Seat seat = SeatOf(design, tooth);
    const abutments::Frame frame(seat.platform, seat.axis);
    if (abutment) {
        // The height is the z of the shoulder in the frame of the implant, whose origin is the
        // platform, so it fits what PutMargin adds along the axis.
        const abutments::Seat shoulder = abutments::SeatOn(abutment, seat);
        return {shoulder.radius, static_cast<float>(frame.In(shoulder.platform).z)};
    }
    // The circle is 0.6 wider than the implant, within 2 and 2.75. An implant that reaches 1.8
    // from its axis gives 2.4, one of 1.0 gives 2 instead of 1.6, and one of 2.3 gives 2.75
    // instead of 2.9. Without a mesh of the implant it is 2.75.
    constexpr float Usual = 2.75f, Least = 2, Wider = 0.6f;
    float radius = Usual, height = 0;
    if (xPolyData* const implant = design.Mesh(Roles::Implant, tooth)) {
        double widest = 0;
        for (const ml::vec3f& p : implant->Points())
            widest = std::max(widest, std::hypot(frame.In(p).x, frame.In(p).y));
        radius = std::clamp(static_cast<float>(widest) + Wider, Least, Usual);
    }
    // The highest point of the gum along that circle counts, so that the margin isn't below the
    // gum anywhere around. The height starts at 0: where the gum isn't found, or lies deeper than
    // the platform, the margin stays level with the platform.
    if (const auto gum = abutments::FindMargin(design.Mesh(Roles::Model), seat, radius, 0))
        for (const ml::vec3f& p : *gum) height = std::max(height, static_cast<float>(frame.In(p).z));
    return {radius, height};
}

// Comes first in all four ways out of the margin step, because OpenGum and StartPosts look the
// margins up with at(), which throws for a tooth that has none.
Status NeedMargins(CrownDesign& design, Job&) {
    const auto isThere = [&](int tooth) {
        const auto line = design.margins.find(tooth);
        return line != design.margins.end() && line->second.IsDefined();
    };
    if (std::ranges::all_of(design.Crowned(), isThere)) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Margin lines have to be defined first.").toStdString());
}

/// Where the abutment comes through, the gum isn't in the way.
Status OpenGum(CrownDesign& design, Job&) {
    for (const int tooth : design.Crowned()) {
        const abutments::Seat seat = SeatOf(design, tooth);
        const auto gum = abutments::FindMargin(design.Mesh(Roles::Model), seat, RadiusOf(design.margins.at(tooth)), 0);
        if (!gum) return OfTooth(tooth, gum.error());
        auto open = abutments::OpenGum(design.Mesh(Roles::Model), seat, *gum);
        if (!open) return OfTooth(tooth, open.error());
        // The opened gum replaces the model within the loop, so the next tooth is cut into a model
        // that has the earlier openings already.
        design.Set(Roles::Model, 0, std::move(*open));
    }
    return {};
}

// Starts over: posts that were changed by hand are lost when a way with this act is taken again.
// The wall of the spacer lies inside the margin: a radius of 2.5 gives SpacerFor(2.0, 0.5), whose
// outside is at 2.5 again. The pillar gets the full radius.
Status StartPosts(CrownDesign& design, Job&) {
    constexpr float Wall = 0.5f;
    Own(design).posts.clear();
    for (const int tooth : design.Crowned()) {
        const float radius = RadiusOf(design.margins.at(tooth));
        Own(design).posts[tooth] = {bars::SpacerFor(radius - Wall, Wall), TPillarTubeParams::On(radius)};
    }
    return {};
}

// Needs the post of the tooth, so StartPosts has to run before. The place comes from the margin as
// it is now, not from one remembered with the post.
void MakeSpacer(CrownDesign& design, int tooth) {
    design.Set(Spacer, tooth, bars::MakeSpacer(Own(design).posts.at(tooth).spacer, FrameOf(design, tooth)));
}

void MakePillar(CrownDesign& design, int tooth) {
    design.Set(Pillar, tooth, bars::MakePillar(Own(design).posts.at(tooth).pillar, FrameOf(design, tooth)));
}

Status MakePillars(CrownDesign& design, Job&) {
    for (const int tooth : design.Crowned()) MakePillar(design, tooth);
    return {};
}

Status MakeSpacers(CrownDesign& design, Job&) {
    for (const int tooth : design.Crowned()) MakeSpacer(design, tooth);
    return {};
}

/// What the bridge is glued onto is a prepared tooth to it. All spacers together give the way in which it goes on.
Status PrepareBridge(CrownDesign& design, Job& job) {
    // The cap is computed from the parameters of the post. The mesh of the spacer only has to
    // exist; its shape isn't read here.
    for (const int tooth : design.Crowned()) {
        if (!design.Mesh(Spacer, tooth))
            return OfTooth(tooth, {Failure::Kind::NotFound, QObject::tr("The spacer is missing.").toStdString()});
        // The order matters: the frame of the cap comes from the margin, and the next line
        // replaces the points of that margin by the rim of the cap. A margin at height 3 under a
        // spacer with a bottom offset of 0.7 ends up at 3.7.
        design.Set(Prepared, tooth, bars::MakeCap(Own(design).posts.at(tooth).spacer, FrameOf(design, tooth)));
        design.margins[tooth].points = bars::RimOf(*design.Mesh(Prepared, tooth));
    }
    // Comes after the loop, since the direction is to suit all prepared teeth and not one of them.
    return FindBestDirection({})(design, job);
}

std::unique_ptr<xReconstruction> OpenBridge(const WorkflowTable::Designs& hosts) {
    constexpr int CrownBottoms = 1;  // the spacers are there
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto bridge = std::make_shared<SpacerBridgeDesign>();
        // Copies just the part that both kinds of design have in common. Posts, cuts and blockout
        // belong to the provisional and stay behind.
        static_cast<WaxupBridgeDesign&>(*bridge) = static_cast<const WaxupBridgeDesign&>(*host);
        // The key of a mesh is its role with its tooth. What the bridge doesn't build upon, such
        // as spacers, implants, abutments and margin rings, is left out of its design.
        std::erase_if(bridge->meshes, [](const auto& mesh) {
            const Role& role = mesh.first.first;
            return !(role == Roles::Model || role == Antagonist || role == WaxupWorkflow::Waxup || role == Prepared ||
                     role == ScrewAccess);
        });
        // The copy took over the guest of the host along with the rest, but the bridge begins
        // without one.
        bridge->guest = nullptr;
        bridge->step = CrownBottoms;
        start.push_back(bridge);
    }
    return Guests::Open<CrownDesign>(Restorations::Table(Restorations::WaxedOnSpacers), start);
}

/// On implants that are in the jaw already.
std::unique_ptr<xReconstruction> OpenOnScanned(const WorkflowTable::Designs& hosts) {
    // Fills a fresh design instead of copying the host: only jaw, teeth, material, scans and
    // implants come along, and the work begins at the margins. A scan that the host lacks gets no
    // entry.
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto own = std::make_shared<ProvisionalDesign>();
        own->step = MarginLines;
        own->jaw = host->jaw;
        own->teeth = host->teeth;
        own->material = static_cast<const CrownDesign&>(*host).material;
        for (const Role& role : {Roles::Model, Antagonist, WaxupWorkflow::Waxup})
            if (const MeshPtr scan = host->Shared(role)) own->meshes[{role, 0}] = scan;
        // Has to follow the scans, because a first margin without an abutment is laid on the gum
        // of the model.
        StandOn(*own, host->implants);
        start.push_back(own);
    }
    return Guests::Open<CrownDesign>(Table(), start);
}

}  // namespace

// Turns the line back into what SetMargin takes. The height is the way from the platform to the
// middle of the line, measured along the axis. Empty when the tooth has no defined line.
std::optional<MarginCircle> ProvisionalWorkflow::FindMargin(const CrownDesign& design, int tooth) {
    const auto line = design.margins.find(tooth);
    if (line == design.margins.end() || !line->second.IsDefined()) return {};
    const abutments::Seat seat = SeatOf(design, tooth);
    return MarginCircle{RadiusOf(line->second), dot(abutments::Middle(line->second.points) - seat.platform, seat.axis)};
}

Act<CrownDesign> ProvisionalWorkflow::SetMargin(int tooth, const MarginCircle& margin) {
    return [=](CrownDesign& design, Job&) -> Status {
        // A tooth without an implant has no seat to put a circle on; it is passed over and the act
        // still succeeds. Posts and their meshes aren't touched here.
        if (design.implants.Registered(tooth)) PutMargin(design, tooth, margin);
        return {};
    };
}

Act<CrownDesign> ProvisionalWorkflow::SetSpacer(const TSpacerParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        // Runs over the posts that exist, so a tooth without one changes nothing and isn't an
        // error. Parameters and mesh are renewed together, so that the two agree.
        for (auto& [own, post] : Own(design).posts) {
            if (tooth && own != *tooth) continue;
            post.spacer = params;
            MakeSpacer(design, own);
        }
        return {};
    };
}

Act<CrownDesign> ProvisionalWorkflow::SetPillar(const TPillarTubeParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (auto& [own, post] : Own(design).posts) {
            if (tooth && own != *tooth) continue;
            // What Sound() returns is kept and built, so the post can differ from the parameters
            // that were passed in.
            post.pillar = params.Sound();
            MakePillar(design, own);
        }
        return {};
    };
}

// clang-format off
const WorkflowTable& ProvisionalWorkflow::Table() {
    static const WorkflowTable table = [] {
        Workflow<CrownDesign> own(1, "ILProvisionalReconstruction", QT_TR_NOOP("Parametric Provisional Waxup Pre-Surgery"),
                                  "ILPOpposingReconstructionsMap");
        // The acts of a way run in the order of its list, and each leans on those before it:
        // margins are checked, the gum is opened along them, posts are started from their radii,
        // and only then are pillars or spacers built from the posts. The bar is offered from two
        // crowned teeth on, as it has to span from one pillar to another.
        own.step(MarginLines, QT_TR_NOOP("Margin Lines"), "ProvisionalMargins")
                .makes({Roles::Implant, Abutment, Margin})
                .shows({{Roles::Model, 0.5}, {Roles::Implant, 1}, {Abutment, 1}, {Margin, 1}, {Antagonist, 0}, {WaxupWorkflow::Waxup, 0}})
                .next(0, PillarConstruction, QT_TR_NOOP("Regular Bar"),
                      {NeedMargins, OpenGum, StartPosts, MakePillars, WaxupBridge::PlaceChannels})
                .when([](const CrownDesign& design) { return design.Crowned().size() > 1; })
                .next(1, SpacerConstruction, QT_TR_NOOP("Spacer Creation"), {NeedMargins, OpenGum, StartPosts, MakeSpacers})
                .next(2, SlotConstruction, QT_TR_NOOP("Slot Creation"), {NeedMargins, WaxupBridge::PlaceChannels})
                .next(4, SpacerSlotConstruction, QT_TR_NOOP("Without Bar Creation"),
                      {NeedMargins, OpenGum, StartPosts, MakeSpacers, WaxupBridge::PlaceChannels})
            .step(SpacerConstruction, QT_TR_NOOP("Spacer Construction"), "ProvisionalSpacers").makes({Spacer})
                .shows({{Roles::Model, 1}, {Roles::Implant, 1}, {Abutment, 1}, {Spacer, 1}})
            .step(SpacerSlotConstruction, QT_TR_NOOP("Spacer/Slot Construction"), "ProvisionalSpacerSlots")
                .makes({Spacer, ScrewAccess})
                .shows({{Roles::Model, 1}, {Roles::Implant, 1}, {Abutment, 1}, {Spacer, 0.5}, {ScrewAccess, 0.5}})
                .next(0, ProvisionalWorkflow::WaxupBridge, QT_TR_NOOP("Next Step"), {PrepareBridge})
            .step(ProvisionalWorkflow::WaxupBridge, "", "").makes({Prepared});
        AddBarSteps(own);
        own.kind = &DesignKind::Of<ProvisionalDesign>();
        own.waxup = own.pontics = own.byTooth = true;
        // Looked up with at(), so the step has to be in the table by now.
        own.steps.at(ProvisionalWorkflow::WaxupBridge).guest = OpenBridge;
        return own;
    }();
    return table;
}
// clang-format on

Result<WorkflowCase> ProvisionalWorkflow::OnPlannedImplants(const WorkflowCase& material) {
    WorkflowCase planned = material;
    // With implants at 35 and 37 only, a chosen 36 becomes a pontic. A tooth that was a pontic
    // already stays one, even if the plan has an implant there.
    for (auto& [tooth, kind] : planned.teeth)
        if (!material.implants.Registered(tooth)) kind.type = Tooth::Type::Pontic;
    // Also true when no tooth was chosen at all, so that case is refused with the same message.
    if (std::ranges::all_of(planned.teeth, [](const auto& one) { return one.second.type == Tooth::Type::Pontic; }))
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Choose teeth for which the plan has implants.").toStdString());
    return planned;
}

Result<std::vector<CrownDesign>> ProvisionalWorkflow::Begin(const WorkflowCase& material) {
    // Teeth without implants have to be pontics before the designs are made, since StandOn asks
    // for the implant of each crowned tooth with at(), which throws if there is none.
    const auto planned = OnPlannedImplants(material);
    if (!planned) return tl::unexpected(planned.error());
    auto start = WaxupWorkflow::Begin(*planned);
    if (!start) return start;
    for (CrownDesign& design : *start) StandOn(design, material.implants);
    return start;
}

void ProvisionalWorkflow::StandOn(CrownDesign& design, const ToothImplants& implants) {
    for (const int tooth : design.Crowned()) {
        // The implant goes in first, because both the search for the margin and PutMargin take the
        // seat from the design. Its mesh, too, has to be stored before the search, which measures
        // the width there when no abutment is given.
        const xMarkerRegistration& implant = design.implants[tooth] = implants.at(tooth);
        const MeshPtr abutment = ScanBodies::Placed(implant, ImplantPart::Abutment);
        if (abutment) design.meshes[{Abutment, tooth}] = abutment;
        if (const MeshPtr body = ScanBodies::Placed(implant, ImplantPart::Implant))
            design.meshes[{Roles::Implant, tooth}] = body;
        PutMargin(design, tooth, FindFirstMargin(design, tooth, abutment.get()));
    }
}

void ProvisionalWorkflow::Register() {
    // Restorations reach this workflow through a hook that is set here, so before this call it
    // doesn't lead to OpenOnScanned.
    Restorations::OpenReinforcingBar = OpenOnScanned;
    OfferCrowns<ProvisionalDesign>(
        Table(), MarginLines, "ParametricProvisional",
        QT_TR_NOOP(
            "<b>GUIDED SURGERY PLANNING BASED</b> workflow that includes:<ul>"
            "<li>Fully anatomical or reduced provisional with parametric reinforcing bar based on the implants and "
            "their prosthetic elements selected during the planning"
            "<li>Fully anatomical or reduced provisional with parametric gluing spacers</ul>"),
        Begin);
}
