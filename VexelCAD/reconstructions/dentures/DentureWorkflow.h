#pragma once

#include "VexelCAD/library/dentures/FinishDenture.h"
#include "VexelCAD/reconstructions/dentures/ImportedFiles.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

/// A denture for one jaw: its teeth are laid out as in every setup.
struct DentureDesign : SetupDesign, TDentureParams {
    DentureDesign() {
        blockout = {.Offset = 0,
                    .CustomOffset = 0,
                    .AllowUndercuts = true,
                    .Retention = 0,
                    .Smooth = 0,
                    .FillIters = 0,
                    .MinimalThickness = 2};
        Thickness = 2;
    }

    std::vector<ml::vec3f> contour;       ///< the points through which the base's border was drawn
    std::vector<ml::vec3f> border;        ///< as it runs over the jaw
    std::vector<ml::vec3f> topMargin;     ///< where the base's bottom ends, once it is parted
    std::vector<ToothMarker> capMargins;  ///< and where it ends on the teeth: closed lines, a point each
    bool anticipatesMilling = true;       ///< of the teeth's pockets
    bool flatTool = false;
    float toolDiameter = 1.04f;
    float flatPercentage = 80;
    int guidePlace = 0;  ///< of a denture guide: 1 and 2 for the first and the second of two jaws
    bool isImported = false;
    teeth::ToothPose placed;      ///< of an imported one: from where it lay in the other program
    ImportedFiles importedFiles;  ///< the first of two jaws has them

    static void Fields(auto&& field) {
        SetupDesign::Fields(field);
        field("Offset", &DentureDesign::Offset);
        field("Thickness", &DentureDesign::Thickness);
        field("PerimeterThickness", &DentureDesign::PerimeterThickness);
        field("GingivaExtension", &DentureDesign::GingivaExtension);
        field("GingivaThickness", &DentureDesign::GingivaThickness);
        field("GingivaSmoothness", &DentureDesign::GingivaSmoothness);
        field("TeethOffset", &DentureDesign::TeethOffset);
        field("ToothHeelsOffset", &DentureDesign::ToothHeelsOffset);
        field("MinDentureThickness", &DentureDesign::MinDentureThickness);
        field("ToothReductionCoping", &DentureDesign::ToothReductionCoping);
        field("PocketSmoothness", &DentureDesign::PocketSmoothness);
        field("BaseContour", &DentureDesign::contour);
        field("DentureBaseBottomMargin", &DentureDesign::border);
        field("DentureBaseTopMargin", &DentureDesign::topMargin);
        field("DentureBaseCapsMargins", &DentureDesign::capMargins);
        field("ApplyTool", &DentureDesign::anticipatesMilling);
        field("FlatTool", &DentureDesign::flatTool);
        field("ToolDiameter", &DentureDesign::toolDiameter);
        field("ToolFlatPercentage", &DentureDesign::flatPercentage);
        field("DentureGuidePlace", &DentureDesign::guidePlace);
        field("Imported", &DentureDesign::isImported);
        field("JawTransform", &DentureDesign::placed);
        field("ImportedFilesMap", &DentureDesign::importedFiles);
    }
};

