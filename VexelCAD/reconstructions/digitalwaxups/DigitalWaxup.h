#pragma once

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

/// New teeth on a scan, and gum around them where the patient lacks it. What a jaw gets becomes one closed body, which
/// other workflows take as they take the scan of a waxup. Mock-ups go the same steps.
namespace DigitalWaxup {

enum Step : int {
    Blockout = 0,
    Landmarks = 1,
    Placement = 2,
    GingivaBase = 3,
    InsertDirection = 4,
    GingivalAttachment = 5,
    Modelation = 6,
    Anatomy = 7,
    ModelSetup = 8,
    ModelShape = 9,
    Model = 10,
    Segmentation = 14
};

/// Teeth that a setup in the same project has arranged. No crowns, so that nobody takes them for those of the waxup.
inline constexpr Role SetUp{"SmileSetupToothId", TCADObjectType::Generic, "Tooth"};
/// All teeth of a jaw, and what joins them.
inline constexpr Role Merged{"MockupMergedCrownId", TCADObjectType::Crown, "Merged Teeth"};
/// Gum within the contours that the user has drawn. Once the teeth's necks are set it rises to them.
inline constexpr Role DentureBase{"DentureBaseId", TCADObjectType{20}, "Denture Base"};
/// The finished body, without what the jaw fills.
inline constexpr Role Waxup{"DigitalWaxupId", TCADObjectType::Crown, "Digital Waxup"};
/// The jaw's model with the new teeth on it.
inline constexpr Role PrintedModel{"MockupModelId", TCADObjectType::Model, "Mock-up Model"};

extern const Workflow<SetupDesign> Table;
/// The same steps for another workflow, which may call the finished body otherwise.
Workflow<SetupDesign> MakeTable(int type, const char* element, const char* name, const char* jaws,
                                const Role& finished);
/// The first designs.
Result<std::vector<SetupDesign>> Begin(const WorkflowCase& material);

/// Stands in for a step of another workflow: for the teeth of each host, on its scan. The user can go on from the
/// finished waxup.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);
/// With only those steps that the host needs, from the landmarks on. `remarks`: what the user has to know when he
/// places the teeth. `standing`: those whose place the host knows; the user may take them as if they were in the plan.
std::unique_ptr<xReconstruction> OpenPart(const WorkflowTable& steps, const WorkflowTable::Designs& hosts,
                                          const QString& remarks = {}, const std::map<int, MeshPtr>& standing = {});
/// The same for Workflow<D>::guest.
template <class D>
std::unique_ptr<xReconstruction> OpenFor(const std::vector<D>& hosts) {
    WorkflowTable::Designs designs;
    for (const D& host : hosts) designs.push_back(std::make_shared<D>(host));
    return Open(designs);
}
/// For acts on the way on: what the guest has made for the host's jaw, as one closed mesh. Null when that is nothing.
xPolyDataPtr TakeWaxup(const Design& host);
/// The finished body without the room that it leaves for the jaw, so that crowns can be made of it: they get their own
/// insides. Null when there is none.
xPolyDataPtr TakeOutside(const SetupDesign& design);

/// Copies of the teeth of the last setup or mock-up in the project that has any in that jaw, or of the one with that
/// number.
std::map<int, MeshPtr> FindSetupTeeth(int jaw, std::optional<int> setup = {});
/// Those that are there when a work begins, of the plan and of the setup, for the teeth of the design.
void KeepStanding(Design& design, const WorkflowCase& material);
/// Those that have teeth, the last one first. In mock-ups these may have been changed since.
std::vector<const xReconstruction*> FindSetups(bool withMockups = false);
/// Mock-ups of smiles, as projects number them.
inline constexpr int SmileMockup = 45;

/// Teeth with that role, as they are.
Act<SetupDesign> StandTeeth(const Role& from);
/// Library teeth where they are marked, also where the plan has some.
Status StandLibrary(SetupDesign& design, Job& job);
/// Makes one body of all teeth, with connectors between neighbours. Where none fits they stay apart, and the remarks
/// tell.
Status JoinTeeth(SetupDesign& design, Job& job);
/// For a step in which the user changes them: the way back brings them as they are now.
Act<SetupDesign> CopyParts(const std::set<Role>& roles);
/// Whether a jaw has anything with that role.
std::function<bool(const SetupDesign&)> Has(const Role& role);

/// In the order of the arch.
std::vector<int> TeethOf(const SetupDesign& design);

/// What the jaw's gum is to be like, and within which contours. The gum that is there stays.
Act<SetupDesign> SetGingiva(int jaw, const TGingivaParams& params);
/// Grows the gum of that jaw anew.
Act<SetupDesign> MakeBase(int jaw);
Act<SetupDesign> DeleteBase(int jaw);

/// Takes off what reaches into the scan of the other jaw, and leaves a gap of `offset` mm. `jaws` counts those that
/// were cut.
Act<SetupDesign> CutOcclusal(float offset, float roundness, std::shared_ptr<int> jaws);

void Register();

}  // namespace DigitalWaxup
