#pragma once

#include "VexelCAD/catalogues/BarPath.h"
#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/StackedSites.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

/// Guides that are put onto each other: a base is pinned to the bone, and the others find their places on it.
struct StackedGuideDesign : Design {
    enum class Kind : int { Standard = 0, Lite = 1, Natural = 2 };

    ml::vec3d up;                                                  ///< out of the jaw
    TBlockoutParams blockout, boneBlockout;                        ///< of the scan, and of the bone that stays
    TBlockoutParams naturalBlockout = {.MinimalThickness = 1.5f};  ///< of what the scallop guide grows over
    bool isReduction = false;                                      ///< a set for taking bone away
    Kind kind = Kind::Standard;
    bool isKindKnown = false;  ///< from the beginning
    bool isCombined = false;
    bool pillarsOnly = false;  ///< in a set for taking bone away: no prosthesis is made for it
    StackedSites sites;
    StackedSites supports;  ///< as the user set them, see SettingsOf
    float pinTolerance = 0.12f, sleeveTolerance = 0;
    float baseThickness = 4, platformThickness = 1.25f, carrierThickness = 3, modelHeight = 17;
    bool lowProfile = false;
    bool isFromProsthesis = false;  ///< the pin guide
    bool opensCarrier = true;       ///< for what the prosthesis stands on
    float baseTolerance = 0;
    std::vector<StackedConnector> connectors;
    std::vector<StackedCone> cones;
    float conesTolerance = 0.2f;  ///< between them and the prosthesis
    std::vector<StackedIndex> indexes;
    std::vector<ml::vec3f> outline;  ///< of the plate that carries sleeves or the prosthesis
    float outlineTolerance = 1.5f;   ///< between that and the bone
    std::vector<ml::vec3f> middle;   ///< of the arch, from one end of the guides to the other
    OsteotomyGuides guides;          ///< none: one holds all sleeves
    BarPaths bars;                   ///< between the sleeves' supports, see OsteotomyBars.h
    bool hasAnalogHoles = true;      ///< in the reduced jaw
    bool keepsSleeves = false;       ///< their supports aren't cut where the bone will end
    BarPath platformBar;             ///< that carries the sleeves in a set for taking bone away
    bool hasPinHoleModel = false;
    AbutmentPlans channels;  ///< of the screws through the prosthesis; only their seats and shapes count
    bool hasWells = false;   ///< the prosthesis has wells in place of these
    float reinforcementThickness = 1.2f;
    std::vector<ml::vec3f> reinforcementOutline;  ///< of the slot for it
    float reinforcementTolerance = 0.1f;          ///< between both, up and down
    std::vector<StackedText> texts;

    bool TakesProsthesis() const { return !isCombined && !pillarsOnly; }
    QString PlaceOf(const Part& part) const;
    QString NameOf(const Part& part) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("UndercutDirection", &StackedGuideDesign::up);
        field("BlockoutReconstruction", &StackedGuideDesign::blockout);
        field("BoneModelBlockoutReconstruction", &StackedGuideDesign::boneBlockout);
        field("BoneReduction", &StackedGuideDesign::isReduction);
        field("NaturalBlockoutReconstruction", &StackedGuideDesign::naturalBlockout);
        field("Mode", &StackedGuideDesign::kind);
        field("PredefinedMode", &StackedGuideDesign::isKindKnown);
        field("RuvodAzoza", &StackedGuideDesign::isCombined);
        field("PillarsOnly", &StackedGuideDesign::pillarsOnly);
        field("SupportsMap", &StackedGuideDesign::sites);
        field("SupportSettings", &StackedGuideDesign::supports);
        field("PinSleeveTolerance", &StackedGuideDesign::pinTolerance);
        field("ImplantSleeveTolerance", &StackedGuideDesign::sleeveTolerance);
        field("OsteotomyThickness", &StackedGuideDesign::baseThickness);
        field("PlatformThickness", &StackedGuideDesign::platformThickness);
        field("CarrierThickness", &StackedGuideDesign::carrierThickness);
        field("BoneModelHeight", &StackedGuideDesign::modelHeight);
        field("LowProfileCarrierGuide", &StackedGuideDesign::lowProfile);
        field("CarrierGuideSubtractPillars", &StackedGuideDesign::opensCarrier);
        field("ProsthesisGuide", &StackedGuideDesign::isFromProsthesis);
        field("FixationBaseTolerance", &StackedGuideDesign::baseTolerance);
        field("PlacedConnectors", &StackedGuideDesign::connectors);
        field("ConnectingCones", &StackedGuideDesign::cones);
        field("AbutmentIndexes", &StackedGuideDesign::indexes);
        field("ConesTolerance", &StackedGuideDesign::conesTolerance);
        field("ProsthesisOutlineControlPoints", &StackedGuideDesign::outline);
        field("ProsthesisOutlineToleranceOffset", &StackedGuideDesign::outlineTolerance);
        field("TailCuttingPoints", &StackedGuideDesign::middle);
        field("OsteotomyGuides", &StackedGuideDesign::guides);
        field("OsteotomyGuidesBars", &StackedGuideDesign::bars);
        field("SubtractAnalogHoles", &StackedGuideDesign::hasAnalogHoles);
        field("DoNotCutSleeves", &StackedGuideDesign::keepsSleeves);
        field("PlatformGuide", &StackedGuideDesign::platformBar);
        field("HasPinHoleModel", &StackedGuideDesign::hasPinHoleModel);
        field("ScrewAccesses", &StackedGuideDesign::channels);
        field("Z2OWells", &StackedGuideDesign::hasWells);
        field("ProsthesisReinforcementPlaneThickness", &StackedGuideDesign::reinforcementThickness);
        field("ReinforcementOutlineControlPoints", &StackedGuideDesign::reinforcementOutline);
        field("ReinforcementOutlineToleranceOffset", &StackedGuideDesign::reinforcementTolerance);
        field("GuidesTexts", &StackedGuideDesign::texts);
    }
};

