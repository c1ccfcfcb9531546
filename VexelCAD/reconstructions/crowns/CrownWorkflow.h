#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// Crowns on prepared teeth, from the margin line to the bodies that are milled.
namespace CrownWorkflow {

/// The scan of the other jaw.
inline constexpr Role Antagonist{"ModelAntagonistId", TCADObjectType::ModelAntagonist, "Model Antagonist"};
/// That scan, with the crowns that the same work has made on it; null without any.
MeshPtr BiteOf(const CrownDesign& design);
/// What the margin line encloses of the scan.
inline constexpr Role Prepared{"MarginMeshId", TCADObjectType::Generic, "Prepared Tooth"};
/// Where the crown sits on it.
inline constexpr Role Bottom{"CrownBottomId", TCADObjectType{3}, "Crown Bottom"};
/// What the crown has to cover, or it is too thin.
inline constexpr Role MinimalThickness{"MinimalThicknessId", TCADObjectType{4}, "Minimal Thickness"};
/// From the library, placed over the tooth.
inline constexpr Role Crown{"CrownId", TCADObjectType::Crown, "Crown"};
/// The crown's outside, drawn onto its margin.
inline constexpr Role Merged{"CrownMergedId", TCADObjectType{5}, "Crown Merged"};
/// The closed bodies of single teeth, to be joined to bridges.
inline constexpr Role Whole{"CrownStitchedId", TCADObjectType::Crown, "Whole Crown"};
/// Under the first tooth that it joins.
inline constexpr Role ConnectorBody{"ConnectionMeshId", TCADObjectType{10}, "Connector"};
/// What is milled: a single crown or a whole bridge, under one of its teeth.
inline constexpr Role Finished{"BridgeMergedId", TCADObjectType{8}, "Finished Crown"};

/// The tooth as it was separated from the scan, whatever it gets.
inline constexpr Role Natural{"SegmentedCrownId", TCADObjectType{95}, "Segmented Crown"};

/// The way to a screw through the crown, as closed bodies that may overlap: in workflows on implants.
inline constexpr Role ScrewAccess{"ScrewAccessId", TCADObjectType{63}, "Screw Access"};

Act<CrownDesign> SetMargin(const xMarginLine& line);
/// The crowns of these teeth come off along another direction, or, without teeth, all do. In a bridge the others
/// follow. What was made for the old one goes.
Act<CrownDesign> SetDirection(const ml::vec3f& direction, const std::vector<int>& teeth);
/// The same with the direction in which they, with their bridges, come off together most easily.
Act<CrownDesign> FindBestDirection(const std::vector<int>& teeth);
/// Counts from the next time on that the inside is made.
Act<CrownDesign> SetGap(const GapDrawing& drawn, int tooth);
/// Insides that it doesn't allow go.
Act<CrownDesign> SetMaterial(const TProductionCenterMaterial& material);
/// Makes the inside of that tooth's crown anew, or of all. Outsides that stand on them already are led to the new edge.
Act<CrownDesign> MakeBottoms(const TMilledBottomParams& params, std::optional<int> tooth);
/// That tooth, or all, get a post with a core. Counts from the placement of crowns on.
Act<CrownDesign> SetPostCore(bool on, std::optional<int> tooth);
/// The crowns get no tooth's shape, but one thickness all over, to be veneered.
Act<CrownDesign> SetOffsetCopings(bool on);
/// Opens the finished bodies to their screws, along the ways that are shown.
Status CutScrewAccesses(CrownDesign& design, Job& job);
/// The crowns whose sides leave less than that around the way to their screws.
std::vector<int> FindThinTubes(const CrownDesign& design, float thickness);
/// They grow there.
Act<CrownDesign> CoverScrewAccesses(float thickness);
/// What a new workflow begins with: a design for each jaw that has chosen teeth.
Result<std::vector<CrownDesign>> Begin(const WorkflowCase& material);
/// Stands a crown from the library on each prepared tooth, between its neighbours; over a cavity as what is left of the
/// tooth shows it.
Status PlaceCrowns(CrownDesign& design, Job& job);
/// Gives the tooth another crown, which lies in the patient. One that lies elsewhere is moved there. A merged one is
/// merged again.
Act<CrownDesign> ReplaceCrown(int tooth, MeshPtr crown);
/// The same with those of the library.
Act<CrownDesign> TakeFromLibrary(const std::vector<int>& teeth);
/// Closes each merged crown to a body, as thick as it has to be. Pontics are closed already.
Act<CrownDesign> FinishCrowns(const Role& body);
/// Merges the crowns that aren't yet, or that tooth's anew.
Act<CrownDesign> Merge(float preservation, std::optional<int> tooth = {});
/// The same as they were merged last.
Status NeedMerged(CrownDesign& design, Job& job);
/// Cuts the pontics anew, so that they stand that far above the gum.
Act<CrownDesign> CutPontics(float distance);
/// Back to the crowns as they were placed, or to that tooth's.
Act<CrownDesign> ResetMerge(std::optional<int> tooth = {});

/// Joins the whole crowns that touch. Those that can't be united stay apart, and a remark says so.
Status JoinTouching(CrownDesign& design, Job& job);
/// A connector between each two whole crowns that stand side by side.
Status FindConnectors(CrownDesign& design, Job& job);
/// Changes the one after that tooth.
Act<CrownDesign> SetConnector(int tooth, const bridges::Connector& shape);
Act<CrownDesign> EnableConnector(int tooth, bool enable);
struct CrossSection {
    QString name;  ///< in the library
    bridges::Outline shape;
    float width, height;  ///< half of them, in mm
};
/// The same for all, or for the one after that tooth. What was drawn by hand goes.
Act<CrownDesign> ApplyCrossSection(const CrossSection& section, std::optional<int> tooth = {});
Act<CrownDesign> SetConnectorAreas(float minimal, float current);
/// Joins whole crowns by their connectors, like JoinTouching.
Status CreateBridges(CrownDesign& design, Job& job);
/// Neighbours that were to be joined, but became different bodies.
std::vector<std::pair<int, int>> FindPartings(const CrownDesign& design);

/// Another scan of the other jaw. Asks when it has to be moved to the old one's place.
Act<CrownDesign> ReplaceAntagonist(MeshPtr scan);

/// The workflows that stand in for steps of crowns.
void Register();

}  // namespace CrownWorkflow
