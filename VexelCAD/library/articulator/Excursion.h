#pragma once

#include <array>
#include <functional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"

/// How the lower jaw moves in an articulator. The frame as for Placement.h; lengths in mm, angles in degrees.
namespace articulator {

/// Where a condyle gets to while it slides forward, from where it rests: a place each `Step` mm.
struct CondylarPath {
    static constexpr double Step = 0.05, Longest = 12;
    std::vector<ml::vec3d> straight;  ///< when both slide
    std::vector<ml::vec3d> sideways;  ///< when the jaw moves to the other side
};
/// Along the guide's surface above the condyle and, unless that is null, the one beside it. Where there is none the way
/// is straight.
CondylarPath FindCondylarPath(xPolyData* roof, xPolyData* wall, const ml::vec3d& condyle);

/// What leads one condyle. Without a path it moves straight ahead.
struct CondylarGuide {
    double inclination = 0;   ///< its way leads down
    double bennettAngle = 0;  ///< and towards the middle, when the jaw moves to the other side
    double sideShift = 0;     ///< towards the middle, before it moves ahead then
    CondylarPath path = {};
};
struct Joints {
    double width = 110;                   ///< between the condyles
    std::array<CondylarGuide, 2> guides;  ///< left, right
    bool inclinesFirst = false;           ///< before the Bennett angle turns the way
};

/// As projects and panels count them.
enum class TMovementMode : int { Protrusion = 0, Retrusion = 1, LaterotrusionLeft = 2, LaterotrusionRight = 3 };

/// A place of the lower jaw, told by those of its condyles and how far it is open.
struct Excursion {
    ml::vec3d left, right;

    /// What leads there from where it rests. It opens about the line between the condyles.
    teeth::ToothPose At(double opening) const;
};
/// `amount`: of the way ahead, or back. Laterotrusion begins below 0, with minus the side shift of the other condyle.
Excursion Move(const Joints& joints, TMovementMode mode, double amount);

/// How far the jaw is open when it is closed until something stops it. 0 when nothing does. `near`: where it was
/// shortly before.
double CloseJaw(const std::function<bool(double opening)>& collides, double near = 0);

}  // namespace articulator
