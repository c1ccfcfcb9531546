#pragma once

#include "VexelView/items/TItem3DCollection.h"
#include "stllib/chooser/ImplantChoice.h"

class STLLibraryManager;

/// What a plan keeps of the library's entries, with their meshes. An entry without a mesh fails: a plan must show what
/// will stand in the patient. `name` becomes the item's name; a tooth as a rule.
namespace library {

Result<TImplantInfo> implantInfo(STLLibraryManager& manager, const stllib::ImplantTree& implant, const QString& name);
Result<TItem3DCollection::PartInfos> partInfos(STLLibraryManager& manager, const stllib::ImplantChoice& choice);
Result<TPinInfo> pinInfo(STLLibraryManager& manager, const stllib::STLPin& pin);
/// Sleeves and analogs have dimensions, so they can do without a mesh.
TSleeveInfo sleeveInfo(STLLibraryManager& manager, const stllib::STLSleeve& sleeve);
TModelInfo modelInfo(const stllib::STLExtrusion& analog);  ///< its dimensions only
TModelInfo modelInfo(STLLibraryManager& manager, const stllib::STLExtrusion& analog);

/// The mesh of an implant from a project, as it was planned, also when the library has another one now or none.
ItemMeshPtr plannedMesh(STLLibraryManager& manager, const TImplantInfo& info);

stllib::ImplantName nameOf(const TImplantInfo& info);

}  // namespace library
