#pragma once

#include "VexelCAD/library/grafts/BoneGraft.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

class xMeshLabel;

struct GraftDesign : Design, GraftShape, GraftMarks {
    int base = -1;  ///< the user's object that it lies on, of which the design has a copy; below 0: of a host's bone
    QString baseName;
    /// A grid lies on up to two objects, whose undercuts are filled.
    std::vector<int> merged;
    ml::vec3d up;
    TBlockoutParams blockout;

    QString NameOf(const Part& part) const;
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("BaseId", &GraftDesign::base);
        field("BaseName", &GraftDesign::baseName);
        field("MergedObjects", &GraftDesign::merged);
        field("UpDirection", &GraftDesign::up);
        field("BlockoutParams", &GraftDesign::blockout);
        field("Offset", &GraftDesign::Offset);
        field("MaxThickness", &GraftDesign::MaxThickness);
        field("PerimeterThickness", &GraftDesign::PerimeterThickness);
        field("Smoothness", &GraftDesign::Smoothness);
        field("ProtectBottom", &GraftDesign::ProtectBottom);
        field("SelectedAreaScalars", &GraftDesign::SelectedArea);
        field("ContourControlPts", &GraftDesign::ContourControlPts);
        field("MeshPattern", &GraftDesign::Pattern);
    }
};

/// A body that lies on the surface of another one: a bone graft, or anything in the sandbox.
namespace GraftWorkflow {

inline constexpr Role Base{"BaseMeshId", TCADObjectType::Generic, "Bone"};
/// The same part of a design under four names.
inline constexpr Role Graft{"GraftId", TCADObjectType{87}, "Bone Graft"};
inline constexpr Role Grid{"GraftId", TCADObjectType{242}, "Bone Grid"};
inline constexpr Role Volume{"GraftId", TCADObjectType{165}, "Custom Volume"};
inline constexpr Role Guide{"GraftId", TCADObjectType{165}, "RidoDid Guide"};

extern const Workflow<GraftDesign> Table;
/// On one of the bones that there are, as the step of another workflow.
std::unique_ptr<xReconstruction> Open();
/// For what holds a graft in its place. It begins with the step MergeObjects.
inline constexpr int MergeObjects = 2;
const Workflow<GraftDesign>& GridTable();
/// For the sandbox.
const Workflow<GraftDesign>& VolumeTable();
std::unique_ptr<xReconstruction> OpenVolume();
/// For guides over bones that are sawn.
const Workflow<GraftDesign>& GuideTable();
/// Either of them on a bone that another workflow has.
std::unique_ptr<xReconstruction> OpenOn(const Workflow<GraftDesign>& table, const MeshPtr& bone, const QString& name,
                                        int jaw);

/// What was marked on the one before goes, with the graft.
Act<GraftDesign> SetBase(const xMeshLabel& object);
/// What a grid lies on, as one body. Its blockout has to be made anew.
Act<GraftDesign> Merge(const std::vector<const xMeshLabel*>& objects);
/// Before the graft is made, so that undoing that leaves it.
Act<GraftDesign> Mark(const GraftShape& shape, const GraftMarks& marks);
/// Over areas of the base's surface, as Graft or Volume.
Act<GraftDesign> Make(const Role& role, const std::vector<MeshPtr>& areas, const std::vector<GraftHole>& holes);
Status Remove(GraftDesign& design, Job& job);

void Register();

}  // namespace GraftWorkflow
