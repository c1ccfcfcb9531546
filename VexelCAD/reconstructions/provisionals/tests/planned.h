#pragma once

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Teeth that are missing, a waxup of them, and a plan with an implant for each that isn't a pontic. `lies`: how the
/// patient does. `beside`: by which the implants miss the middles of their crowns, in mm.
inline WorkflowCase PlanImplants(const std::map<int, Tooth>& teeth, const teeth::ToothPose& lies = {},
                                 const ml::vec3d& beside = {}) {
    phantom::HeadOptions options;
    options.missing.clear();
    std::vector<int> rows[2];
    for (const auto& [tooth, kind] : teeth) {
        options.missing.push_back(tooth);
        rows[tooth < 30].push_back(tooth);
        if (kind.type != Tooth::Type::Pontic) options.implants.push_back(tooth);
    }
    const auto truth = phantom::Head(options).Truth().implants;
    options.implants.clear();  // their scan bodies aren't there yet
    const phantom::Head head(options);
    const auto turned = [&](xPolyDataPtr mesh) {
        xMeshLibrary::TransformPoints(mesh->GetPoints(), lies.Matrix().data(), false);
        mesh->PointsModified();
        return MeshPtr(std::move(mesh));
    };
    WorkflowCase material{"planned", teeth, nullptr, nullptr};
    for (const bool upper : {false, true}) {
        if (rows[upper].empty()) continue;
        (upper ? material.upperJaw : material.lowerJaw) =
            turned(MakeArch(head, {.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 100'000}));
        (upper && material.prosthesis ? material.upperProsthesis : material.prosthesis) =
            turned(ToMesh(head.Waxup({.teeth = rows[upper], .triangles = 40'000})));
    }
    for (const phantom::ImplantTruth& one : truth) {
        xMarkerRegistration& found = material.implants[one.fdi];
        found.implant = std::make_shared<xImplantLibraryEntry>();
        const ml::frame frame = ml::frame::upright(ml::vec3d(one.platform.data()) + beside, ml::vec3d(one.axis.data()));
        found.transform = lies * teeth::ToothPose{frame.x, frame.y, frame.z, frame.origin};
    }
    return material;
}
