#pragma once

#include "VexelCAD/io/teeth/xTeethLibrary.h"
#include "VexelCAD/library/teeth/NeckLine.h"
#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/library/teeth/TeethMarks.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"
#include "VexelCAD/reconstructions/steps/Gingiva.h"

/// The GUIDs of the libraries that teeth were taken from.
struct ToothSources : std::map<int, QString> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// The teeth of one jaw, each a body of its own.
struct SetupDesign : Design, TeethMarks {
    ml::vec3d up;              ///< out of the gum
    TBlockoutParams blockout;  ///< in workflows that have the step
    TGingivaParams gingiva;    ///< the same
    ToothSources sources;
    std::vector<teeth::NeckPlace> necks;   ///< as they were drawn
    std::vector<ToothMarker> formerNecks;  ///< where the gum ended on them, while they are changed
    std::vector<ToothMarker> directions;   ///< in which teeth come off, where the user chose them
    ml::vec3d mirrorPlace, mirrorNormal;   ///< across which a library gets its other side; the normal leads there
    int joined = 0;                        ///< tells the merged teeth of a mock-up as they were made
    int grown = 0;                         ///< and the gum around them
    QString remarks;                       ///< what didn't become as it was asked for, a line each
    teeth::ToothPose mandible;             ///< where a diagnosis of the jaw joint has brought it, from the first bite

    /// Reference planes and lines are counted.
    QString PlaceOf(const Part& part) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("Up", &SetupDesign::up);
        field("ToothMarkers", &SetupDesign::markers);
        field("BlockoutReconstruction", &SetupDesign::blockout);
        field("Denture", &SetupDesign::gingiva);
        field("WaitingMarkers", &SetupDesign::waiting);
        field("HiddenMarkers", &SetupDesign::hidden);
        field("LandmarkControlPoints", &SetupDesign::guides);
        field("ToothLibraries", &SetupDesign::sources);
        field("GingivalAttachments", &SetupDesign::necks);
        field("ReplaceGingivalAttachments", &SetupDesign::formerNecks);
        field("InsertDirections", &SetupDesign::directions);
        field("MirrorPlace", &SetupDesign::mirrorPlace);
        field("MirrorNormal", &SetupDesign::mirrorNormal);
        field("MergedTeethMade", &SetupDesign::joined);
        field("DentureBaseMade", &SetupDesign::grown);
        field("Remarks", &SetupDesign::remarks);
        field("MandiblePosition", &SetupDesign::mandible);
    }
};