namespace StackedGuideWorkflow {

/// The planes; the user moves the first one, and the others follow it.
inline constexpr Role Plane{"BoneReductionLevelId", TCADObjectType{199}, "Bone Reduction Level"};
inline constexpr Role CarrierPlane{"CarrierGuidePlaneId", TCADObjectType{199}, "Carrier Guide"};

/// What the plan has, each by the number of its site. Of bores a site may have several, 1000 apart.
inline constexpr Role Pin{"PinId", TCADObjectType{33}, "Pin"};
inline constexpr Role Implant{"ImplantId", TCADObjectType{22}, "Implant"};
inline constexpr Role Sleeve{"SleeveId", TCADObjectType{35}, "Sleeve"};
inline constexpr Role Bore{"ExtrusionId", TCADObjectType{37}, "Extrusion Upper"};
inline constexpr int NextBore = 1000;
inline constexpr Role Hole{"AnalogExtrusionId", TCADObjectType{73}, "Analog Extrusion"};  ///< in a printed model

/// What the printed bone is made of, when that isn't the scan of the guides.
inline constexpr Role BoneBase{"BoneModelBaseId", TCADObjectType::Generic, "Bone"};

inline constexpr Role Shell{"GuideReconstructionId", TCADObjectType::Guide, "Guide"};
inline constexpr Role PinGuide{"PinGuideId", TCADObjectType{204}, "Pin Guide"};
inline constexpr Role Base{"OsteotomyGuideId", TCADObjectType{205}, "Fixation Base"};
inline constexpr Role Platform{"PlatformId", TCADObjectType{206}, "Osteotomy Guide"};
inline constexpr Role Carrier{"CarrierGuideId", TCADObjectType{208}, "Carrier Guide"};
inline constexpr Role ReducedModel{"ReducedModelId", TCADObjectType{207}, "Reduced Model"};
/// The bone before and after its reduction, to be printed.
inline constexpr Role BonePiece{"BonePieceId", TCADObjectType{218}, "Bone Piece"};
inline constexpr Role BoneModel{"BoneModelId", TCADObjectType{217}, "Bone Model"};
inline constexpr Role Connector{"CreatedLabelId", TCADObjectType{128}, "Connector"};
inline constexpr Role ConnectorPins{"BRGPinsId", TCADObjectType{234}, "BRG Pins"};
inline constexpr Role Cone{"ConnectingConeId", TCADObjectType{18}, "Connecting Cone"};
using GuideWorkflow::Prosthesis;
/// That the patient wore in the CT. The pin guide is made of it.
inline constexpr Role Appliance{"GuideProsthesisId", Prosthesis.type, "Dual Scan Appliance"};
/// The ways of the screws through it.
inline constexpr Role Pillars{"PillarsId", TCADObjectType{77}, "Pillars"};
inline constexpr Role PinSupport{"PinSupportId", TCADObjectType{34}, "Pin Support"};
inline constexpr Role SleeveSupport{"SleeveSupportId", TCADObjectType{34}, "Sleeve Support"};
inline constexpr Role Bar{"OsteotomyConnectorId", TCADObjectType{56}, "Connector"};
inline constexpr Role Letters{"GuideTextId", TCADObjectType{44}, "Text"};
/// The jaw with the gap that guides keep to it.
inline constexpr Role Clearance{"ClearanceId", TCADObjectType{202}, "Blockout Anatomy"};

enum Step : int {
    PathOfInsertion = 0,
    GuidePlanes = 1,
    CreatePinGuide = 2,
    PinSupportDesign = 3,
    SleeveIndexing = 4,
    ConnectorBars = 5,
    ProsthesisEdit = 7,
    PillarConstruction = 8,
    CarrierOutline = 9,
    CarrierModelation = 10,
    ExportData = 11,
    EditObject = 13,
    EditGuides = 14,
    SelectPinHoleModel = 15,
    Z2OWellDesign = 18,
    NaturalUndercut = 19,
    NaturalUndercutEdit = 20,
    ScallopGuideEdit = 21,
    ScallopGuideOutline = 22,
    ReinforcementPlaneStep = 23,
    ReinforcementOutline = 24,
    ReinforcementProsthesisEdit = 25,
    ProsthesisConnectorBars = 26,
    ProsthesisReinforcementBars = 27,
    OsteotomyGuideSleeveSelection = 28,
    BoneModelUndercut = 29,
    CreateFixationGuide = 30,
    BoneProsthesisEdit = 31,
    ISGBarDesign = 33,
};

/// Of a set of the first kind, and of one for bone reduction.
const Workflow<StackedGuideDesign>& Table();
const Workflow<StackedGuideDesign>& ReductionTable();

/// The kinds of guides between which the ways out of the first steps lead: whether they are combined.
std::pair<StackedGuideDesign::Kind, bool> KindOf(const StackedGuideDesign& design, int choice);
/// Why guides of that kind can't be made with the pins of the plan; otherwise empty.
QString FindUnfitPins(const StackedGuideDesign& design, StackedGuideDesign::Kind kind);

/// Whether the way on from a step asks for a prosthesis that isn't there yet.
bool NeedsProsthesis(const StackedGuideDesign& design, int step, int choice);

bool LeadsToPinHoleModel(int step, int choice);

/// Lays the bone reduction level through four places on the jaw.
Act<StackedGuideDesign> SetPlane(const std::vector<ml::vec3d>& places);
/// Of a plane that can be turned: z leads out of the jaw.
ml::frame FrameOf(xPolyData& plane, const ml::vec3d& up);
/// Where the planes are now. Only with the first one.
stacked::GuideLevels LevelsOf(const StackedGuideDesign& design);

/// What a shell grows over, and as what.
struct ShellKind {
    Role surface = Roles::BlockoutSurface, scan = Roles::Model, shell = Shell;
};
/// Grows the shell of which pieces are cut.
Act<StackedGuideDesign> MakeShell(const std::vector<GuideWorkflow::Area>& areas, const GuideShape& shape,
                                  const ShellKind& kind = {});
/// Makes the set on another scan, with what is planned for its jaw.
Act<StackedGuideDesign> SetScan(const MeshPtr& scan, int jaw, const std::shared_ptr<const StackedPlan>& plan);
/// Null: of the scan itself.
Act<StackedGuideDesign> SetBoneBase(const MeshPtr& bone);
/// The plan has moved on. Only before the guides are cut out of their shell.
Act<StackedGuideDesign> FollowPlan(const std::shared_ptr<const StackedPlan>& plan);
/// The holes of the plan with another tolerance. Sleeves that were moved there since keep theirs.
Act<StackedGuideDesign> SetTolerance(const std::shared_ptr<const StackedPlan>& plan);
/// Of that pin or implant; or of all of its kind.
Act<StackedGuideDesign> SetSupport(int site, const StackedSite& values, bool forAll);
/// Of the support that an implant gets until the user sets it.
float DefaultDiameter(const StackedGuideDesign& design, const StackedSite& implant);
/// Puts one beside the jaw, or in the place of the one with that number.
Act<StackedGuideDesign> PutConnector(const StackedConnector& connector);
Act<StackedGuideDesign> RemoveConnectors(const std::vector<int>& numbers);
/// Of the patient, in his place.
Act<StackedGuideDesign> SetProsthesis(const MeshPtr& prosthesis);
Act<StackedGuideDesign> SetAppliance(const MeshPtr& appliance);
Act<StackedGuideDesign> SetCones(const std::vector<StackedCone>& cones);
/// That of the step in which the design is.
Act<StackedGuideDesign> SetOutline(const std::vector<ml::vec3f>& outline, float tolerance);
Act<StackedGuideDesign> AddText(const Role& piece, const MeshPtr& letters, bool engraved, int body = 0);
/// The one that was added last.
Act<StackedGuideDesign> RemoveText();

void Register();

}  // namespace StackedGuideWorkflow
