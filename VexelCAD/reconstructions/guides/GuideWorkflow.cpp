#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"

#include <vtkPoints.h>

#include "VexelCAD/document/xDocument.h"
#include "foundation/settings/xIni.h"

using Roles::Model;

namespace {

vtkSmartPointer<vtkPoints> Loop(const std::vector<ml::vec3f>& line) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (const ml::vec3f& p : line) points->InsertNextPoint(p.data());
    return points;
}

Status NeedsUndercut(GuideDesign& design, Job& job) {
    return design.Mesh(GuideWorkflow::Undercut) ? Status() : GuideWorkflow::MakeUndercut(design, job);
}

Result<std::vector<GuideDesign>> Begin(const WorkflowCase& material) {
    GuideDesign design;
    design.jaw = material.lowerJaw ? xDocument::Mandible : xDocument::Maxilla;
    const MeshPtr scan = material.lowerJaw ? material.lowerJaw : material.upperJaw;
    if (!scan)
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("A surgical guide is made on a scan of the jaw. Import one first.").toStdString());
    design.direction = {0, 0, material.lowerJaw ? 1. : -1.};
    // As they were set for the last guide.
    const auto last = [](const char* key, float& value) {
        value = static_cast<float>(ReadFloatSetting("Undercut", key, value));
    };
    last("Blockout_Offset", design.blockoutOffset);
    last("Retention", design.retention);
    last("Smooth_Diameter", design.smoothDiameter);
    design.meshes[{Model, 0}] = scan;
    return std::vector{design};
}

}  // namespace

// clang-format off
const Workflow<GuideDesign> GuideWorkflow::Table =
    Workflow<GuideDesign>(29, "GuideReconstruction", QT_TR_NOOP("Surgical Guide"))
        .step(0, QT_TR_NOOP("Undercut Generation"), "GuideUndercut").shows({{Model, 1}, {Undercut, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsUndercut})
        .step(1, QT_TR_NOOP("Guide Generation"), "GuideBody").makes({Guide}).shows({{Undercut, 1}, {Guide, 1}});
// clang-format on

Status GuideWorkflow::MakeUndercut(GuideDesign& design, Job& job) {
    const BlockoutShape shape{
        .Offset = design.blockoutOffset, .Retention = design.retention, .SmoothDiameter = design.smoothDiameter};
    return BlockOutUndercuts(design.Mesh(Model), design.direction, shape, job).map([&](xPolyDataPtr&& blocked) {
        design.Set(Undercut, 0, std::move(blocked));
    });
}

Act<GuideDesign> GuideWorkflow::MakeGuide(const Region& region, const GuideRecipe& recipe, const QString& plan) {
    return [=](GuideDesign& design, Job& job) -> Status {
        std::vector<vtkSmartPointer<vtkPoints>> kept;
        std::vector<vtkPoints*> openings;
        for (const auto& opening : region.Openings) openings.push_back(kept.emplace_back(Loop(opening)));
        return MakeSurgicalGuide(design.Mesh(Undercut), Loop(region.Outline), openings, recipe, job)
            .map([&](xPolyDataPtr&& guide) {
                design.Set(Guide, 0, std::move(guide));
                design.plan = plan;
            });
    };
}

Act<GuideDesign> GuideWorkflow::WorkInto(std::vector<GuideSupport> supports, std::vector<GuideText> texts,
                                         std::vector<SleeveIndex> indexes) {
    return [=](GuideDesign& design, Job& job) -> Status {
        xPolyData* const guide = design.Mesh(Guide);
        if (!guide) return Fail(Failure::Kind::NotFound, QObject::tr("Create the guide first.").toStdString());
        return FinishGuide(guide, supports, texts, indexes, job).map([&](xPolyDataPtr&& finished) {
            design.Set(Guide, 0, std::move(finished));
        });
    };
}

void GuideWorkflow::Register() {
    Workflows::Register<GuideDesign>(
        Table, "SurgicalGuide",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw<li>Implants or pins with sleeves in the plan</ul>"), Begin);
}
