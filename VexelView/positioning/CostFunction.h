#pragma once

#include "VexelView/positioning/CostFactors.h"
#include "VexelView/positioning/ImplantParameters.h"

namespace positioning {

/// An angled abutment: its angle in degrees, and 1 or -1 for the side to which it leans.
struct AbutmentLean {
    double angle = 0, sign = 0;
    bool IsAngled() const { return std::abs(angle) > 1e-6; }
};

/// The line of a screw through an angled abutment.
struct ScrewAxis {
    Vec abutmentPivot, abutmentDirection;
    ScrewAxis(const ImplantPose& pose, const AbutmentLean& lean);
};

/// The sleeve that a guide needs for an implant of that width; nothing when no sleeves are known.
std::optional<Cylinder> SleeveOf(const Run& run, const ImplantPose& pose, double width);

/// How bad an implant is. Low: deep in the bone with enough of it on all sides, away from nerves and from what guides
/// need, long and wide, and pointing to where the screw leaves the crown. Any number of threads may call it while the
/// members stay as they are.
class CostFunction {
public:
    CostFunction(const Run& run, const Site& site);

    /// Parameters in the units of `scales`; fewer than seven are worse than everything.
    double operator()(const Parameters& scaled) const;
    /// The same, with all terms in the log.
    double Explain(const Parameters& scaled) const;

    ParameterScales scales;
    double costHeightBaseValue;  ///< longer implants gain little
    std::optional<AbutmentLean> optimizationAbutmentAngle;

private:
    class Terms;
    struct Screw {
        Vec entry;  ///< where it should leave the crown
        double distance, angle, toPlane;
    };

    void Evaluate(const Parameters& scaled, Terms& terms) const;
    void AddCollisions(const ImplantPose& pose, const Parameters& p, Terms& terms) const;
    void AddSizes(const ImplantPose& pose, const Parameters& p, const CostFactors& f, Terms& terms) const;
    void AddDirections(const ImplantPose& pose, const Parameters& p, const CostFactors& f, Terms& terms) const;
    void AddBone(const ImplantPose& pose, const Parameters& p, const CostFactors& f, Terms& terms) const;
    Screw MeasureScrew(const ImplantPose& pose, const Parameters& p) const;
    double DistanceOverCrownRadius(const ImplantPose& pose, const Parameters& p) const;

    const Run& m_run;
    const Site& m_site;
    CostFactors m_main, m_abutment;
};

}  // namespace positioning
