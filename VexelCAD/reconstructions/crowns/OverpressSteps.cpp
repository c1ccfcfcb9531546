/*
 * Builds the layer that is pressed over cut-back frameworks, as a guest workflow that starts from
 * a copy of the host's crowns. The framework gets a surface without undercuts, the crowns are
 * closed to their shape before the cut, and after the user has worked on them the layer is what
 * the united crowns leave once that surface is subtracted. Crowns are stored by tooth, but
 * framework, blockout surface and layer by the number of their body, so BodyOf and TeethOf have to
 * translate between the two. A second table runs the same steps for waxed-up crowns.
 */
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/cutback/Layer.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/reconstructions/crowns/Attachments.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/engine/Guests.h"

using CrownWorkflow::Bottom;
using CrownWorkflow::ShrinkBase;
using CrownWorkflow::Whole;
using Roles::Model;

namespace {

// In mm, and well below Overpress::Thinnest: a layer of 0.1 is thin but lets the user go on, one
// of 0.04 counts as open.
constexpr float Hole = 0.05f;

/// Those that get a layer, as some of their crowns were cut back.
std::vector<int> Frameworks(const CrownDesign& design) {
    // One cut-back tooth is enough. A bridge over 13, 14 and 15 of which 14 alone was cut back
    // counts as a whole, so its other teeth need their crowns for the layer too.
    std::vector<int> bodies;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Overpress::Framework &&
            std::ranges::any_of(design.TeethOf(part.second), [&](int tooth) { return IsCutBack(design, tooth); }))
            bodies.push_back(part.second);
    return bodies;
}

// Meshes the design lacks come as null, so callers have to look first: CloseCrowns checks the
// cut-back crown, FindThinnest that and the whole one. The pointers belong to the design and must
// not outlive its meshes.
crowns::CutCrown CutOf(const CrownDesign& design, int tooth) {
    return {design.Mesh(ShrinkBase, tooth), design.Mesh(Overpress::SingleCrown, tooth), design.ShrinkOf(tooth),
            design.AreasOf(tooth), design.Mesh(CrownWorkflow::ScrewAccess, tooth)};
}

// Blockouts that are there stay as the user made them. If one body lacks its own, all are made
// anew with the values of entry 0, so that they share one gap and one tool.
Status NeedBlockout(CrownDesign& design, Job& job) {
    const std::vector<int> bodies = Frameworks(design);
    if (bodies.empty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("No crown was cut back, so there is no room for a layer.").toStdString());
    for (const int body : bodies)
        if (!design.Mesh(Overpress::BlockoutSurface, body))
            return Overpress::MakeBlockout(design.BottomOf(0))(design, job);
    return {};
}

/// The crowns as they were before they were cut back, with room for the layer.
Status CloseCrowns(CrownDesign& design, Job& job) {
    // Teeth whose body has no blockout surface drop out here. NeedBlockout has run before, so
    // these are teeth on bodies without a cut-back crown.
    std::vector<int> teeth = design.Restored();
    std::erase_if(teeth, [&](int tooth) { return !design.Mesh(Overpress::BlockoutSurface, design.BodyOf(tooth)); });
    std::map<int, float> grown;
    // Makes an entry of 0 for each tooth beforehand, so that the work below finds it with at() and
    // doesn't add to the map.
    for (const int tooth : teeth) grown[tooth];
    const Status made = MakeForEach(teeth, design, Whole, [&](int tooth) -> Result<xPolyDataPtr> {
        const crowns::CutCrown cut = CutOf(design, tooth);
        if (!cut.left) return Fail(Failure::Kind::NotFound, QObject::tr("The crown is missing.").toStdString());
        // The wall thickness of the bottom is tried first. If the crown can't be closed with it, a
        // second try asks for none, but a cancelled job isn't tried again.
        auto closed = CrownWorkflow::CloseWhole(design, tooth, design.BottomOf(tooth).MinimalThickness, job);
        // The framework has its walls already.
        if (!closed && !job.IsCancelled()) closed = CrownWorkflow::CloseWhole(design, tooth, 0, job);
        if (!closed) return tl::unexpected(closed.error());
        auto room = crowns::MakeRoomForLayer(cut, design.Mesh(Overpress::BlockoutSurface, design.BodyOf(tooth)),
                                             closed->get(), Overpress::Thinnest, job);
        if (!room) return tl::unexpected(room.error());
        grown.at(tooth) = room->most;
        return std::move(room->body);
    });
    if (!made) return made;
    QStringList remarks;
    // Growth up to this isn't worth a remark: 0.03 passes silently, 0.12 is told as "0.12 mm".
    constexpr float Told = 0.05f;
    for (const auto& [tooth, most] : grown)
        if (most > Told)
            remarks << QObject::tr(
                           "Tooth %1: the crown grew by up to %2 mm, or the layer would have a hole over its "
                           "framework. Look at its contacts.")
                           .arg(ToothText(tooth))
                           .arg(most, 0, 'f', 2);
    // Set even when there is nothing to tell, so that remarks from an earlier run don't stay.
    design.remarks = remarks.join('\n');
    return {};
}

