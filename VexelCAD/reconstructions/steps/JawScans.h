#pragma once

#include "VexelCAD/document/xDocument.h"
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
