#pragma once

#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"
#include "VexelCAD/reconstructions/steps/PlacedTexts.h"

/// A surgical guide on the scan of one jaw, or made of a prosthesis.
struct GuideDesign : Design, TBlockoutParams {
    GuideDesign() : TBlockoutParams{.Offset = 0, .Retention = 0, .Smooth = 0.4f, .ApplyTool = false, .FillIters = 0} {}

    ml::vec3d direction;      ///< out of the jaw; the guide is put on against it
    QString scan;             ///< the name of the scan that the user chose; empty: the jaw's usual one
    bool prosthesis = false;  ///< it is the body, in place of a shell on the scan
    QString plan;             ///< what the guide was made for, as the planner describes it
    QString texts;            ///< how they stand on the guide, see placedtexts
    QString leftOut;          ///< implants and pins that the guide isn't for: their names, a line each

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("UndercutDirection", &GuideDesign::direction);
        field("BlockoutOffset", &GuideDesign::Offset);
        field("BlockoutAngle", &GuideDesign::BlockoutAngle);
        field("UndercutRetention", &GuideDesign::Retention);
        field("RepairMeshFilter", &GuideDesign::RepairMesh);
        field("SmoothDiameter", &GuideDesign::Smooth);
        field("AnticipateMilling", &GuideDesign::ApplyTool);
        field("MillingFlatTool", &GuideDesign::FlatTool);
        field("MillingDiameter", &GuideDesign::ToolDiameter);
        field("MillingFlatPercentage", &GuideDesign::FlatPercentage);
        field("MillingSmooth", &GuideDesign::FillIters);
        field("ScanName", &GuideDesign::scan);
        field("Prosthesis", &GuideDesign::prosthesis);
        field("PlannedFor", &GuideDesign::plan);
        field("Texts", &GuideDesign::texts);
        field("LeftOut", &GuideDesign::leftOut);
    }
};

namespace GuideWorkflow {

inline constexpr Role Undercut{"UndercutId", TCADObjectType{25}, "Undercut"};
inline constexpr Role Guide{"GuideId", TCADObjectType::Guide, "Surgical Guide"};

inline constexpr Role Prosthesis{"ProsthesisId", TCADObjectType{30}, "Prosthesis"};
/// Each by its number, an index by its tooth's. They stand in the guide until it is finished.
inline constexpr Role Text{"TextId", TCADObjectType{44}, "Text"};
inline constexpr Role Index{"SleeveIndexId", TCADObjectType{233}, "Sleeve Index"};

extern const Workflow<GuideDesign> Table;

/// Fills the undercuts of the scan anew.
Status MakeUndercut(GuideDesign& design, Job& job);

/// What the guide is to cover, as curves on the blocked-out scan.
struct Area {
    std::vector<ml::vec3f> Outline;
    std::vector<std::vector<ml::vec3f>> Openings;
};
std::vector<GuideArea> CurvesOf(const std::vector<Area>& areas);
/// Makes the guide over the areas, or of the prosthesis. `plan` is what the supports come from. Texts and indexes of
/// the one before go with it.
Act<GuideDesign> MakeGuide(const std::vector<Area>& areas, const GuideRecipe& recipe, const QString& plan);
void RemoveGuide(GuideDesign& design);

/// Puts a text in, or in the place of the one with that number. Fails when the guide couldn't be finished with it.
Act<GuideDesign> SetText(int number, const PlacedText& text, MeshPtr letters, std::vector<GuideSupport> supports);
Act<GuideDesign> RemoveText(int number);
/// The guide then has these of all sleeves that can have one, and no others. Fails when it couldn't be finished with
/// them.
Act<GuideDesign> SetIndexes(const std::map<int, SleeveIndex>& all, const std::set<int>& wanted,
                            std::vector<GuideSupport> supports);

/// The guide with all that belongs into it, as it is made. It holds every sleeve, or the failure names the fault.
Result<xPolyDataPtr> Finish(const GuideDesign& design, const std::vector<GuideSupport>& supports, Job& job);

void Register();

}  // namespace GuideWorkflow
