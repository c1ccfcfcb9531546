#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/teeth/ToothHull.h"

namespace teeth {

/// One tooth of a setup.
struct RowTooth {
    int number = 0;  ///< 11 to 48
    ToothPose pose;
    std::shared_ptr<const ToothHull> hull;

    ml::vec3d Centre() const { return pose(hull->Centre()); }
};

/// A tooth that lies in the patient without axes of its own.
struct PlacedMesh {
    int number = 0;
    xPolyData* mesh = nullptr;
    ml::vec3d up;  ///< out of the gum
};
/// Finds their axes from how they stand beside each other. A tooth without any other of its jaw gets any that are
/// upright. In the order given.
std::vector<RowTooth> RowOf(std::span<const PlacedMesh> teeth);

/// The teeth's centres, a list for each row without a gap, from the patient's left to the right.
std::vector<std::vector<ml::vec3d>> ChainsOf(std::span<const RowTooth> teeth);

/// What the hand does to one tooth, and what the others make of it.
struct ToothMove {
    enum class Kind {
        Shift,  ///< teeth behind it in the row follow like links of a chain
        Turn,   ///< the `following` turn, too, the less the farther away they are
        Bend,   ///< the row behind it swings with it
    };
    int tooth = 0;
    Kind kind = Kind::Shift;
    /// In the tooth's own axes: the way, or the direction to turn around, as long as there are degrees.
    ml::vec3d amount{};
    std::vector<int> following{};  ///< teeth that take part though they needn't
    double falloff = .5;           ///< of turns, from one tooth to the next
    bool mirrored = false;         ///< the same happens on the other side of the jaw
    bool opposing = false;         ///< the antagonist goes along, with its row
};

/// Moves the teeth, and then closes the contacts. Both jaws may be in one list, in any order.
void MoveTooth(std::span<RowTooth> teeth, const ToothMove& move);

/// Pushes teeth along their rows until neighbours just touch: no overlap and no gap, to a thousandth of a millimetre.
/// In each unbroken row the tooth nearest to the midline stays, and the others settle outwards from it.
void CloseContacts(std::span<RowTooth> teeth);

/// Pushes some teeth, all by the same way, out of the others of their jaw. Only they move.
void FreeTeeth(std::span<RowTooth> teeth, std::span<const int> moved);

}  // namespace teeth
