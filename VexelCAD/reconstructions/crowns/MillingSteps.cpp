/*
 * Mills finished bodies along curves and records what became of each. CopyBodies comes before the
 * first cut, and MillAlong then replaces the bodies one by one, so that later cuts start from
 * earlier results. The curves of successful cuts gather in the design under their body.
 */
#include "VexelCAD/reconstructions/crowns/MillingSteps.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/reconstructions/crowns/Attachments.h"

using namespace CrownWorkflow;
using Roles::Model;

Status CrownWorkflow::FindMillingDirection(CrownDesign& design, Job&) {
    if (length(design.millingDirection) > 0) return {};
    ml::vec3f sum;
    for (const auto& [tooth, line] : design.margins) sum += line.direction;
    // Directions that point against each other can add up to almost nothing, which can't be
    // normalized. The jaw decides then: down for the upper one, up for the other.
    design.millingDirection =
        length(sum) > 1e-6f ? normalized(sum) : ml::vec3f(0, 0, design.jaw == xDocument::Maxilla ? -1.f : 1.f);
    return {};
}

Status CrownWorkflow::CopyBodies(CrownDesign& design, Job&) {
    design.milled.clear();
    design.attached.clear();
    for (auto& [part, mesh] : design.meshes)
        if (part.first == Finished) {
            xPolyDataPtr copy = MakePolyData();
            xMeshLibrary::CopyMesh(mesh.get(), copy.get(), false, false);
            mesh = MeshPtr(std::move(copy));
        }
    return {};
}

Act<CrownDesign> CrownWorkflow::SetMillingDirection(const ml::vec3f& direction) {
    return [=](CrownDesign& design, Job&) -> Status {
        design.millingDirection = normalized(direction);
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::MillAlong(int jaw, const milling::path& way, const TMillingSubtractorParams& tool,
                                          std::shared_ptr<MillingReport> report) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        const xPolyDataPtr surface = milling::MakeSurface(way, tool);
        vtkNew<vtkMatrix4x4> here;
        for (auto& [part, mesh] : design.meshes) {
            if (!(part.first == Finished)) continue;
            const std::vector<int> teeth = design.TeethOf(part.second);
            auto milled = milling::Subtract(mesh.get(), way, tool, design.InsideOf(teeth).get(), job);
            if (job.IsCancelled()) return Cancelled();
            // An error is reported and the body stays, while an empty result means that it isn't
            // changed and isn't listed.
            if (!milled) {
                report->refused << TeethName(teeth);
            } else if (*milled) {
                mesh = MeshPtr(std::move((*milled)->body));
                report->cut << TeethName(teeth);
                if (!(*milled)->isRounded) report->sharp << TeethName(teeth);
                MillingCurves& curves = design.milled[part.second];
                curves.points.insert(curves.points.end(), way.curve.begin(), way.curve.end());
                // Each entry is the index behind the last point of its curve. Two curves of 40
                // points give 40 and 80, so the second covers points 40 to 79.
                curves.ends.push_back(static_cast<int>(curves.points.size()));
            }
        }
        // The shells are compared with the tool's surface where both lie, as a new matrix is the
        // identity. With no cut reported, no wall can have become thinner.
        for (const auto& [part, shell] : design.meshes)
            if (part.first == MinimalThickness && !report->cut.isEmpty() &&
                xMeshLibrary::AreColliding(surface.get(), here, shell.get()))
                report->thinned << ToothText(part.second);
        return {};
    };
}
