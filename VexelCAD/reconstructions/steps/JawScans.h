#pragma once

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// The first designs of a workflow that needs a scan of one jaw or of both, and nothing else.
template <class D>
Result<std::vector<D>> TakeJawScans(const WorkflowCase& material) {
    std::vector<D> start;
    for (const auto& [jaw, scan] :
         {std::pair(xDocument::Mandible, material.lowerJaw), std::pair(xDocument::Maxilla, material.upperJaw)}) {
        if (!scan) continue;
        D& design = start.emplace_back();
        design.jaw = jaw;
        design.meshes[{Roles::Model, 0}] = scan;
        for (const auto& [number, tooth] : material.teeth)
            if ((number < 30) == (jaw == xDocument::Maxilla)) design.teeth[number] = tooth;
    }
    if (start.empty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Mandible or maxilla model has to be selected.").toStdString());
    return start;
}

/// The same for one that makes something for each chosen tooth: only the jaws of those, each with the scan of the other
/// one in the role `antagonist`, if there is one.
template <class D>
Result<std::vector<D>> TakeToothScans(const WorkflowCase& material, const Role& antagonist) {
    std::vector<D> start;
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        D design;
        design.jaw = jaw;
        if constexpr (requires { design.material; }) design.material = material.production;
        if constexpr (requires { design.bottoms; })
            if (material.preSet) material.production.Hold(design.bottoms[0] = *material.preSet);
        const bool upper = jaw == xDocument::Maxilla;
        for (const auto& [number, tooth] : material.teeth)
            if ((number < 30) == upper) design.teeth[number] = tooth;
        if (design.teeth.empty()) continue;
        const MeshPtr scan = upper ? material.upperJaw : material.lowerJaw,
                      other = upper ? material.lowerJaw : material.upperJaw;
        if (!scan)
            return Fail(Failure::Kind::BadInput, QObject::tr("Tooth %1 needs a scan of its jaw. Choose one.")
                                                     .arg(ToothText(design.teeth.begin()->first))
                                                     .toStdString());
        design.meshes[{Roles::Model, 0}] = scan;
        if (other) design.meshes[{antagonist, 0}] = other;
        start.push_back(std::move(design));
    }
    return start;
}
