#pragma once

#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/PlacedTexts.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// How the analog of a planned implant, or a planned pin, goes into the model.
struct PlannedWay {
    int number = 0;  ///< the tooth, or behind 100 the place of the pin
    int isPin = 0;
    ml::vec3f out;
    float access = 0;
    bool operator==(const PlannedWay&) const = default;
};

/// Round holes that the user can cut at a planned implant: one from above down to its platform, one below that.
struct PlannedCylinders {
    int number = 0;  ///< the tooth
    ml::vec3f platform, out;
    float topLength = 0, bottomLength = 0;
    bool operator==(const PlannedCylinders&) const = default;
};

/// A printable model of a scanned jaw.
struct ModelDesign : Design {
    float height = 5;
    bool adjustHeight = true;
    ml::vec3f up;  ///< out of the jaw, across the bottom; without a length as the scan's rim lies
    bool shell = true;
    float shellThickness = 2;
    bool drain = true;
    float drainHeight = 2;
    float drainChannels = 8;
    float drainAside = 0, drainAhead = 0, drainTurn = 0;  ///< as in DrainPlace
    bool grid = false;                                    ///< bars across the opening below
    float gridSquareSize = 4, gridRotation = 45, gridThickness = 0.45f, gridHeight = 0.8f;
    bool analogHoles = true;  ///< for what the plan had when the model was begun
    std::vector<PlannedWay> ways;
    std::vector<PlannedCylinders> cylinders;
    float topRadii = 0, bottomRadii = 0;  ///< of all cylinders
    bool extrusionsSubtracted = false;    ///< they are cut out
    std::vector<int> leftOut;             ///< numbers of implants and pins for which the user wants no hole
    std::vector<int> withoutHole;         ///< teeth with planned implants whose jaw has no scan here
    QString texts;                        ///< on the model, as placedtexts writes them

    /// Pins have letters.
    QString PlaceOf(const Part& part) const;
    /// Of a planned implant or pin, by its number.
    bool GetsHole(int number) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("ExtrusionHeight", &ModelDesign::height);
        field("AdjustExtrusionHeight", &ModelDesign::adjustHeight);
        field("ExtrusionDirection", &ModelDesign::up);
        field("Shell", &ModelDesign::shell);
        field("ShellThickness", &ModelDesign::shellThickness);
        field("Drain", &ModelDesign::drain);
        field("DrainHeight", &ModelDesign::drainHeight);
        field("DrainNumberOfChannels", &ModelDesign::drainChannels);
        field("DrainAside", &ModelDesign::drainAside);
        field("DrainAhead", &ModelDesign::drainAhead);
        field("DrainTurn", &ModelDesign::drainTurn);
        field("BottomGridPattern", &ModelDesign::grid);
        field("BottomGridSquareSize", &ModelDesign::gridSquareSize);
        field("BottomGridRotation", &ModelDesign::gridRotation);
        field("BottomGridThickness", &ModelDesign::gridThickness);
        field("BottomGridHeight", &ModelDesign::gridHeight);
        field("AnalogHoles", &ModelDesign::analogHoles);
        field("AnalogExtrusions", &ModelDesign::ways);
        field("CylindricalExtrusions", &ModelDesign::cylinders);
        field("TopExtrusionRadii", &ModelDesign::topRadii);
        field("BottomExtrusionRadii", &ModelDesign::bottomRadii);
        field("ExtrusionsSubtracted", &ModelDesign::extrusionsSubtracted);
        field("ExtrusionsLeftOut", &ModelDesign::leftOut);
        field("ExtrusionsWithoutScan", &ModelDesign::withoutHole);
        field("ReconstructionTexts", &ModelDesign::texts);
    }
};

