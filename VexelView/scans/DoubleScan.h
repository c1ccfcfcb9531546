#pragma once

#include "VexelCAD/library/matching/MarkerMatch.h"
#include "VexelView/core/VolumeSource.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/ScanFit.h"

/// A prosthesis that was scanned twice: alone, and again on the patient. Its markers tell where it belongs.
namespace doublescan {

/// Reads the images of a folder.
using SeriesReader = std::function<Result<VolumeSource>(const QString& folder, Job& job)>;

struct Prosthesis {
    planmesh::Centred Surface;
    std::vector<ml::matching::Spot> Markers;  ///< in the surface's own millimetres
};
/// From the CT of the prosthesis alone.
Result<Prosthesis> Read(const TRawData& volume, Job& job);

/// Finds the markers in the patient's CT. The result leads from the surface's own millimetres to the patient's.
Result<scanfit::Fit> FitMarkers(const std::vector<ml::matching::Spot>& markers, const TRawData& volume);

}  // namespace doublescan
