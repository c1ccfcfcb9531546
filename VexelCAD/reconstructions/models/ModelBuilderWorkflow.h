#pragma once

#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

/// Makes printable models of one jaw or both, with stumps and gum that come off and holes for bought analogs. What
/// can't be made is named in the design, and the rest goes on.
namespace ModelBuilderWorkflow {

enum Step {
    ModelEdit = 0,
    BoundaryExtrude = 1,
    StumpSlots = 2,
    GingivaSlots = 3,
    DetachableDies = 4,
    DieGingivaSlots = 5,
    SupportPins = 6,
    Occlusors = 7,
    ImplantExtrusions = 8,
    ImplantAnalogs = 9,
    AddText = 10,
    Review = 11,
    GingivaFixations = 12,
    ScanBodies = 13,
};

/// The scan without its scan bodies.
inline constexpr Role Gum{"ModelGumId", TCADObjectType::Model, "Model Without Scan Bodies"};
inline constexpr Role Analog{"AnalogId", TCADObjectType{125}, "Implant Analog"};
inline constexpr Role Die{"StumpDieId", TCADObjectType{123}, "Detachable Die"};
/// What is cut out around a die, so that a saw gets in.
inline constexpr Role Cone{"StumpDieConeId", TCADObjectType::Generic, "Cutting Cone"};
/// The clip that holds a die.
inline constexpr Role Fixation{"StumpFixationId", TCADObjectType{128}, "Stump Fixation"};
/// The die on a foot with its name, to stand beside the model.
inline constexpr Role Replica{"StumpDieReplicaId", TCADObjectType{124}, "Detachable Die Replica"};
inline constexpr Role Gingiva{"DetachableGingivaId", TCADObjectType{15}, "Detachable Gingiva"};
/// By its number, from 1.
inline constexpr Role Pin{"SupportPinId", TCADObjectType::Generic, "Support Pin"};
/// The plate that joins the model to the other jaw's, and what else belongs to such a pair. By its number, from 1.
inline constexpr Role Occlusor{"OcclusorId", TCADObjectType{128}, "Occlusor"};
inline constexpr Role OcclusorPart{"OcclusorPartId", TCADObjectType{128}, "Occlusor Part"};
/// The crown that another design made for the tooth.
inline constexpr Role Restoration{"FinalRestorationId", TCADObjectType::Crown, "Restoration"};

extern const Workflow<ModelBuilderDesign> Table;

/// Makes all dies anew; for panels, after a change to their values.
Status MakeDies(ModelBuilderDesign& design, Job& job);
/// Finds the places of the clips that hold gum; for panels, after a change to their values.
Status PlaceGumClips(ModelBuilderDesign& design, Job& job);
/// Goes before MakeDies or PlaceGumClips: moves the clip of a jaw's die, or piece of gum, by so much more.
Act<ModelBuilderDesign> MoveClip(int jaw, int number, bool isGum, const ml::vec3f& way);
/// Replaces those that hold the jaws in the bite.
Act<ModelBuilderDesign> SetPins(const std::vector<SupportPin>& pins);
/// Where they lie in the patient. `others` may be null.
struct OcclusorBodies {
    MeshPtr lower, upper, others;
};
Act<ModelBuilderDesign> AddOcclusor(const OcclusorBodies& bodies);
Act<ModelBuilderDesign> RemoveOcclusors(bool onlyLast);
/// `implant`: the tooth's own with another analog.
Act<ModelBuilderDesign> SetAnalog(int tooth, const std::shared_ptr<const xImplantLibraryEntry>& implant);
/// The way in which the dies come out of the models that it leads out of, or one of them. Zero: each stump's own.
Act<ModelBuilderDesign> SetDieDirection(const ml::vec3f& way, std::optional<int> tooth = {});
/// Goes before MakeDies: the names for the feet of replicas, as flat letters by the dies' teeth.
Act<ModelBuilderDesign> WithLetters(const std::map<int, MeshPtr>& letters);
/// Changes how the tooth's analog sits in the model. Without a tooth: all of them.
Act<ModelBuilderDesign> SetAnalogParams(std::optional<int> tooth, const TAnalogLibraryEntryParams& params);
/// Changes what is left free above the tooth's implant. Without a tooth: above all of them, each as wide as it was.
Act<ModelBuilderDesign> SetExtrusion(std::optional<int> tooth, const TMarginLineExtrusionParams& params);
/// Replaces the lines around which gum comes off one jaw's model. `bottoms`: see ModelBuilderDesign::gingivaBottoms.
Act<ModelBuilderDesign> SetGingivaSlots(int jaw, const std::vector<xMarginLine>& lines,
                                        const std::vector<float>& heights,
                                        const std::vector<std::vector<ml::vec3f>>& bottoms);
/// Without points it removes the line.
Act<ModelBuilderDesign> SetMargin(const xMarginLine& line);

/// Stands in for a step of another workflow, with the scans of its jaws. `take` adds what else that knows.
std::unique_ptr<xReconstruction> SetUp(const WorkflowTable::Designs& hosts,
                                       const std::function<void(const Design& host, ModelBuilderDesign& model)>& take);

void Register();

}  // namespace ModelBuilderWorkflow