/// Arranges teeth along the arches: those of a library, and those that were separated from the scans.
namespace SetupWorkflow {

enum Step : int { Arrange = 0, Markers = 3, Segmentation = 6, CtTeeth = 20 };

inline constexpr Role Body{"ToothId", TCADObjectType::Crown, "Tooth"};
/// The scan, or what is left of it without its teeth.
inline constexpr Role Gum{"SetupGingivaId", TCADObjectType{197}, "Gingiva"};

/// Teeth that are in the plan already.
inline constexpr Role Planned{"PlannedToothId", TCADObjectType::Crown, "Tooth"};
/// The scan of the other jaw, where new teeth have to stay out.
inline constexpr Role OtherJaw{"ModelAntagonistId", TCADObjectType::ModelAntagonist, "Model Antagonist"};
/// They guide the eye. Numbered from 1.
inline constexpr Role ReferencePlane{"ReferencePlaneId", TCADObjectType{199}, "Reference Plane"};
inline constexpr Role ReferenceLine{"ReferenceLineId", TCADObjectType{213}, "Reference Line"};

extern const Workflow<SetupDesign> Table;

/// The first designs, with what the plan has of teeth and markers.
Result<std::vector<SetupDesign>> Begin(const WorkflowCase& material);
/// Out of the gum, as the scan of the jaw shows it.
ml::vec3d FindUp(const Design& design);
/// The scan is the gum under the new teeth.
Status KeepScan(SetupDesign& design, Job& job);
/// What stands in a jaw with these markers: teeth of the plan, and library teeth where others are missing.
Status StandMarked(SetupDesign& design, Job& job);

using LibraryTeeth = std::map<int, std::shared_ptr<const teeth::LibraryTooth>>;  ///< by their numbers

/// Separates teeth of the scans, in place of a step.
std::unique_ptr<xReconstruction> OpenSegmentation(const std::vector<SetupDesign>& hosts);
/// What it has separated in a jaw.
Status TakeOwnTeeth(SetupDesign& design, Job& job);

/// A jaw whose wanted teeth have no markers follows those of the other one.
Act<SetupDesign> SetMarkers(int jaw, TeethMarks marks);
/// Stands these into the arch, in place of those with the same numbers. `library`: the GUID, if they come from a chosen
/// one.
Act<SetupDesign> PlaceTeeth(LibraryTeeth teeth, QString library = {});
Act<SetupDesign> DeleteTeeth(std::vector<int> teeth);
/// Between the sides of one jaw. Fails when its teeth don't tell.
Result<teeth::Midline> FindMidline(const SetupDesign& design);
/// The teeth of one side become mirror images of the others'.
Act<SetupDesign> MirrorTeeth(int jaw, bool fromRight, const teeth::Midline& plane);

/// Where the gum begins on a tooth that stands in the setup.
struct NeckLine {
    int tooth;
    teeth::ToothPose stands;  ///< not scaled; its origin is the tooth's middle
    std::vector<ml::vec3f> points;
};
std::vector<NeckLine> FindNeckLines(const SetupDesign& design);
Act<SetupDesign> SetNeckLines(int jaw, std::map<int, std::vector<ml::vec3f>> lines);

// While teeth with gum around them are changed. `before`: the role that has them as they stood.
/// Whether another tooth stands in its place.
bool IsReplaced(const SetupDesign& design, const Role& before, int tooth);
std::function<bool(const SetupDesign&)> HasReplaced(const Role& before);
Status RememberNecks(SetupDesign& design, Job& job);
/// Their gum ends on the new teeth where it ended on the old ones.
Act<SetupDesign> KeepNecks(const Role& before);

/// Parts the teeth of both jaws where they cut into each other. `jaws`: all that there are. `cut` gets their names.
Act<SetupDesign> CutOcclusion(const std::vector<SetupDesign>& jaws, float offset, float roundness,
                              std::shared_ptr<QStringList> cut);

/// Parts neighbours of the jaw by a flat gap where they come nearer to each other. `cut` gets the pairs, `refused`
/// those that no plane parts.
Act<SetupDesign> CutInterdental(int jaw, float offset, float roundness, std::shared_ptr<QStringList> cut,
                                std::shared_ptr<QStringList> refused);

/// Takes off bodies what reaches beyond the surface of their jaw, if it has one, and leaves a gap of `offset` mm. `cut`
/// counts those that changed.
Act<SetupDesign> CutAtSurface(const Role& bodies, std::function<MeshPtr(const SetupDesign&)> surface, float offset,
                              float roundness, std::shared_ptr<int> cut);

/// The plane that fits best through places on the patient, as large as a jaw. Fails when they lie in a line.
Result<xPolyDataPtr> MakeReferencePlane(const std::vector<ml::vec3d>& places);
Act<SetupDesign> AddReferencePlane(int jaw, std::vector<ml::vec3d> places);
/// A rod between the first and the last of them.
Act<SetupDesign> AddReferenceLine(int jaw, std::vector<ml::vec3d> places);
/// `kind`: ReferencePlane or ReferenceLine.
Act<SetupDesign> DuplicateLastReference(int jaw, const Role& kind);
Act<SetupDesign> RemoveLastReference(int jaw, const Role& kind);
Act<SetupDesign> RemoveAllReferences(int jaw, const Role& kind);
/// The number of the last one; 0: there is none.
int LastReference(const SetupDesign& design, const Role& kind);

/// Which side a library of the patient's own teeth is made of: true for the right one. Fails when no quadrant has
/// enough of them.
Result<bool> FindFullerSide(std::span<const int> teeth);

/// The fuller side of a setup and its mirror image, as a library of the patient's own teeth. Teeth of the other side
/// that are mirror images already keep their places. Fails when no quadrant has enough of them.
struct OwnLibrary {
    xTeethLibrary library;
    LibraryTeeth teeth;  ///< what its files are written from
};
Result<OwnLibrary> MakeTeethLibrary(const std::vector<SetupDesign>& designs, Job& job = Job::Silent());

void Register();

}  // namespace SetupWorkflow