namespace ModelWorkflow {

/// The finished model without its text.
inline constexpr Role Blank{"ModelShellMeshId", TCADObjectType::Model, "Model Without Text"};

/// The blank before round holes were cut out of it.
inline constexpr Role Uncut{"ModelMeshId", TCADObjectType::Model, "Model Without Holes"};
/// What can be cut out of the finished model at planned implants, by their teeth.
inline constexpr Role TopExtrusion{"TopExtrusionId", TCADObjectType{71}, "Top Extrusion"};
inline constexpr Role BottomExtrusion{"BottomExtrusionId", TCADObjectType{70}, "Bottom Extrusion"};

/// What the model leaves free for the plan, by its number.
inline constexpr Role Extrusion{"ExtrusionIdx", TCADObjectType{73}, "Analog Extrusion"};

/// What a model leaves free for an implant or a pin of the plan.
struct PlannedHole {
    int tooth = 0;  ///< 0 for pins
    bool isPin = false;
    MeshPtr body;      ///< where it lies in the patient; may be open
    ml::vec3f out;     ///< of the jaw
    float access = 0;  ///< how far from the body the way in is free
    /// Of the implant, with the diameters and lengths of its cylinders; lengths of 0: it has none.
    ml::vec3f platform{};
    float topDiameter = 0, topLength = 0, bottomDiameter = 0, bottomLength = 0;
};
/// Who has a plan installs this. New models ask it.
extern std::function<std::vector<PlannedHole>()> FindPlannedHoles;

extern const Workflow<ModelDesign> Table;

/// Where settings keep the shape that the last model got; the page for models of the plan shares it.
inline constexpr const char* ShapeSettings = "BoundaryEdgesExtrudeWidget";
/// Calls `visit(key, member, least, most)` for each value of it.
void EachRemembered(auto&& visit) {
    visit("Shell", &ModelDesign::shell, 0, 1);
    visit("ShellThickness", &ModelDesign::shellThickness, 0.5, 10);
    visit("DrainCut-Off", &ModelDesign::drain, 0, 1);
    visit("No.OfChannels", &ModelDesign::drainChannels, 2, 20);
    visit("Height", &ModelDesign::drainHeight, 0.1, 10);
    visit("Auto-AdjustModelHeight", &ModelDesign::adjustHeight, 0, 1);
    visit("ExtrusionHeight", &ModelDesign::height, 2, 50);
    visit("BottomGridPattern", &ModelDesign::grid, 0, 1);
    visit("SquareSize", &ModelDesign::gridSquareSize, 1, 20);
    visit("Rotation", &ModelDesign::gridRotation, -180, 180);
    visit("Thickness", &ModelDesign::gridThickness, 0.05, 3);
    visit("GridHeight", &ModelDesign::gridHeight, 0.1, 5);
}
/// Gives a new model that shape. `alone`: the other jaw gets none with it.
void TakeRemembered(ModelDesign& design, bool alone);

xModelBuilder::ModelShape ShapeOf(const ModelDesign& design, xPolyData* scan);
/// Refuses when the scan was deleted.
Status NeedsScan(Design& design, Job& job);

/// The jaw's model is made of another scan.
Act<ModelDesign> TakeScan(int jaw, const MeshPtr& scan);
/// The direction in which the models stand on their bottoms; the other way round for the jaw that it leads into.
/// Zero: as the scans' rims lie.
Act<ModelDesign> SetUp(const ml::vec3f& way);
/// Moves the jaw's drains across its bottom and turns them.
Act<ModelDesign> MoveDrains(int jaw, const ml::vec3f& way, float turn);
/// Of all round holes, also of those that are cut next.
Act<ModelDesign> SetExtrusionRadii(float bottom, float top);
/// Cuts the round holes out of the blank, or fills them again. The texts have to be written anew after that.
Act<ModelDesign> SubtractExtrusions(bool subtract);
/// Leaves a planned implant or pin out, or takes it in again; by the name that it has in the views.
Act<ModelDesign> SwitchHole(const QString& name);
/// The same holes again, after the room around analogs has changed.
Act<ModelDesign> RenewHoles(const std::vector<PlannedHole>& holes);

/// Takes the plan's implants and pins anew. False when they are as they were. For the GUI thread.
bool FollowPlan(Reconstruction<ModelDesign>& workflow);

struct Letters {
    MeshPtr body;
    bool engraved = true;
};
/// Replaces the texts on the jaw's model: the letters are cut out of the blank or added to it. Without any the blank is
/// the model again.
Act<ModelDesign> SetTexts(int jaw, const std::map<int, PlacedText>& texts, const std::vector<Letters>& letters);

void Register();

}  // namespace ModelWorkflow
