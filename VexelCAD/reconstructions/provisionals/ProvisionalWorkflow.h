#pragma once

#include "VexelCAD/reconstructions/provisionals/ProvisionalDesign.h"

/// A provisional that is ready before the implants are: they are where the plan has them, and the teeth are a waxup.
/// Panels of crowns work on it, too: to them it is a Reconstruction<CrownDesign>.
namespace ProvisionalWorkflow {

enum Step : int {
    MarginLines = 0,
    PillarConstruction = 1,
    BarConstruction = 2,
    Blockout = 4,
    WaxupVolume = 5,
    FreeFormModeling = 6,
    SpacerConstruction = 7,
    SpacerSlotConstruction = 8,
    WaxupBridge = 9,
    CutOptions = 10,
    Shrink = 12,
    ShrunkBridge = 13,
    Modelation = 14,
    SlotConstruction = 15,
};

inline constexpr Role Abutment{"IPAbutmentId", TCADObjectType{52}, "Abutment"};
/// The circle, to look at.
inline constexpr Role Margin{"MarginLineId", TCADObjectType::Generic, "Margin Line"};
/// What a bridge without a bar is glued onto, as closed bodies.
inline constexpr Role Spacer{"SpacersId", TCADObjectType{61}, "Spacer"};
inline constexpr Role Pillar{"PillarsId", TCADObjectType{54}, "Pillar"};
/// With its pillars.
inline constexpr Role Bar{"BarIds", TCADObjectType{56}, "Bar"};
/// The wax as one closed body.
inline constexpr Role Volume{"WaxupVolumeId", TCADObjectType{59}, "Waxup Volume"};
/// To the panels of crowns it is the finished body.
inline constexpr Role Bridge{CrownWorkflow::Finished.element, TCADObjectType{60}, "Waxup Reconstruction"};

const WorkflowTable& Table();

/// The circle around the screw of that tooth, `height` above its implant.
struct MarginCircle {
    float radius, height;
};
std::optional<MarginCircle> FindMargin(const CrownDesign& design, int tooth);
Act<CrownDesign> SetMargin(int tooth, const MarginCircle& margin);

/// For that tooth, or for all.
Act<CrownDesign> SetSpacer(const TSpacerParams& params, std::optional<int> tooth = {});
Act<CrownDesign> SetPillar(const TPillarTubeParams& params, std::optional<int> tooth = {});

/// Where the wax and the gum cut the bar.
struct CutChoice {
    bool pillars = true, occlusal = true;
    float offset = -0.5f;
};
Act<CrownDesign> SetCut(const CutChoice& choice);

/// The undercuts of gum and bar are filled, so that the bridge comes off both.
Act<CrownDesign> MakeBlockout(const TBlockoutParams& params);
Act<CrownDesign> SetBlockout(const TBlockoutParams& params, bool remove);
/// Null: it is taken away.
Act<CrownDesign> MakeVolume(std::optional<float> tubeThickness);
/// What the program of a milling partner reads beside the mesh of the bar.
QByteArray MakeBarInfo(const ProvisionalDesign& design, const QString& meshFile);
/// Of the walls around the channels of the bridge.
Act<CrownDesign> SetTubeThickness(float thickness);

/// What is left of the wax over gum and bar, open to its screws.
Status MakeBridge(CrownDesign& design, Job& job);
/// The same to be cut back, so that it can be veneered, but not where it fits, nor around its screws.
Status BeginReducing(CrownDesign& design, Job& job);
/// Over the bar the minimal thickness stays.
Status MakeReducedBridge(CrownDesign& design, Job& job);

/// The steps between the pillars and the finished bridge.
void AddBarSteps(Workflow<CrownDesign>& table);

/// Chosen teeth without an implant in the plan become pontics. Refuses when none has one.
Result<WorkflowCase> OnPlannedImplants(const WorkflowCase& material);
Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material);
/// Each crowned tooth gets its implant, which has to be there, and a first margin around its abutment.
void StandOn(CrownDesign& design, const ToothImplants& implants);
void Register();

}  // namespace ProvisionalWorkflow
