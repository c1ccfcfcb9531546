#pragma once

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

/// Tries a smile out before anything is prepared: teeth are laid out over those of the scan, joined and modelled. They
/// become a thin body that is put over the patient's own teeth, or part of a printable model of the jaw.
namespace MockupWorkflow {

enum Step : int { Blockout = 0, Landmarks = 1, Placement = 2, Modelation = 6, Anatomy = 7, ModelShape = 9, Model = 10 };

/// Teeth that a setup in the same project has arranged. No crowns, so that nobody takes them for those of the mock-up.
inline constexpr Role SetUp{"SmileSetupToothId", TCADObjectType::Generic, "Tooth"};
/// All teeth of a jaw, and what joins them.
inline constexpr Role Merged{"MockupMergedCrownId", TCADObjectType::Crown, "Merged Teeth"};
/// The same without what the jaw fills. It lifts off the teeth.
inline constexpr Role Overlay{"DigitalWaxupId", TCADObjectType::Crown, "Mock-up"};
/// The jaw's model with the new teeth on it.
inline constexpr Role PrintedModel{"MockupModelId", TCADObjectType::Model, "Mock-up Model"};

extern const Workflow<SetupDesign> Table;

/// Copies of the teeth of the last setup in the project that has any in that jaw, or of the one with that number.
std::map<int, MeshPtr> FindSetupTeeth(int jaw, std::optional<int> setup = {});
/// Those that have teeth, the last one first.
std::vector<const xReconstruction*> FindSetups();

/// Teeth with that role, as they are.
Act<SetupDesign> StandTeeth(const Role& from);
/// Library teeth where they are marked, also where the plan has some.
Status StandLibrary(SetupDesign& design, Job& job);
/// Whether a jaw has anything with that role.
std::function<bool(const SetupDesign&)> Has(const Role& role);

/// In the order of the arch.
std::vector<int> TeethOf(const SetupDesign& design);

/// Takes off what reaches into the scan of the other jaw, and leaves a gap of `offset` mm. `jaws` counts those that were
/// cut.
Act<SetupDesign> CutOcclusal(float offset, float roundness, std::shared_ptr<int> jaws);

/// What the program of a milling partner reads beside the mesh of the mock-up, as XML: its teeth, and where it ends on
/// the patient's own.
QByteArray MakeInfo(const SetupDesign& design, const QString& meshFile);

void Register();

}  // namespace MockupWorkflow
