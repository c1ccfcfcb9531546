#include "VexelCAD/reconstructions/models/ModelWorkflow.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"

using Roles::Model;

namespace {

Status MakeModel(ModelDesign& design, Job& job) {
    xPolyData* const scan = design.Mesh(Model);
    return xModelBuilder::CreateModel(scan, {}, ModelWorkflow::ShapeOf(design, scan), job)
        .map([&](xPolyDataPtr&& model) {
            design.Set(Model, 0, std::move(model));
            design.meshes[{ModelWorkflow::Blank, 0}] = design.meshes.at({Model, 0});
        });
}

}  // namespace

xModelBuilder::ModelShape ModelWorkflow::ShapeOf(const ModelDesign& design, xPolyData* scan) {
    return {.Height = design.height,
            .AdjustHeight = design.adjustHeight,
            .Shell = design.shell,
            .ShellThickness = design.shellThickness,
            .Drain = design.shell && design.drain,
            .DrainHeight = design.drainHeight,
            .DrainChannels = static_cast<int>(design.drainChannels),
            .Front = {0, -1, 0},
            .Grid = design.shell && design.grid,
            .Bars = {design.gridSquareSize, design.gridRotation, design.gridThickness, design.gridHeight},
            .Up = xModelBuilder::FindUp(scan)};
}

Status ModelWorkflow::NeedsScan(Design& design, Job&) {
    xPolyData* const scan = design.Mesh(Model);
    if (scan && scan->HasPointsPolys()) return {};
    return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
}

// clang-format off
const Workflow<ModelDesign> ModelWorkflow::Table =
    Workflow<ModelDesign>(5, "ModelReconstruction", QT_TR_NOOP("Model"), "MOpposingReconstructionsMap")
        .step(0, QT_TR_NOOP("Model Edit"), "ObjectEdit").shows({{Model, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsScan})
        .step(1, QT_TR_NOOP("Boundary Extrude"), "ModelShape").shows({{Model, 1}})
            .next(0, 2, QT_TR_NOOP("Next Step"), {NeedsScan, MakeModel})
        .step(2, QT_TR_NOOP("Add Text"), "ModelText").makes({Blank}).shows({{Model, 1}});
// clang-format on

Act<ModelDesign> ModelWorkflow::Engrave(const QString& text, const std::map<int, MeshPtr>& letters) {
    return [=](ModelDesign& design, Job& job) -> Status {
        design.text = text;
        const MeshPtr blank = design.meshes.at({Blank, 0});
        const auto own = letters.find(design.jaw);
        if (own == letters.end()) {
            design.meshes[{Model, 0}] = blank;
            return {};
        }
        xPolyDataPtr body = MakePolyData();
        body->DeepCopy(blank.get());
        return SolidChain(std::move(body), 1, job)
            .Subtract("Engrave Text", own->second.get())
            .Take()
            .map([&](xPolyDataPtr&& model) { design.Set(Model, 0, std::move(model)); });
    };
}

void ModelWorkflow::Register() {
    Workflows::Register<ModelDesign>(
        Table, "AnalogsModel",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation</ul>"),
        TakeJawScans<ModelDesign>);
}
