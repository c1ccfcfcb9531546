#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "VexelView/positioning/BoneSegmentation.h"

/// Proposes an implant for each missing tooth, from the shape of the bone, the planned crowns, the nerves and the
/// dental curve. Everything is plain data in millimetres, in one right-handed frame whose z points up to the head.
///
///     positioning::Input input;                // fill it on the GUI thread
///     Job job(progress);                       // Cancel() stops the run within a second
///     worker: auto implants = positioning::AutomaticPositioning(input, job);

/// The diameters and lengths that may be proposed.
struct xImplantSizeRange {
    float minWidth = 3, maxWidth = 6;
    float minHeight = 6, maxHeight = 15;
};

/// The room that the guide sleeves of one implant diameter need above the implant.
struct xSleeveGroup {
    float implantDiameter = 0;
    float maxDiameter = 0;
    float minDistanceFromImplant = 0;
    float maxLength = 0;
};

/// Callers know these numbers.
enum class PositioningStatus {
    Skipped = 0,          ///< the entry has no crown, or the nerve that runs below it isn't traced
    NotEnoughBone = 1,    ///< nothing fits under the crown without leaving the bone or touching a nerve
    ScrewHoleMissed = 2,  ///< what fits doesn't point to the crown
    OutsideOfBone = 3,    ///< placed, but the dental curve doesn't run through the bone here: look at it again
    Placed = 4,
};

/// What is proposed for one tooth. Without an implant only the tooth, the status and the reason count.
struct xImplantPosition {
    int tooth = 0;
    PositioningStatus status = PositioningStatus::Skipped;
    std::string reason;            ///< a sentence for the user: why there is no implant, or what to check; may be empty
    double implantWidth = 0;       ///< diameter
    double implantHeight = 0;      ///< length
    ml::vec3f apexPoint;           ///< middle of the apical end
    ml::vec3f implantAxis;         ///< unit vector from there to the coronal end
    ml::vec3f referenceDir;        ///< unit vector across the axis: the implant's turn
    int abutmentAngle = 0;         ///< degrees; 0: a straight abutment
    double abutmentAxisAngle = 0;  ///< the abutment's turn about the axis, -180 to 180 degrees
    bool yawCorrected = false;     ///< the crown's turn about its axis didn't fit the dental curve and was corrected
    int size = -1;                 ///< the place in `Input::catalogue`; -1 without a catalogue

    bool IsPlaced() const { return status >= PositioningStatus::OutsideOfBone; }
    ml::vec3f TopPoint() const { return apexPoint + implantAxis * static_cast<float>(implantHeight); }
};

namespace positioning {

/// A traced canal: the line through its middle.
struct Nerve {
    std::vector<ml::vec3f> line;
    float diameter = 2;
};

/// Another implant or pin that new ones keep clear of.
struct Standing {
    ml::vec3f apex, top;
    float diameter = 0;
    float distance = 0;  ///< between its surface and that of a new implant
};

struct MissingTooth {
    int number = 0;   ///< 10 x quadrant + number in the quadrant
    Surface crown;    ///< as planned, in its place. `StandInCrown` makes one where none is planned
    ml::vec3f axis;   ///< from the root to the top of the crown; zero: straight out of the jaw
    ml::vec3f along;  ///< across the crown, from one neighbour to the other; zero: along the dental curve
};

struct ImplantSize {
    float diameter = 0, length = 0;
};

struct Input {
    TActiveJaw jaw = TActiveJaw::Mandible;
    std::vector<MissingTooth> missing;
    std::vector<ml::vec3f> dentalCurve;  ///< its points, from one end of the arch to the other

    Surface bone;   ///< closed; when it is empty, `segmentation` finds bone and teeth
    Surface teeth;  ///< those in the jaw, with their roots; may be empty
    std::shared_ptr<BoneSegmentation> segmentation;

    std::vector<Nerve> nerves;
    float nerveDistance = 2;  ///< that every implant keeps from the surface of every canal
    std::vector<Standing> standing;
    float implantDistance = 3;  ///< between two implants of this run
    Surface scan;               ///< of the same jaw, for the room that sleeves have; may be empty

    xImplantSizeRange sizes;
    std::vector<xSleeveGroup> sleeves;   ///< may be empty
    std::vector<ImplantSize> catalogue;  ///< what can really be placed; only these are proposed. Empty: any size
    bool positionAbutments = false;      ///< choose angled abutments where a straight one misses the crown
    std::vector<int> abutmentAngles;     ///< that there are, in degrees; empty: the usual ones
    unsigned seed = 1;                   ///< the same input and seed give the same implants
};

/// One entry for each missing tooth, in their order. Fails when nothing can be tried (no dental curve, no bone), and
/// with `Cancelled`.
Result<std::vector<xImplantPosition>> AutomaticPositioning(const Input& input, Job& job = Job::Silent());

/// How a placed implant lies. Ask it again when an implant of another size or shape takes a proposal's place.
struct Clearance {
    bool inBone = false;         ///< wholly, from its top to its apex
    std::optional<float> nerve;  ///< to the surface of the nearest canal; negative inside. Empty without nerves
    bool keepsDistance = true;   ///< from every nerve, and from what stands there
    bool IsSafe() const { return inBone && keepsDistance; }
};
/// `top` is the middle of the coronal end, `axis` the unit vector out of the bone. Uses the input's bone, which must
/// not be empty, its nerves and what stands in the jaw.
Clearance CheckImplant(const Input& input, const ml::vec3f& top, const ml::vec3f& axis, float diameter, float length);

/// A closed crown of the usual size for a tooth, for places without a planned one. `middle` is its middle.
Surface StandInCrown(int tooth, const ml::vec3f& middle, const ml::vec3f& axis, const ml::vec3f& along);

}  // namespace positioning
