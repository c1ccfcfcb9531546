#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// A printed model of the jaw as it is, with holes for the pins and for analogs.
namespace PinHoleModel {

inline constexpr Role ToothModel{"ToothModelId", TCADObjectType{219}, "Tooth Model"};

/// What it is made of, as the user chose.
inline constexpr Role Scan{"PinHoleModelBaseId", Roles::Model.type, "Pin Hole Model"};
Act<StackedGuideDesign> SetScan(const MeshPtr& scan);

/// The workflow for models, on that.
std::unique_ptr<xReconstruction> Open(const std::vector<StackedGuideDesign>& hosts);
/// What that has made, with the holes.
Status Take(StackedGuideDesign& design, Job& job);

}  // namespace PinHoleModel