/// Dentures for toothless jaws, or for those that have lost some teeth: a base on the jaw, teeth of a library over it,
/// and gum between them. Panels of setups take part in them, for which they are a Reconstruction<SetupDesign>.
namespace DentureWorkflow {

enum Step : int {
    Blockout = 0,
    TeethSetup = 1,
    TeethPlacement = 2,
    DentureBase = 3,
    InsertDirection = 4,
    GingivalAttachments = 5,
    Gingiva = 6,
    Finalize = 7,
    FinalizedRegular = 8,
    FinalizedZer4Urivoda = 9,
    CopyCrownSegmentation = 10,
    Connectors = 11,
    Bridge = 12,
    TeethReplace = 24,  ///< the teeth again, while there is gum around them
};

/// The way on from its first step that an imported denture usually takes.
inline constexpr int GuideFromImport = 2;

/// What lies on the jaw.
inline constexpr Role Plate{"DentureBasePlateId", TCADObjectType{20}, "Denture Base"};
/// The same with gum.
inline constexpr Role Base{"DentureBaseId", TCADObjectType{19}, "Denture"};
/// With its teeth or with their pockets.
inline constexpr Role Finished{"FinalizedDentureId", TCADObjectType{19}, "Denture"};
/// Made apart, and glued into the base.
inline constexpr Role Tooth{"ReducedCrownId", TCADObjectType{81}, "Denture Tooth"};
/// Surfaces for a production with several materials; `Whole`: with the teeth as they were before they were shortened.
inline constexpr Role Top{"DentureBaseTopId", TCADObjectType{177}, "Denture Base Top"};
inline constexpr Role Bottom{"DentureBaseBottomId", TCADObjectType{178}, "Denture Base Bottom"};
inline constexpr Role Pockets{"DentureBasePocketsId", TCADObjectType{179}, "Denture Base Pockets"};
inline constexpr Role Caps{"DentureBaseCapsId", TCADObjectType{180}, "Denture Base Caps"};
inline constexpr Role PocketsWhole{"DentureBasePocketsOriginalId", TCADObjectType{179}, "Denture Base Pockets"};
inline constexpr Role CapsWhole{"DentureBaseCapsOriginalId", TCADObjectType{180}, "Denture Base Caps"};

extern const Workflow<DentureDesign> Table;
/// Begins with the scan of a denture that the patient has: its teeth are separated, and can be changed.
extern const Workflow<DentureDesign> CopyTable;
/// Begins with the solid base and the teeth that another program has designed (ImportedDenture.h).
extern const Workflow<DentureDesign> ImportTable;

DentureDesign TakeJaw(const xReconstruction& workflow, int jaw);
/// Of those jaws that get a denture, the mandible first.
std::vector<DentureDesign> Take(const xReconstruction& workflow);
Status Change(xReconstruction& workflow, const QString& what, const Act<DentureDesign>& act);

/// Around new teeth or else those of the scan, to begin with. Where that doesn't work the user draws it all.
Status ProposeContour(DentureDesign& design, Job& job);
/// The same without the gum behind the last teeth of the scan.
Status ProposeOnTeeth(DentureDesign& design, Job& job);
/// Anew for a splint or a guide, that much higher on the teeth, in mm. `smoothness`: 0 to 10.
Act<DentureDesign> ProposeContourAt(int jaw, float height, int smoothness);
/// As the user has drawn it so far.
Act<DentureDesign> KeepContour(int jaw, std::vector<ml::vec3f> contour);
Status NeedBase(DentureDesign& design, Job& job);
/// Gum grows on the base up to the teeth.
Status AttachGingiva(DentureDesign& design, Job& job);
/// Brings base and teeth together.
Status FinalizeDenture(DentureDesign& design, Job& job);
/// Where the jaw has a `path` around its new base, as it runs over the surface without undercuts, and the points that
/// it was drawn with. Asks before it covers holes of the scan.
Act<DentureDesign> MakeBase(int jaw, const TDentureParams& shape, std::vector<ml::vec3f> contour,
                            std::vector<ml::vec3f> path);
Act<DentureDesign> DeleteBase(int jaw);

/// Another scan of the other jaw. Asks when it lies elsewhere.
Act<DentureDesign> ReplaceOtherJaw(MeshPtr scan);

/// The jaws whose bases reach into the other jaw: into its denture or, without one, into its scan.
std::vector<int> FindIntersections(const std::vector<DentureDesign>& designs);
/// Takes that off one of them, and leaves a gap. `designs`: of all jaws.
Act<DentureDesign> CutIntersection(int jaw, const std::vector<DentureDesign>& designs, float gap);

void Register();

}  // namespace DentureWorkflow