/// The user's hand may have laid the framework bare.
Status NeedWholeLayers(CrownDesign& design, Job& job) {
    // Bare teeth are gathered over all frameworks, so that the user sees them in one message. A
    // missing crown ends the search at once.
    QStringList bare;
    for (const int body : Frameworks(design))
        for (const int tooth : design.TeethOf(body)) {
            xPolyData* const crown = design.Mesh(Whole, tooth);
            // Checked for teeth that weren't cut back as well, since CutLayers unites the crowns
            // of all teeth of a body without looking for gaps. It also keeps FindThinnest from
            // answering without a measurement.
            if (!crown || !design.Mesh(Overpress::SingleCrown, tooth))
                return OfTooth(tooth, {Failure::Kind::NotFound, QT_TR_NOOP("The crown is missing.")});
            if (job.IsCancelled()) return Cancelled();
            if (IsCutBack(design, tooth) && Overpress::FindThinnest(design, tooth).thickness < Hole)
                bare << ToothText(tooth);
        }
    if (bare.isEmpty()) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("The layer would have a hole over the framework: %1. Add to the crown where the framework "
                            "shows.")
                    .arg(bare.join(", "))
                    .toStdString());
}

Status CutLayers(CrownDesign& design, Job& job) {
    // What is subtracted is the blockout surface and not the framework itself. That leaves the gap
    // between the two and keeps the layer out of the undercuts that were filled, or it couldn't be
    // put on. The result is stored under the number of the body.
    return MakeForEach(Frameworks(design), design, Overpress::Layer, [&](int body) -> Result<xPolyDataPtr> {
        std::vector<xPolyData*> crowns;
        for (const int tooth : design.TeethOf(body)) crowns.push_back(design.Mesh(Whole, tooth));
        auto whole = UniteAll(crowns, job);
        if (!whole) return whole;
        constexpr double Crumb = 0.05;
        return SolidChain(std::move(*whole), 2, job)
            .Subtract(QObject::tr("Cutting the framework out").toStdString(),
                      design.Mesh(Overpress::BlockoutSurface, body))
            .DropSmall(QObject::tr("Keeping the layer").toStdString(), Crumb)
            .Take();
    });
}

// clang-format off
const WorkflowTable& Table() {
    using CrownWorkflow::Antagonist, CrownWorkflow::ScrewAccess, CrownWorkflow::Shrunk;
    // The order of the acts counts. CloseCrowns skips teeth without a blockout surface, so
    // NeedBlockout stands before it, and CutLayers relies on the crowns that NeedWholeLayers has
    // checked. What the first step makes is also the list of meshes that Start takes over from the
    // host, so a role added there comes along from the host too.
    static const auto table =
        Workflow<CrownDesign>(21, "OverpressReconstruction", QT_TR_NOOP("Overpress"), "OverpressOpposingReconstructionsMap")
            .step(Overpress::Blockout, QT_TR_NOOP("Blockout"), "OverpressBlockout")
                .makes({Model, Antagonist, Bottom, ShrinkBase, Shrunk, ScrewAccess, Overpress::Framework, Overpress::SingleCrown,
                        Overpress::BlockoutSurface})
                .shows({{Model, 1}, {Overpress::Framework, 1}, {Overpress::BlockoutSurface, 0.5}})
                .next(0, Overpress::Modelation, QT_TR_NOOP("Next Step"), {NeedBlockout, CloseCrowns})
            .step(Overpress::Modelation, QT_TR_NOOP("Modelation"), "OverpressShape").makes({Whole})
                .shows({{Model, 1}, {Antagonist, 1}, {Overpress::BlockoutSurface, 1}, {Whole, 0.5}})
                .next(0, Overpress::Finished, QT_TR_NOOP("Next Step"),
                      {NeedWholeLayers, CutLayers, CrownWorkflow::CutScrewAccesses})
            .step(Overpress::Finished, QT_TR_NOOP("Free Form Modeling"), "CrownFinish").makes({Overpress::Layer})
                .shows({{Model, 1}, {Antagonist, 0}, {Overpress::Framework, 1}, {Overpress::Layer, 1}});
    return table;
}
// clang-format on

