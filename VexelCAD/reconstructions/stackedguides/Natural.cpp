/*
 * Makes the scallop guide, which rests on the natural anatomy, in steps that build on each other:
 * anatomy, blockout, shell, guide and at last its rim with connectors. Each step reads the meshes
 * of earlier ones from the design by role and puts its own result there, so they have to run in
 * this order. The guide ends at the same middle line as the other guides.
 */
#include "VexelCAD/reconstructions/stackedguides/Natural.h"

#include "VexelCAD/library/stackedguides/Bridges.h"
#include "VexelCAD/library/stackedguides/GuideEnds.h"
#include "VexelCAD/library/stackedguides/NaturalGuides.h"
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using Roles::BlockoutSurface;
using Roles::Model;

namespace StackedGuideWorkflow {

// Without a scan of its own the anatomy shares the model's mesh. One that is already there stays,
// but the direction is set on each call, so it follows the levels.
Status CreateNaturalAnatomy(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(NaturalAnatomy)) design.meshes[{NaturalAnatomy, 0}] = design.Shared(Model);
    design.naturalBlockout.UndercutDir = LevelsOf(design).Reduction.z;  // the way on which the guide comes off
    return {};
}

Act<StackedGuideDesign> SetNaturalAnatomy(const MeshPtr& scan) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // The area was marked on the scan before, and the blockout was made from it; neither fits
        // the new one.
        design.naturalBlockout.CustomOffsetArea.clear();
        design.meshes[{NaturalAnatomy, 0}] = scan;
        design.meshes.erase({NaturalBlockout, 0});
        return {};
    };
}

Status BlockOutNatural(StackedGuideDesign& design, const Act<StackedGuideDesign>& act, Job& job) {
    return BlockOutOther(design, &StackedGuideDesign::naturalBlockout, NaturalAnatomy, NaturalBlockout, act, job);
}

Status CreateNaturalShell(StackedGuideDesign& design, Job& job) {
    // Growing starts from the blockout, so that has to be there first.
    if (Status made = BlockOutNatural(design, Blockout::Need<StackedGuideDesign>, job); !made) return made;
    auto shell = stacked::Grow(design.Mesh(NaturalBlockout), design.naturalBlockout.MinimalThickness, job);
    if (!shell) return tl::unexpected(shell.error());
    design.Set(NaturalShell, 0, std::move(*shell));
    return {};
}

Status CreateScallopGuide(StackedGuideDesign& design, Job& job) {
    xPolyDataPtr shell = MakePolyData();
    // CutEnds takes over the mesh that it is given. With a copy the shell in the design stays
    // whole, and the guide can be made again with other ends.
    shell->ShallowCopy(design.Mesh(NaturalShell));
    const auto ended = stacked::CutEnds(std::move(shell), Scallop.name, MiddleOf(design), LevelsOf(design), job);
    if (!ended) return tl::unexpected(ended.error());
    auto guide = stacked::MakeScallopGuide(ended->get(), design.Mesh(NaturalBlockout), design.Mesh(Prosthesis),
                                           LevelsOf(design), job);
    if (!guide) return tl::unexpected(guide.error());
    design.Set(Scallop, 0, std::move(*guide));
    return {};
}

Status ShowScallopPlane(StackedGuideDesign& design, Job&) {
    design.Set(ScallopPlane, 0, RaisedPlane(design, LevelsOf(design).Platform));
    return {};
}

Status AttachScallopOutline(StackedGuideDesign& design, Job& job) {
    // Three points are refused, four are enough. This comes first, before anything is computed.
    if (design.outline.size() < 4)
        return Fail(Failure::Kind::BadInput, QObject::tr("Scallop outline curve has to be defined.").toStdString());
    const stacked::GuideLevels levels = LevelsOf(design);
    xPolyData* const jaw = design.Mesh(NaturalBlockout);
    auto whole = stacked::AddRim(design.Mesh(Scallop), design.outline, jaw, levels, job);
    if (!whole) return tl::unexpected(whole.error());
    // The connectors are placed before the guide is stored, so if that fails, no guide with a rim
    // but without connectors is put into the design.
    const auto connectors = PlaceAll(design);
    if (!connectors) return tl::unexpected(connectors.error());
    whole = stacked::JoinConnectors(std::move(*whole), Scallop.name, *connectors, levels.Platform, jaw, levels, job);
    if (!whole) return tl::unexpected(whole.error());
    // Has to come before Join, which is told only the piece and finds its mesh in the design.
    design.Set(Scallop, 0, std::move(*whole));
    return Join(design, PieceOf(Scallop), {}, job);
}

}  // namespace StackedGuideWorkflow
