/*
 * Turns the result of the search into a position to show, or into a refusal with its reason.
 * Propose first checks that the screw would come out near its intended place, then goes through
 * the available sizes from best to worst and takes the first that is safe, sinking it a little if
 * need be. The position is built from that size and the found pose, with remarks on what the user
 * should check. Whether a nerve is traced on the tooth's side can be asked separately, before any
 * search.
 */
#include "VexelView/positioning/Proposal.h"

#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Safety.h"

namespace positioning {
namespace {

constexpr const char* NotEnoughBone =
    "Unable to position the implant. There may not be enough bone structure under the crown.";
constexpr const char* ScrewHoleMissed = "Positioning skipped. The optimization found a suboptimal position.";
constexpr const char* TooLarge =
    "The smallest selected implant from the database exceeds automatically detected space (diameter or length).\n"
    "Try selecting a different implant model that better fits the available bone.";
constexpr const char* Suboptimal = "Positions may be suboptimal. Possibly because of an inaccurate CPR curve.";
constexpr const char* CrownCorrected =
    "Crown orientation was automatically corrected. Verify implant position and correct the crown if needed.";
constexpr const char* NoNerve =
    "No nerve is traced on this side of the jaw. Check the implant's distance from the canal.";
constexpr const char* NerveFirst =
    "No nerve is traced on this side of the jaw. Trace it first, as an implant here can reach the canal.";
constexpr const char* NoRoots =
    "The roots of the teeth beside it aren't known. Check the implant's distance from them.";

// Without an angled abutment, the screw runs along the implant's axis from its top; with one, it
// runs along the abutment's direction from its pivot. The target is the crown's top, or the entry
// point if there is an abutment.
bool MissesScrewHole(const Site& site, const ImplantPose& pose, const OptimisedImplant& found) {
    Vec origin = pose.implantTopPoint, direction = pose.implantAxis, target = site.crownTopPoint;
    if (found.abutment) target = found.screwEntryPoint;
    if (found.abutment && found.abutment->IsAngled()) {
        const ScrewAxis axis(pose, *found.abutment);
        origin = axis.abutmentPivot;
        direction = axis.abutmentDirection;
    }
    const double distance = DistanceToRay(target, origin, direction);
    const double angle = AngleBetween(target - origin, direction) / Degree;
    Log({"distBetweenAbutmentAxisAndScrewEntryHole", "angleBetweenAbutmentAxisAndScrewEntryHole"}, distance, angle);
    // The allowed distance grows with the site's number: 1 below 2, 1.5 from 2 to 4, and 2 from 5.
    // A miss of 1.6 is thus refused at 4 and accepted at 6. The angle also catches a target that
    // lies behind the origin.
    return angle > 60 || distance > (site.number >= 5 ? 2 : site.number >= 2 ? 1.5 : 1);
}

/// The abutment's turn about the implant, from the side to which it leans to the crown's top.
double TurnOfAbutment(const Run& run, const Site& site, const ImplantPose& pose, const AbutmentLean& lean) {
    double turn = 0;
    if (lean.IsAngled()) {
        const Vec& out = pose.implantAxis;
        // The crown's top projected onto the implant's axis, so that the direction from here to
        // the top is square to the axis and can be measured as a turn about it.
        const Vec foot = pose.implantTopPoint + out * ml::dot(site.crownTopPoint - pose.implantTopPoint, out);
        Vec inward = ml::cross(site.toothPlaneNormal, out);
        // The cross product's sign depends on which way the plane's normal points, so it is turned
        // towards the middle of the dental curve.
        if (ml::dot(inward, run.curve.Center() - foot) < 0) inward = -inward;
        turn = std::round(FullAngleBetween(inward * lean.sign, site.crownTopPoint - foot, out) / Degree);
    }
    if (lean.sign < 0) turn += 180;
    // Brings 270 to -90, while 180 stays.
    return turn > 180 ? turn - 360 : turn;
}

struct Size {
    double width, height;
    int index = -1;  ///< in the catalogue
};

/// The sizes that may take the place of the one that was found, the best first: those that aren't larger, then the
/// nearest ones.
std::vector<Size> SizesLike(const Input& input, double width, double height) {
    constexpr double Tolerance = 0.125;
    // Sizes that are too large in neither measure come first, then those in one, then in both;
    // within a group, a difference in width counts double. For 4 x 10, the size 3.75 x 10 scores
    // 1.5² + 1 = 3.25 and goes before 4 x 9 with 1 + 2² = 5, and 4.25 x 10 comes after both.
    const auto rank = [&](const Size& size) {
        const int violations = (size.width > width + Tolerance) + (size.height > height + Tolerance);
        const double w = 2 * std::abs(width - size.width) + 1, h = std::abs(height - size.height) + 1;
        return std::pair(violations, w * w + h * h);
    };
    std::vector<Size> sizes;
    // The index is taken before sorting, so it still points into the catalogue afterwards.
    for (const ImplantSize& size : input.catalogue)
        sizes.push_back({size.diameter, size.length, static_cast<int>(sizes.size())});
    if (input.catalogue.empty()) {
        // Without a catalogue, sizes go down in steps of 0.25 to no less than 3 by 6. A width of
        // 3.6 gives 3.6, 3.35 and 3.1. The limits of 2.99 and 5.99 leave room for rounding.
        const double widest = std::max(width, 3.0), longest = std::max(height, 6.0);
        for (double w = widest; w > 2.99; w -= 0.25)
            for (double h = longest; h > 5.99; h -= 0.25) sizes.push_back({w, h});
    }
    std::ranges::stable_sort(sizes, {}, rank);
    return sizes;
}

/// The first size that is safe, and how much deeper than planned it has to sit for that: a wider one needs a wider part
/// of the ridge.
std::optional<std::pair<Size, double>> ChooseSize(const std::vector<Size>& sizes, const ImplantPose& pose,
                                                  const SafetyCheck& safety) {
    // All seven depths from 0 to 1.5 are tried before the next size, so a better size that sits
    // deeper wins over a worse one at the planned depth.
    for (const Size& size : sizes)
        for (double sunk = 0; sunk <= 1.5; sunk += 0.25)
            if (safety.Check(pose.Body(size.width / 2, size.height, -sunk)).IsSafe()) return std::pair(size, sunk);
    return std::nullopt;
}

// Joins the remarks that apply, one to a line; the text is empty if none does.
std::string Remarks(const Run& run, const Site& site, bool larger) {
    std::string text;
    const auto add = [&](bool applies, const char* remark) {
        if (applies) text += (text.empty() ? "" : "\n") + std::string(remark);
    };
    add(larger, TooLarge);
    add(site.cprOutsideOfBoneWarning, Suboptimal);
    add(site.yawCorrected, CrownCorrected);
    add(!IsNerveTraced(run, site.tooth), NoNerve);
    add(!run.teethMesh, NoRoots);
    return text;
}

}  // namespace

bool IsNerveTraced(const Run& run, const MissingTooth& tooth) {
    double middle = 0;
    for (const ml::vec3f& p : tooth.crown.points) middle += p.x / double(tooth.crown.points.size());
    const auto isLeft = [&](double x) { return x > run.curve.Center().x; };
    // The upper jaw always counts as traced. In the lower, the middle point of some nerve's line
    // must be on the same side of the curve's centre as the crown's mean x.
    return run.IsUpper() || std::ranges::any_of(run.input.nerves, [&](const Nerve& nerve) {
               return !nerve.line.empty() && isLeft(nerve.line[nerve.line.size() / 2].x) == isLeft(middle);
           });
}

xImplantPosition NeedsNerve(const MissingTooth& tooth) {
    xImplantPosition position;
    position.tooth = tooth.number;
    position.reason = NerveFirst;
    return position;
}

// Any status but ScrewHoleMissed gets the text about missing bone; Propose may replace it
// afterwards.
xImplantPosition Refused(const Site& site, PositioningStatus status) {
    xImplantPosition position;
    position.tooth = site.tooth.number;
    position.status = status;
    position.reason = status == PositioningStatus::ScrewHoleMissed ? ScrewHoleMissed : NotEnoughBone;
    position.yawCorrected = site.yawCorrected;
    return position;
}

xImplantPosition Propose(const Run& run, const Site& site, const OptimisedImplant& found) {
    const ImplantPose pose(site, found.parameters);
    if (MissesScrewHole(site, pose, found)) {
        logging::xGlobalLogger::GetLogger()->WriteString("Implant positioning failed: Screw hole missed.");
        return Refused(site, PositioningStatus::ScrewHoleMissed);
    }

    const double width = found.parameters[Width], height = found.parameters[Height];
    const SafetyCheck safety(run.input, run.standing, BoneFor(run, site), pose.implantTopPoint);
    const auto chosen = ChooseSize(SizesLike(run.input, width, height), pose, safety);
    if (!chosen) {
        xImplantPosition refused = Refused(site, PositioningStatus::NotEnoughBone);
        // If the found size itself would be safe, the bone isn't what is lacking but a small
        // enough size in the catalogue, and the reason says so.
        const bool fits = safety.Check(pose.Body(width / 2, height)).IsSafe();
        if (fits && !run.input.catalogue.empty()) refused.reason = TooLarge;
        return refused;
    }
    const auto& [size, sunk] = *chosen;

    xImplantPosition position;
    position.tooth = site.tooth.number;
    position.status = site.cprOutsideOfBoneWarning ? PositioningStatus::OutsideOfBone : PositioningStatus::Placed;
    // Only a size from the catalogue can be called too large. If 3.3 was found and 3.5 is taken,
    // 3.5 > 3.425 adds the remark.
    position.reason =
        Remarks(run, site, size.index >= 0 && (size.width > width + 0.125 || size.height > height + 0.125));
    position.implantWidth = size.width;
    position.implantHeight = size.height;
    position.size = size.index;
    // Sinking moves the apex, not the length: a height of 10 sunk by 0.5 ends 10.5 from the
    // planned top, so the implant's own top lies 0.5 below it.
    position.apexPoint = ml::vec3f(pose.implantTopPoint + pose.turnedDepthAxis * (size.height + sunk));
    position.implantAxis = ml::vec3f(pose.implantAxis);
    position.referenceDir = ml::vec3f(ml::normalized(ml::cross(pose.turnedDepthAxis, pose.turnedLateralAxis)));
    if (found.abutment) {
        position.abutmentAngle = static_cast<int>(std::lround(found.abutment->angle));
        position.abutmentAxisAngle = TurnOfAbutment(run, site, pose, *found.abutment);
    }
    position.yawCorrected = site.yawCorrected;
    Log({"pPositionedImplants.back().pToothInfo->GetNumber()", "pPositionedImplants.back().implantWidth",
         "pPositionedImplants.back().implantHeight", "pPositionedImplants.back().abutmentAngle",
         "pPositionedImplants.back().abutmentAxisAngle"},
        site.number, position.implantWidth, position.implantHeight, position.abutmentAngle, position.abutmentAxisAngle);
    return position;
}

}  // namespace positioning
