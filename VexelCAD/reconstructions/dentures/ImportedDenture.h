#pragma once

#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/dentures/ImportedFiles.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

/// The denture that another program has written into a folder: for each jaw a solid base, and its teeth apart. It lies
/// upright around the origin, as nothing tells where it belongs in the patient. Fails when there is nothing whole.
Result<WorkflowCase> ImportDenture(const QString& folder, Job& job);

/// What else is known of a base that was just imported.
struct DentureOrigin {
    ImportedFiles files;
    teeth::ToothPose placed;                        ///< from where it lay in the other program
    std::map<int, std::vector<ml::vec3f>> pockets;  ///< where it ends on its teeth, as it lies now
    QString library;                                ///< the GUID of that of its teeth; empty: not known
};
/// As long as the mesh lives.
DentureOrigin& OriginOf(const MeshPtr& base);
