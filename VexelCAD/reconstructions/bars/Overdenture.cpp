/*
 * Makes the denture that goes over finished bars out of the closed wax, less the jaw with its bar
 * and the ways of locators and screws. Open turns each bar design into a design of its own that
 * holds the bar's meshes, and Table leads it from the direction over the blockout to the body.
 * MakeBody runs on the way into free form modeling, so it needs the blockout surface of the step
 * before. The flag isModelled decides whether the user models the wax in between. What he should
 * look at afterwards gathers in the remarks, which each run of MakeBody starts anew.
 */
#include "VexelCAD/reconstructions/bars/Overdenture.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dentures/BeyondScan.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/CoverBar.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using CrownWorkflow::Antagonist;
using Roles::BlockoutSurface;
using Roles::Model;
using WaxupWorkflow::Waxup;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// The wax as a closed body. Where it was scanned on its model it is open, and goes on down into the gum.
Result<xPolyDataPtr> CloseWax(const OverdentureDesign& design, Job& job) {
    constexpr float Deep = 8;
    xPolyData* const scan = design.Mesh(Waxup);
    if (!scan) return Fail(Failure::Kind::BadInput, Tr("Choose the scan of the waxup."));
    xPolyDataPtr wax = MakePolyData();
    // Works on a copy, because the scan belongs to the bar's design as well and the next run has
    // to start from it unchanged.
    xMeshLibrary::CopyMesh(scan, wax.get(), false, false);
    if (xMeshLibrary::IsMeshClosed(wax.get())) return wax;
    // The open edge is first drawn 8 mm along the axis and the holes are closed after that. The
    // lid then lies deep in the gum, where the jaw is cut away later, and not across the opening
    // of the scan.
    xMeshLibrary::ExtrudeMesh(wax.get(), Deep, ml::vec3f(design.up).data(), true, true, 1);
    if (Status closed = xMeshLibrary::FillAllHoles(wax.get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    return wax;
}

/// Where the bar comes out of the denture, or nearly, the user can still lay it lower.
Status NeedCover(OverdentureDesign& design, xPolyData* wax) {
    constexpr double Least = 0.3, Above = 30, Few = 0.5;  // mm, and mm2
    const MeshPtr bar = design.Shared(BarRoles::Bar);
    std::map<int, ml::vec3d> places;
    // A tooth without a margin has no place here, so bare spots near it count for its nearest
    // neighbour that has one.
    for (const auto& [tooth, margin] : design.margins)
        if (!margin.points.empty()) places[tooth] = ml::vec3d(abutments::Middle(margin.points));
    // Without a bar or any margin there is nothing to compare, and that counts as covered.
    if (!bar || places.empty()) return {};
    const auto surface = wax->polygon_tree();
    const auto points = bar->Points();
    std::map<int, double> bare;  // as seen from above, by the next tooth
    for (const auto& [a, b, c] : bar->Triangles()) {
        const ml::vec3d first(points[a]), second(points[b]), third(points[c]), middle = (first + second + third) / 3.;
        // Half the cross product along the axis is the triangle's area as seen from above. One of
        // 1 mm2 that is tilted by 60 degrees counts 0.5, and one that is upright or faces down
        // gives 0 or less and is left out.
        const double area = dot(cross(second - first, third - first), design.up) / 2;
        // The ray starts 30 mm above the bar and ends 0.3 mm before it. Wax 1 mm over the bar is
        // hit at 29 and covers it; wax 0.2 mm over it would be hit at 29.8, beyond the end at
        // 29.7, so the spot counts as bare.
        if (area <= 0 || surface->first_hit({middle + design.up * Above, design.up * -1.}, 0, Above - Least)) continue;
        const auto away = [&](const auto& place) { return distance(place.second, middle); };
        bare[std::ranges::min_element(places, {}, away)->first] += area;
    }
    QStringList named;
    // The limit holds for each tooth by itself: 0.4 mm2 at each of two teeth pass without a
    // question, 0.6 mm2 at one of them do not.
    for (const auto& [tooth, area] : bare)
        if (area > Few) named << ToothText(tooth);
    if (named.isEmpty()) return {};
    const QString where = named.join(", ");
    const Status accepted = design.Confirm(
        QObject::tr("The waxup doesn't cover the bar, or hardly, at: %1. Lay the bar lower, or make the waxup higher."
                    "\n\nGo on all the same?")
            .arg(where)
            .toStdString());
    // Replaces the remarks, so this has to run before Thicken, which adds to them. When the user
    // declines, the failure goes back to MakeBody and ends it.
    if (accepted) design.remarks = QObject::tr("The overdenture is thin or open over the bar at: %1.").arg(where);
    return accepted;
}

/// Lets the wax grow where it is too thin over the bar.
Status Thicken(OverdentureDesign& design, xPolyDataPtr& wax, Job& job) {
    constexpr double Grown = 0.5;  // mm3
    xPolyData* const bar = design.Mesh(BarRoles::Bar);
    const float least = design.blockout.MinimalThickness;
    if (!bar) return {};
    // The bar's cover includes the offset of the blockout, since that gap is lost to the denture.
    // With an offset of 0.25 and a least thickness of 0.6 it reaches 0.85 mm from the bar, and 0.6
    // mm of material are left.
    const auto cover = BarWorkflow::CoverBar(bar, design.blockout.Offset + least, job);
    if (!cover) return tl::unexpected(cover.error());
    // Has to be measured here, as the next line moves the wax into the chain.
    const double before = wax->ComputeVolume();
    auto thick = SolidChain(std::move(wax), 1, job).Unite(Tr("Minimal Thickness"), cover->get()).Take();
    if (!thick) return tl::unexpected(thick.error());
    wax = std::move(*thick);
    // A union can change the volume a little even where the cover lies within the wax. Up to 0.5
    // mm3 the wax counts as not grown and the user gets no remark.
    if (wax->ComputeVolume() <= before + Grown) return {};
    if (!design.remarks.isEmpty()) design.remarks += '\n';
    design.remarks += QObject::tr("It grew over the bar, where it would be thinner than %1 mm. Look at its contacts.")
                          .arg(least, 0, 'f', 2);
    return {};
}

Status MakeBody(OverdentureDesign& design, Job& job) {
    design.remarks.clear();
    auto wax = CloseWax(design, job);
    if (!wax) return tl::unexpected(wax.error());
    // Comes before Thicken, whose added material would hide the bare spots that the user is asked
    // about.
    if (Status covered = NeedCover(design, wax->get()); !covered) return covered;
    if (design.anticipatesThickness)
        if (Status thick = Thicken(design, *wax, job); !thick) return thick;
    // Beside the scan nothing else would take away what closes the wax below.
    const dentures::Tooth whole{0, wax->get(), {}, design.up};
    // The tooth above points to the wax, so the jaw has to be continued before the wax moves into
    // the chain. Success may still bring no mesh; then the blockout surface itself is subtracted
    // below.
    const auto jaw =
        dentures::ContinueJaw(design.Mesh(BlockoutSurface), design.Mesh(Model), design.up, {&whole, 1}, job);
    if (!jaw) return tl::unexpected(jaw.error());
    const std::string step = Tr("Blockout Cut");
    SolidChain chain(std::move(*wax), 2, job);
    // A role can have a mesh for each of several teeth, and all of them are joined one after the
    // other.
    const auto all = [&](const Role& role, const auto& join) {
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == role) (chain.*join)(Tr(role.name), mesh.get());
    };
    // The seats are added before anything is cut. Added later, they could close the ways of the
    // screws again and reach into the jaw.
    all(BarRoles::ParametricScrewSeat, &SolidChain::Unite);
    chain.Subtract(step, *jaw ? jaw->get() : design.Mesh(BlockoutSurface));
    for (const Role& role : {BarRoles::LocatorChannel, BarRoles::ScrewWay}) all(role, &SolidChain::Subtract);
    constexpr double Small = 0.1;
    const std::vector<int> teeth = design.Restored();
    // Where the teeth belong to different bodies, smaller pieces may be wanted as well, so the
    // limit is 0.1 in place of 1. Without teeth the condition isn't evaluated, and front() isn't
    // reached.
    const bool several = std::ranges::any_of(teeth, [&](int one) { return design.BodyOf(one) != teeth.front(); });
    auto body = chain.DropSmall(step, several ? Small : 1).Take();
    if (!body) return tl::unexpected(body.error());
    // The bodies have to be in the design before the screw accesses are cut, because that call
    // gets nothing but the design.
    BarWorkflow::SetBodies(design, Overdenture::Body, std::move(*body));
    return CrownWorkflow::CutScrewAccesses(design, job);
}

}  // namespace

