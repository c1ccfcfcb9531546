#pragma once

#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/stackedguides/SplitShell.h"

namespace stacked {

/// A column that holds a pin's or an implant's sleeve. Lengths in mm, angles in degrees.
struct SupportShape {
    float Diameter = 5;
    float Angle = 0;      ///< by which it widens into the jaw
    float Roundness = 0;  ///< of its edge at the sleeve's outer end
    int Notches = 0;      ///< bars that stand out around that end, by which a drill holder finds its turn
    float NotchesHeight = 1.5f, NotchesThickness = 1, NotchesLength = 1, NotchesRotation = 180;

    bool operator==(const SupportShape&) const = default;
};
/// From the sleeve's outer end inwards. `grow` makes it larger all around.
Result<xPolyDataPtr> MakeSupport(const GuideSleeve& sleeve, const SupportShape& shape, double length, double grow = 0,
                                 Job& job = Job::Silent());

struct Support {
    GuideSupport Held;  ///< its sleeve tells the place; the bores are cut out of whatever holds it
    SupportShape Shape;
    bool IsWhole = false;  ///< it reaches as far as its sleeve, wherever the piece ends that bears it
};

/// How far a support reaches from its sleeve's outer end, so that all of its end lies in the jaw.
double ReachOf(const GuideSleeve& sleeve, const SupportShape& shape, xPolyData* patient);

/// Gives the base a support for each pin, and the way for it. The other pieces come free of the base, as below.
/// Null ones stay out. `patient`: a closed body that nothing may reach into. Fails with the name of the pin that the
/// base can't hold.
Status AttachPins(GuidePieces& pieces, const std::vector<Support>& pins, xPolyData* patient, const GuideLevels& levels,
                  Job& job = Job::Silent());

/// What the supports on the base need while another piece is put over them and taken off, along the way out of the jaw:
/// nothing of it may lie beneath them.
Result<std::vector<xPolyDataPtr>> MakeRooms(const std::vector<Support>& pins, xPolyData* patient,
                                            const GuideLevels& levels, Job& job = Job::Silent());
/// Takes that out of a piece, with the ways of the pins and the finished base. Leaves the largest part.
Result<xPolyDataPtr> KeepOffBase(xPolyDataPtr piece, const std::string& step, const std::vector<Support>& pins,
                                 const std::vector<xPolyDataPtr>& rooms, xPolyData* base, Job& job = Job::Silent());

/// A plate over the bone that is left, within an outline, up to the height of the carrier. `away`: from that bone.
/// `least`: how thick it stays where it would be thinner; it may come nearer to the bone then.
Result<xPolyDataPtr> MakePlate(const std::vector<ml::vec3f>& outline, xPolyData* reduced, float away, double least,
                               const GuideLevels& levels, Job& job = Job::Silent());

/// Gives a piece the supports of implants, from a height on upwards, and bodies that join them to it. The result keeps
/// off the base. Fails with the name of the sleeve that it can't hold.
Result<xPolyDataPtr> AttachSleeves(xPolyData* piece, const std::vector<Support>& sleeves,
                                   const std::vector<xPolyData*>& joined, xPolyData* base, double from,
                                   const GuideLevels& levels, Job& job = Job::Silent());

/// A closed body, wider by that all around.
Result<xPolyDataPtr> Grow(xPolyData* body, float distance, Job& job = Job::Silent(), double spacing = 0.3);

}  // namespace stacked