/// The same over crowns that were modelled in wax.
const WorkflowTable& WaxupTable() {
    // Copied from the other table, so a change to the steps there holds for both. Type, element,
    // jaws and the wax-up mark are its own.
    static const WorkflowTable table = [] {
        WorkflowTable own = Table();
        own.type = 22;
        own.element = "OverpressWaxupReconstruction";
        own.jaws = "OverpressWaxupOpposingReconstructionsMap";
        own.waxup = true;
        return own;
    }();
    return table;
}

// The host's finished bodies become frameworks and its whole crowns the cut-back single ones. Both
// need new roles, because this workflow makes whole crowns of its own and its layer uses the
// element of the finished body. Other meshes come along if the first step makes them. Meshes are
// shared with the host, so they are to be replaced and not changed in place.
CrownDesign Start(const CrownDesign& host) {
    CrownDesign design = host;
    design.step = Overpress::Blockout;
    design.guest = nullptr;
    design.used.clear();
    design.meshes.clear();
    design.thinnest.clear();
    design.remarks.clear();
    // The values for a blockout that the user hasn't set: NeedBlockout reads them from entry 0,
    // and MakeBlockout writes the user's own there.
    design.bottoms[0] = {.Offset = 0.03f, .ToolDiameter = 1, .UndercutUpTo = 0};
    for (const auto& [part, mesh] : host.meshes)
        if (part.first == CrownWorkflow::Finished)
            design.meshes[{Overpress::Framework, part.second}] = mesh;
        else if (part.first == Whole)
            design.meshes[{Overpress::SingleCrown, part.second}] = mesh;
        else if (Table().steps.at(Overpress::Blockout).makes.count(part.first))
            design.meshes[part] = mesh;
    return design;
}

// The hosts have to be CrownDesigns, as the cast doesn't check. They stay as they are, since the
// guest works on designs of its own.
std::unique_ptr<xReconstruction> Open(const WorkflowTable& table, const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts)
        start.push_back(std::make_shared<CrownDesign>(Start(static_cast<const CrownDesign&>(*host))));
    return Guests::Open<CrownDesign>(table, start);
}

}  // namespace

Act<CrownDesign> Overpress::MakeBlockout(const TMilledBottomParams& shape) {
    return [=](CrownDesign& design, Job& job) -> Status {
        BlockoutShape how{
            .Offset = shape.Offset, .Retention = shape.UndercutUpTo, .SmoothDiameter = 0, .Spacing = 0.07f};
        // Without this, no tool is set in the shape. A tool that isn't flat gets the full
        // roundness of 1.
        if (shape.ApplyTool)
            how.Tool =
                xMillingTool{.Diameter = shape.ToolDiameter, .Roundness = shape.FlatTool ? shape.ToolRoundness : 1};
        // A bridge goes on along one way, the mean of its teeth's directions. Those of (0, 0, 1)
        // and (0.6, 0, 0.8) add up to (0.6, 0, 1.8), which is (0.32, 0, 0.95) at length 1.
        const Status made = MakeForEach(Frameworks(design), design, BlockoutSurface, [&](int body) {
            ml::vec3f direction;
            for (const int tooth : design.TeethOf(body)) direction += design.DirectionOf(tooth);
            return BlockOutUndercuts(design.Mesh(Framework, body), ml::vec3d(ml::normalized(direction)), how, job);
        });
        // Kept on success alone, so that entry 0 tells how the present surfaces were made.
        if (made) design.bottoms[0] = shape;
        return made;
    };
}

std::unique_ptr<xReconstruction> Overpress::OverCrowns(const WorkflowTable::Designs& hosts) {
    return Open(::Table(), hosts);
}

crowns::ThinWall Overpress::FindThinnest(const CrownDesign& design, int tooth) {
    const crowns::CutCrown cut = CutOf(design, tooth);
    xPolyData *const framework = design.Mesh(BlockoutSurface, design.BodyOf(tooth)), *const crown =
                                                                                         design.Mesh(Whole, tooth);
    // Nothing to measure: the result is Anywhere with an empty place, and not a thickness of 0,
    // which would look like a hole.
    if (!cut.whole || !cut.left || !framework || !crown) return {ml::rtree::Anywhere, {}};
    return crowns::FindThinnestLayer(cut, framework, crown);
}

std::unique_ptr<xReconstruction> Overpress::OverWaxup(const WorkflowTable::Designs& hosts) {
    return Open(WaxupTable(), hosts);
}

void Overpress::Register() {
    for (const WorkflowTable* const table : {&Table(), &WaxupTable()}) Guests::Register<CrownDesign>(*table);
}