// clang-format off
const WorkflowTable& Overdenture::Table() {
    static const WorkflowTable table = [] {
        Workflow<OverdentureDesign> own(17, "OverdentureReconstruction", QT_TR_NOOP("Overdenture"), "OverdentureJaws");
        // Takes the steps that crowns have too, under the numbers of this workflow. They come
        // first, since the chain below sets up FreeFormModeling once more with its own panel and
        // views.
        own.steps = MakeTable({own.type, own.element, own.name, own.jaws, own.kind, 0,
                               {{&Steps::Anatomical, FreeFormModeling}, {&Steps::MillingDirection, MillingDirection},
                                {&Steps::MillingSubtraction, MillingSubtraction}, {&Steps::MillingEnd, Milled}}}).steps;
        // The two ways out of Blockout have opposite conditions, so one of them is open at a time.
        // Wax from before the bar becomes the body at once; other wax goes through
        // WaxupModelation, and MakeBody runs when that is left.
        own.step(Direction, QT_TR_NOOP("Overdenture Direction"), "OverdentureDirection")
                .makes({Model, Antagonist, Waxup, BarRoles::Bar, BarRoles::LocatorChannel, BarRoles::ScrewWay,
                        BarRoles::ParametricScrewSeat, CrownWorkflow::ScrewAccess}).shows({{Model, 1}})
                .next(0, Blockout, QT_TR_NOOP("Next Step"))
            .step(Blockout, QT_TR_NOOP("Blockout"), "OverdentureBlockout").makes({BlockoutSurface})
                .shows({{Model, 1}, {BlockoutSurface, 1}, {Waxup, 0}})
                .next(0, FreeFormModeling, QT_TR_NOOP("Next Step"), {::Blockout::Need<OverdentureDesign>, MakeBody})
                    .when([](const OverdentureDesign& design) { return design.isModelled; })
                .next(0, WaxupModelation, QT_TR_NOOP("Next Step"), {::Blockout::Need<OverdentureDesign>})
                    .when([](const OverdentureDesign& design) { return !design.isModelled; })
            .step(WaxupModelation, QT_TR_NOOP("Waxup Modelation"), "WaxupModelation")
                .shows({{Model, 0.6}, {Waxup, 1}, {Antagonist, 0}})
                .next(0, FreeFormModeling, QT_TR_NOOP("Next Step"), {MakeBody})
            .step(FreeFormModeling, QT_TR_NOOP("Free Form Modeling"), "OverdentureFinish").makes({Body})
                .shows({{Model, 1}, {Antagonist, 0}, {Body, 1}});
        own.steps.at(Milled).panel = "OverdentureFinish";
        // The work may end with the modelled body as well as with the milled one. Both steps have
        // to exist by now, or at() throws.
        for (const int made : {FreeFormModeling, Milled}) own.steps.at(made).ends = true;
        return own;
    }();
    return table;
}
// clang-format on

