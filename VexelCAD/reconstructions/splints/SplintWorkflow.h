#pragma once

#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

/// Splints, which are worn between the jaws: a plate over the teeth of one jaw, or one for each, that the other jaw
/// bites on. An orthotic bite has the patient's own teeth on top, where the user has moved them. Designs are those of
/// dentures, and panels of setups take part.
namespace SplintWorkflow {

enum Step : int { Blockout = 0, Base = 1, Modelation = 2, Segmentation = 3, Placement = 4 };

/// The finished body.
inline constexpr Role Splint{"DentureBaseId", TCADObjectType{148}, "Bite Splint"};

extern const Workflow<DentureDesign> Table;
extern const Workflow<DentureDesign> OrthoticTable;

/// The first designs, one for each jaw with chosen teeth.
Result<std::vector<DentureDesign>> Begin(const WorkflowCase& material);

/// Where the scan of the other jaw is, from where it lies, while the articulator holds the bite open for a splint on
/// this one.
teeth::ToothPose OtherJawInBite(const xArticulatorLibrary* articulator, int jaw);

/// Takes off splints what reaches beyond the surface of their jaw, if it has one, and leaves a gap of `offset` mm.
/// Fails where too little would be left of a splint, which `thinnest` gets. `cut` counts those that changed.
Act<SetupDesign> CutAtSurface(std::function<MeshPtr(const SetupDesign&)> surface, float offset, float roundness,
                              std::shared_ptr<int> cut, std::shared_ptr<std::vector<ml::vec3f>> thinnest = {});
/// The same at the other jaw, where the articulator has it. A lower splint also gives way to an upper one. `jaws`: all
/// that there are.
Act<SetupDesign> CutOcclusal(const std::vector<SetupDesign>& jaws, float offset, float roundness,
                             std::shared_ptr<int> cut, std::shared_ptr<std::vector<ml::vec3f>> thinnest = {});

/// Takes off what was shaped into the splint's own jaw, and nearer to it than the gap.
Act<SetupDesign> CutApproximal(float gap, std::shared_ptr<int> cut);

/// What milling partners read beside the mesh, as XML.
QByteArray MakeInfo(const SetupDesign& design, const QString& meshFile);

/// Splints and connectors take part in the guides of dentures.
void ServeDentureGuides();
void Register();

}  // namespace SplintWorkflow
