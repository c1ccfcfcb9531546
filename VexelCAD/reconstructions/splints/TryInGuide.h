#pragma once

#include <optional>

#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/splints/Strips.h"

/// Balls on a guide that tell in a CT where it lay.
struct TTryInLandmarks {
    float Diameter = 4, Roundness = 0.1f;  ///< in mm; of the edges
    bool Subtract = true;                  ///< they are holes, for a material that shows
};

struct TryInDesign : DentureDesign, TTryInLandmarks {
    float bottomOffset = 2.5f;  ///< half the wall's width on the base
    float planeShift = 0;       ///< of the plane in which both walls end, towards the upper jaw
    /// That plane as the user has turned it: its middle, and a place above that. Empty: half way between the ridges.
    std::vector<ml::vec3f> turnedPlane;
    ml::vec3d wallAxis;  ///< along which the wall rises, where the user has turned it; without a length: out of the gum
    /// By which the user has shaped the wall, one after the other. Empty: as the values above have it.
    std::vector<ml::vec3f> wallCurves;
    TStrips strips;
    float stripRoundness = 0.1f;  ///< of the edges that they leave, in mm

    /// Landmarks and strips are counted.
    QString PlaceOf(const Part& part) const;

    static void Fields(auto&& field) {
        DentureDesign::Fields(field);
        field("BottomOffset", &TryInDesign::bottomOffset);
        field("PlaneShift", &TryInDesign::planeShift);
        field("PlanePoints", &TryInDesign::turnedPlane);
        field("Axis", &TryInDesign::wallAxis);
        field("WallCurves", &TryInDesign::wallCurves);
        field("LandmarksDiameter", &TryInDesign::Diameter);
        field("LandmarksRoundness", &TryInDesign::Roundness);
        field("LandmarksSubtract", &TryInDesign::Subtract);
        field("Strips", &TryInDesign::strips);
        field("StripsRoundness", &TryInDesign::stripRoundness);
    }
};

/// Guides to try new teeth and the bite in: a base on each jaw with a wall as high as the other jaw's lets it, and new
/// front teeth in the upper one. Designs are those of dentures, whose panels take part.
namespace TryInGuide {

enum Step : int {
    Blockout = 0,
    GuideBase = 1,
    TeethLandmark = 2,
    ReferenceWall = 3,
    TeethPlacement = 4,
    GingivalAttachment = 7,
    Modelation = 8,
    Finalized = 9,
    ModelSetup = 10,
    ObjectPlacement = 11,
    ExportGuides = 12
};

/// Whether new ones begin with their scans being laid straight: where nothing else tells how they lie.
bool& BeginsWithPlacement();

inline constexpr Role Wall{"WallIds", TCADObjectType{243}, "Denture Wall"};
/// In which the jaw's wall ends.
inline constexpr Role WallPlane{"WallPlaneIds", TCADObjectType{199}, "Reference Plane"};
/// For the guides to be printed with.
inline constexpr Role GuideModel{"GuideModelId", TCADObjectType::Model, "TIRx GUIDE Model"};
/// Numbered from 1 through both jaws.
inline constexpr Role Landmark{"AttachmentIds", TCADObjectType{153}, "Landmark"};

/// Cut out of the guide, so that the gum is seen. Numbered from 1.
inline constexpr Role Strip{"StripIds", TCADObjectType::Generic, "Strip"};

extern const Workflow<TryInDesign> Table;

/// From the jaw's ridge straight to the plane in which its wall ends. Nothing before the landmarks are placed.
std::optional<std::array<ml::vec3d, 2>> WallHeight(const TryInDesign& design);
ml::vec3d AxisOf(const TryInDesign& design);
/// The jaw's wall rises along another way.
Act<TryInDesign> TurnAxis(int jaw, const ml::vec3d& axis);
/// The same for both jaws, so that their walls still meet.
Act<TryInDesign> ShapeWalls(float bottomOffset, float planeShift);
/// So that they end where the user has moved their plane to, which is given as a mesh. `jaw`: the only one that is
/// meant; below 0: both.
Act<TryInDesign> TurnWalls(MeshPtr plane, int jaw = -1);
/// With all that stands on its scan. The finished guide comes back to where that lay.
Act<TryInDesign> MoveJaw(int jaw, const teeth::ToothPose& way);
/// What brings the wall of the lower jaw onto that of the upper one.
teeth::ToothPose FindAlignment(const TryInDesign& lower, const TryInDesign& upper);
/// Between the tops of both walls where they are farthest from each other, in mm.
float FindGap(const TryInDesign& lower, const TryInDesign& upper);

/// Of that design's wall, as they are now (dentures::WallCurves).
Result<std::vector<std::vector<ml::vec3f>>> FindWallCurves(const TryInDesign& design);
/// One jaw's wall follows its curves. Other ways to shape it begin anew.
Act<TryInDesign> MoveWallCurves(int jaw, const std::vector<std::vector<ml::vec3f>>& curves);

MeshPtr MakeLandmark(const ml::vec3d& place, float diameter);
Act<TryInDesign> AddLandmark(int jaw, int number, const ml::vec3d& place);
/// From that number on.
Act<TryInDesign> RemoveLandmarks(int from);
/// Those that are there change, too.
Act<TryInDesign> ShapeLandmarks(const TTryInLandmarks& shape);
/// They become part of the finished guide.
Status JoinLandmarks(TryInDesign& design, Job& job);

/// A new one lies behind the front teeth, from where the user drags it to its place.
Act<TryInDesign> AddStrip(int jaw, int number);
Act<TryInDesign> LayStrip(int jaw, int number, const BarPath& path);
Act<TryInDesign> RemoveStrips(const std::vector<int>& numbers);
Act<TryInDesign> RoundStrips(float roundness);
/// Out of the finished guide.
Status SubtractStrips(TryInDesign& design, Job& job);

void Register();

}  // namespace TryInGuide