std::unique_ptr<xReconstruction> Overdenture::Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        // The hosts have to be bar designs, as the cast doesn't check it.
        const auto& bar = static_cast<const BarDesign&>(*host);
        std::vector<xPolyData*> bodies;
        for (const auto& [part, mesh] : bar.meshes)
            if (part.first == BarRoles::Merged) bodies.push_back(mesh.get());
        const auto own = std::make_shared<OverdentureDesign>();
        own->step = Direction;
        own->jaw = bar.jaw;
        own->teeth = bar.teeth;
        own->margins = bar.margins;
        own->bodies = bar.bodies;
        own->material = bar.material;
        own->up = ml::vec3d(bar.up);
        // The jaw together with its bar takes the place of the model, so that the blockout goes
        // over both. Before the bar is finished there is none, and the model stays unset.
        if (const MeshPtr jaw = BarWorkflow::MakeJawWithBar(bar)) own->meshes[{Model, 0}] = jaw;
        if (!bodies.empty()) {
            // Several bars become one mesh under tooth 0, where NeedCover and Thicken look for the
            // bar.
            xPolyDataPtr all = MakePolyData();
            xMeshLibrary::MergePolys(bodies, all.get(), true, false);
            own->Set(BarRoles::Bar, 0, std::move(all));
        }
        for (const Role& role : {Antagonist, Waxup})
            if (const MeshPtr scan = bar.Shared(role)) own->meshes[{role, 0}] = scan;
        for (const auto& [part, mesh] : bar.meshes)
            if (part.first == BarRoles::LocatorChannel || part.first == BarRoles::ScrewWay ||
                part.first == BarRoles::ParametricScrewSeat ||
                (part.first == CrownWorkflow::ScrewAccess && bar.isUnderBridge))
                own->meshes[part] = mesh;
        own->anticipatesThickness = false;  // until the user wants it
        own->isModelled = bar.isUnderBridge;
        // These values replace the whole blockout; fields that aren't named get their defaults.
        if (bar.isUnderBridge)
            own->blockout = {.Offset = 0.25f,
                             .CustomOffset = 0.05f,
                             .Retention = 0,
                             .Smooth = 0,
                             .ApplyTool = false,
                             .MinimalThickness = 0.6f};
        start.push_back(own);
    }
    return Guests::Open<CrownDesign>(Table(), start);
}
