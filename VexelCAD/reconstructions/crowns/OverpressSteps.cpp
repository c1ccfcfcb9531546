#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

using CrownWorkflow::Bottom;
using CrownWorkflow::ShrinkBase;
using CrownWorkflow::Whole;
using Roles::Model;

namespace {

constexpr int StandsIn = 21;  ///< the step of the crowns' workflow

std::vector<int> Frameworks(const CrownDesign& design) {
    std::vector<int> bodies;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Overpress::Framework) bodies.push_back(part.second);
    return bodies;
}

Status NeedBlockout(CrownDesign& design, Job& job) {
    for (const int body : Frameworks(design))
        if (!design.Mesh(Overpress::BlockoutSurface, body)) {
            const TMilledBottomParams params = design.BottomOf(0);
            return Overpress::MakeBlockout(params.Offset, params.UndercutUpTo)(design, job);
        }
    return {};
}

/// The crowns as they were before they were cut back.
Status CloseCrowns(CrownDesign& design, Job& job) {
    return MakeForEach(design.Restored(), design, Whole, [&](int tooth) -> Result<xPolyDataPtr> {
        xPolyData* const outside = design.Mesh(ShrinkBase, tooth);
        if (!outside) return Fail(Failure::Kind::NotFound, QObject::tr("The crown is missing.").toStdString());
        if (!design.Mesh(Bottom, tooth)) {  // a pontic is closed already
            xPolyDataPtr copy = MakePolyData();
            xMeshLibrary::CopyMesh(outside, copy.get(), false, false);
            return copy;
        }
        return crowns::FinishCrown(outside, design.Mesh(Bottom, tooth), design.DirectionOf(tooth),
                                   design.BottomOf(tooth).MinimalThickness, job, design.seat)
            .map([](crowns::FinishedCrown&& made) { return std::move(made.body); });
    });
}

Status CutLayers(CrownDesign& design, Job& job) {
    design.remarks.clear();
    return MakeForEach(Frameworks(design), design, CrownWorkflow::Finished, [&](int body) -> Result<xPolyDataPtr> {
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
const Workflow<CrownDesign>& Table() {
    static const auto table =
        Workflow<CrownDesign>(21, "OverpressReconstruction", QT_TR_NOOP("Overpress"), "OverpressOpposingReconstructionsMap")
            .step(Overpress::Blockout, QT_TR_NOOP("Blockout"), "OverpressBlockout")
                .makes({Model, Bottom, ShrinkBase, Overpress::Framework, Overpress::BlockoutSurface})
                .shows({{Model, 1}, {Overpress::Framework, 1}, {Overpress::BlockoutSurface, 0.5}})
                .next(0, Overpress::Modelation, QT_TR_NOOP("Next Step"), {NeedBlockout, CloseCrowns})
            .step(Overpress::Modelation, QT_TR_NOOP("Modelation"), "OverpressShape").makes({Whole})
                .shows({{Model, 1}, {Overpress::BlockoutSurface, 1}, {Whole, 0.5}})
                .next(0, Overpress::Finished, QT_TR_NOOP("Next Step"), {CutLayers})
            .step(Overpress::Finished, QT_TR_NOOP("Free Form Modeling"), "CrownFinish").makes({CrownWorkflow::Finished})
                .shows({{Model, 1}, {Overpress::Framework, 1}, {CrownWorkflow::Finished, 1}});
    return table;
}
// clang-format on

CrownDesign Start(const CrownDesign& host) {
    CrownDesign design = host;
    design.step = Overpress::Blockout;
    design.guest = nullptr;
    design.used.clear();
    design.meshes.clear();
    design.thinnest.clear();
    design.bottoms[0] = {.Offset = 0.03f, .UndercutUpTo = 0};
    for (const auto& [part, mesh] : host.meshes)
        if (part.first == CrownWorkflow::Finished)
            design.meshes[{Overpress::Framework, part.second}] = mesh;
        else if (part.first == Model || part.first == Bottom || part.first == ShrinkBase)
            design.meshes[part] = mesh;
    return design;
}

std::unique_ptr<xReconstruction> Open(const std::vector<CrownDesign>& hosts) {
    auto layer = std::make_unique<Reconstruction<CrownDesign>>(Table());
    layer->SetId(xDocument::GetInstance()->GetFirstAvailableReconstructionId());
    std::vector<CrownDesign> start;
    for (const CrownDesign& host : hosts) start.push_back(Start(host));
    layer->Begin(start);
    return layer;
}

}  // namespace

Act<CrownDesign> Overpress::MakeBlockout(float gap, float retention) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const Status made = MakeForEach(Frameworks(design), design, BlockoutSurface, [&](int body) {
            ml::vec3f direction;
            for (const int tooth : design.TeethOf(body)) direction += design.DirectionOf(tooth);
            return BlockOutUndercuts(design.Mesh(Framework, body), ml::vec3d(ml::normalized(direction)),
                                     {.Offset = gap, .Retention = retention, .SmoothDiameter = 0, .Spacing = 0.1f},
                                     job);
        });
        if (made) design.bottoms[0].Offset = gap, design.bottoms[0].UndercutUpTo = retention;
        return made;
    };
}

void Overpress::Register() {
    DocumentClasses::RegisterReconstruction(Table().element,
                                            [] { return std::make_unique<Reconstruction<CrownDesign>>(Table()); });
}

void CrownWorkflow::AddOverpressSteps(Workflow<CrownDesign>& table) {
    for (const int cut : {ShrunkCrowns, ShrunkBridge}) table.from(cut).next(1, StandsIn, QT_TR_NOOP("Overpress"));
    table.step(StandsIn, QT_TR_NOOP("Overpress"), "").shows({}).guest(Open);
}
