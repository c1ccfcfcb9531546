#pragma once

#include "VexelCAD/reconstructions/abutments/Notches.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// Custom abutments: from the scan bodies through the gum to the bodies that are milled, and crowns on them.
namespace AbutmentWorkflow {

enum Step : int {
    ScanBodies = 0,
    EmergenceProfiles = 5,
    ImplantCrowns = 6,
    Abutments = 15,
    Finished = 17,
    Crowns = 19,
    FinishedCrowns = 22,
    ModelSetup = 29
};

/// The scan without scan bodies, open where the abutments come out.
inline constexpr Role Gingiva{"GingivaId", TCADObjectType{15}, "Gingiva"};
/// The library's part between implant and abutment.
inline constexpr Role Base{"SupportId", TCADObjectType::Generic, "Base"};
inline constexpr Role Profile{"EmergencyProfileId", TCADObjectType{62}, "Emergence Profile"};
/// The abutment as it is shaped, without its channel.
inline constexpr Role Outside{"AbutmentOutsideId", TCADObjectType{68}, "Abutment Shape"};
inline constexpr Role Channel{"ScrewAccessId", TCADObjectType::Generic, "Screw Access"};
/// From the library, for an abutment that is cut back from it.
inline constexpr Role Restoration{"CrownId", TCADObjectType::Crown, "Crown To Cut Back"};
using AbutmentNotches::Notch;
/// The closed body.
inline constexpr Role Abutment{"ShrunkId", TCADObjectType{68}, "Abutment"};
/// What its crown is made for: the surface above the margin, with notches.
inline constexpr Role Stump{"AbutmentTopId", TCADObjectType::Generic, "Abutment Top"};
inline constexpr Role Crown{"BridgeMergedId", TCADObjectType{8}, "Crown"};
/// Pressed over a crown that was cut back.
inline constexpr Role Layer{"OverpressMergedId", TCADObjectType{104}, "Pressed Layer"};

extern const Workflow<AbutmentDesign> Table;

/// Half as wide as the tooth's neck.
float NeckRadius(int tooth);
/// The jaw with its implants, to print it.
std::unique_ptr<xReconstruction> SetUpModel(const WorkflowTable::Designs& hosts);

/// The plan of that tooth's abutment changes, and the surfaces that show it.
Act<AbutmentDesign> SetPlan(int tooth, const abutments::Plan& plan);
/// The part above the margin is made anew with these parameters, for one tooth or for all.
Act<AbutmentDesign> ShapePosts(const TAbutmentParams& params, std::optional<int> tooth);

/// The crown of that tooth's abutment comes off along another way. What was shaped by hand turns with it.
Act<AbutmentDesign> SetDirection(int tooth, const ml::vec3f& direction);

/// The margin of that tooth's abutment runs along a closed line on the scan, and the gum opens there.
Act<AbutmentDesign> TraceMargin(int tooth, const std::vector<ml::vec3f>& line);
/// It runs where it did before anything was traced.
Act<AbutmentDesign> SkipMargin(int tooth);
/// For whoever goes back to the scan body of one tooth: the others get these abutments again on the way on, as long as
/// their implants and profiles stay.
Act<AbutmentDesign> KeepAbutments(const std::vector<AbutmentDesign>& before);
/// Bases turn with their implants, and finished abutments are made anew for them.
Status TurnBases(AbutmentDesign& design, Job& job);

/// Whatever AbutmentNotches does with the notches.
Act<AbutmentDesign> ChangeNotches(const std::function<void(Design& design, AbutmentPlans& plans)>& change);

/// The scan without what the margins enclose, which may have moved.
Status OpenGum(AbutmentDesign& design, Job& job);

/// A plane across the middle of the crown, to cut an anatomical abutment off. Without one the plan tells how high it
/// is.
abutments::FlatTop StartFlatTop(const abutments::Plan& plan, xPolyData* crown);

/// A surface of the jaw without what the margins enclose.
Result<MeshPtr> OpenAround(const AbutmentDesign& design, MeshPtr jaw);

/// What the maker of the implant allows, and what the abutment has.
struct Limit {
    const char *name, *title;  ///< untranslated
    const char* unit;
    std::array<float, 2> range;
    float value;
    bool IsKept() const { return value >= range[0] && value <= range[1]; }
};
/// None when the library doesn't tell all of them. `profile`: only those that the emergence profile decides. A finished
/// body is measured itself.
std::vector<Limit> FindLimits(const AbutmentDesign& design, int tooth, bool profile);

/// A design for each jaw that has chosen teeth; or what the case lacks.
Result<std::vector<AbutmentDesign>> Begin(const WorkflowCase& material);
void Register();

}  // namespace AbutmentWorkflow
