#pragma once

#include "VexelCAD/io/teeth/xTeethLibrary.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// Where the middle of a tooth's edge or chewing surface is, or is to be.
struct ToothMarker {
    int tooth = 0;  ///< 11 to 48
    ml::vec3f place;
    bool operator==(const ToothMarker&) const = default;
};

/// The teeth of one jaw, each a body of its own.
struct SetupDesign : Design {
    ml::vec3d up;  ///< out of the gum
    std::vector<ToothMarker> markers;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("Up", &SetupDesign::up);
        field("ToothMarkers", &SetupDesign::markers);
    }
};

/// Arranges teeth along the arches: those of a library, and those that were separated from the scans.
namespace SetupWorkflow {

enum Step : int { Arrange = 0, Markers = 3, Segmentation = 6 };

inline constexpr Role Body{"ToothId", TCADObjectType::Crown, "Tooth"};
/// The scan, or what is left of it without its teeth.
inline constexpr Role Gum{"SetupGingivaId", TCADObjectType{197}, "Gingiva"};

extern const Workflow<SetupDesign> Table;

using LibraryTeeth = std::map<int, std::shared_ptr<const teeth::LibraryTooth>>;  ///< by their numbers

Act<SetupDesign> SetMarkers(int jaw, std::vector<ToothMarker> markers);
/// Stands these into the arch, in place of those with the same numbers.
Act<SetupDesign> PlaceTeeth(LibraryTeeth teeth);
Act<SetupDesign> DeleteTeeth(std::vector<int> teeth);
/// The teeth of one side become mirror images of the others'.
Act<SetupDesign> MirrorTeeth(bool fromRight);

/// The fuller side of a setup and its mirror image, as a library of the patient's own teeth. Fails when no quadrant has
/// enough of them.
struct OwnLibrary {
    xTeethLibrary library;
    LibraryTeeth teeth;  ///< what its files are written from
};
Result<OwnLibrary> MakeTeethLibrary(const std::vector<SetupDesign>& designs, Job& job = Job::Silent());

void Register();

}  // namespace SetupWorkflow
