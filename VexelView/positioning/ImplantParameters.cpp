/*
 * Turns the numbers of the search into an implant's place, and sets the limits within which they
 * may move. `SearchSpace` gives start and limits in real units, `ParameterScales` maps them to the
 * range -1 to 1 and back, and `ImplantPose` and `capImplantWidth` need real units again, so values
 * from the search must be unscaled first.
 */
#include "VexelView/positioning/ImplantParameters.h"

namespace positioning {

ImplantPose::ImplantPose(const Site& site, std::span<const double> p)
    : m_axis(site.toothPlaneNormal), m_first(p[FirstCylinderAngle]), m_second(p[SecondCylinderAngle]) {
    // The second turn goes about the lateral axis as the first one left it. `Turned` uses this
    // axis, so it must be set before the calls below.
    m_across = ml::normalized(Turn(site.lateralAxis, m_axis, m_first));
    implantTopPoint = site.selectedCandidate.point + site.depthAxis * p[Depth] + site.lateralAxis * p[LateralOffset] +
                      site.toothPlaneNormal * p[MesioDistalOffset];
    turnedDepthAxis = ml::normalized(Turned(site.depthAxis));
    turnedLateralAxis = ml::normalized(Turned(site.lateralAxis));
    implantAxis = -turnedDepthAxis;
}

void ParameterScales::pScaleParameterSet(xReg2D3D::xOptimizationParameters& set) {
    m_scales.assign(set.getLower().size(), {});
    for (std::size_t i = 0; i < m_scales.size(); ++i) pScaleParameterEntry(set, i);
}

// Expects the entry in real units, as its range is read to find the scale. A range of 2 to 6 with
// value 3 gives centre 4 and half range 2, and becomes -1 to 1 with value -0.5.
void ParameterScales::pScaleParameterEntry(xReg2D3D::xOptimizationParameters& set, std::size_t i) {
    double &lower = set.getLower()[i], &upper = set.getUpper()[i], &value = set.getParameters()[i];
    Scale& scale = m_scales[i];
    scale.center = (upper + lower) / 2;
    scale.halfRange = upper - scale.center;
    // A fixed parameter has no range; 1 avoids dividing by zero and puts both limits at 0.
    if (std::abs(scale.halfRange) < std::numeric_limits<double>::epsilon()) scale.halfRange = 1;
    for (double* x : {&lower, &upper, &value}) *x = (*x - scale.center) / scale.halfRange;
    set.setOptimizableParameters(set.getOptimizableFlags());
}

Parameters ParameterScales::pScaleParameters(Parameters values) const {
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = (values[i] - m_scales[i].center) / m_scales[i].halfRange;
    return values;
}

Parameters ParameterScales::pUnscaleParameters(Parameters values) const {
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = values[i] * m_scales[i].halfRange + m_scales[i].center;
    return values;
}

xReg2D3D::xOptimizationParameters SearchSpace(const Run& run, const Site& site) {
    const SiteCandidate& c = site.selectedCandidate;
    const Vec &out = site.dirPlaneOriginToClosestPoint, &top = site.crownTopPointOnPlane;
    const double aside = std::ceil(DistanceToRay(c.point, site.closestPoint, site.lateralAxis));
    const double toCrown = AngleBetween(out, top - (site.closestPoint - out * c.depth)) / Degree;

    // Wider towards the side on which the crown stands.
    double lean = std::max(25.0, 0.75 * toCrown), shift = std::max(3.0, DistanceToRay(top, c.point, out) - 1);
    double leanBack = -15, shiftBack = -3;
    // The crown is on the negative side, so both ranges are mirrored: a lean of -15 to 25 becomes
    // -25 to 15.
    if (ml::dot(top - c.point, site.lateralAxis) < 0) {
        lean = -lean;
        shift = -shift;
        leanBack = 15;
        shiftBack = 3;
    }
    const auto [leanLow, leanHigh] = std::minmax(lean, leanBack);
    const auto [shiftLow, shiftHigh] = std::minmax(shift, shiftBack);
    // With height 12 and `aside` 2 this is min(6, 5, 6) = 5. The floor of 1.5 leaves some room in
    // low bone.
    const double deepest = std::max(1.5, std::min({std::ceil(c.height) - 6, 7 - aside, 6.0}));
    // Start, lower and upper limits. The lower ones for width and height give way to a smaller
    // candidate, so that the start doesn't fall below them.
    return {{0, 0, 0, c.width, c.height, 0, 0, 10},
            {-aside, shiftLow, -2, std::min(3.0, c.width), std::min(6.0, c.height), leanLow, -15, 5},
            {deepest, shiftHigh, 2, std::min<double>(run.sizes.maxWidth, site.maxApproximateWidth + 0.5),
             std::min<double>(run.sizes.maxHeight, site.maxApproximateHeight + 1), leanHigh, 15, 30},
            std::nullopt};
}

void capImplantWidth(Parameters& p, const Run& run, const Site& site) {
    // Its own width is the default, so a short implant for number 6 or above meets no limit from
    // the chain below.
    double most = p[Width];
    if (site.number <= 3)
        most = 4;
    else if (site.number <= 5 || p[Height] > 11)
        most = 5;
    else if (p[Height] > 8)
        most = 5.5;
    // A radius of 3.5 allows 2 * (3.5 - 1.5) = 4; narrow crowns still allow 3.
    if (!run.teethMesh) most = std::min(most, std::max(3.0, 2 * (site.crownAverageRadius - 1.5)));
    p[Width] = std::min(p[Width], most);
}

}  // namespace positioning
