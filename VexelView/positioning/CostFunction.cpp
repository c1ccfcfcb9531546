/*
 * Rates an implant's pose and size as a sum of costs. Evaluate turns scaled parameters into a pose
 * and passes it through four groups of terms, which share a Terms object that belongs to one call.
 * Their order matters: AddCollisions decides whether the implant is in the bone, which AddBone
 * needs, and AddSizes stores the height in the tooth's plane for AddDirections and AddBone. If an
 * abutment angle is set, other weights apply and the screw is measured along that abutment;
 * otherwise the angle is one of the parameters.
 */
#include "VexelView/positioning/CostFunction.h"

#include "VexelView/positioning/BoneThickness.h"
#include "VexelView/positioning/CostShapes.h"
#include "VexelView/positioning/PositioningLog.h"

namespace positioning {

using Side = xImplantPositioningCollider::Side;

/// The running total, and what each wish adds to it when somebody wants to know.
class CostFunction::Terms {
public:
    // Names are kept on request only, so that the search doesn't fill a list in each call.
    explicit Terms(bool keep) : m_keep(keep) {}
    void Add(const char* name, double cost) {
        total += cost;
        if (m_keep) costBreakdown.emplace_back(name, cost);
    }
    double total = 0;
    bool inBone = true;  ///< and clear of nerves
    double inPlaneHeight = 0;
    std::vector<std::pair<const char*, double>> costBreakdown;

private:
    bool m_keep;
};

// The pivot lies 1.15 aside of the implant's top and 2.45 out of the bone. From there the screw
// leans to the side of `sign`: at 30 degrees its direction is 0.5 sideways and 0.87 outwards.
ScrewAxis::ScrewAxis(const ImplantPose& pose, const AbutmentLean& lean)
    : abutmentPivot(pose.implantTopPoint + pose.turnedLateralAxis * (1.15 * lean.sign) - pose.turnedDepthAxis * 2.45),
      abutmentDirection(pose.turnedLateralAxis * (lean.sign * std::sin(lean.angle * Degree)) -
                        pose.turnedDepthAxis * std::cos(lean.angle * Degree)) {}

std::optional<Cylinder> SleeveOf(const Run& run, const ImplantPose& pose, double width) {
    const auto& groups = run.input.sleeves;
    if (groups.empty()) return std::nullopt;
    // The first group that is wide enough, so the list has to ascend. With 3.5, 4 and 5, a width
    // of 4.1 still takes 4, as 4.125 is more. An implant wider than all gets the last one.
    auto group = std::ranges::find_if(groups, [&](const auto& g) { return g.implantDiameter + 0.125 > width; });
    if (group == groups.end()) --group;
    return pose.Body(group->maxDiameter / 2 + 0.02, group->maxLength, group->minDistanceFromImplant + group->maxLength);
}

// Run and site are held by reference: they must outlive this object, and later changes to them
// alter the costs.
CostFunction::CostFunction(const Run& run, const Site& site)
    : costHeightBaseValue(std::min(15.f, run.sizes.maxHeight)),
      m_run(run),
      m_site(site),
      m_main(readCostFactors("costFactors.txt", DefaultCostFactors)),
      m_abutment(readCostFactors("costFactorsAbutment.txt", DefaultAbutmentCostFactors)) {}

double CostFunction::operator()(const Parameters& scaled) const {
    // The largest number rather than an error, so that a search simply turns away.
    if (scaled.size() < ParameterCount) return std::numeric_limits<double>::max();
    Terms terms(false);
    Evaluate(scaled, terms);
    return terms.total;
}

double CostFunction::Explain(const Parameters& scaled) const {
    Terms terms(true);
    Evaluate(scaled, terms);
    for (const auto& [name, cost] : terms.costBreakdown)
        logging::xGlobalLogger::GetLogger()->WriteString(QString(name) + ":  " + LogText(cost));
    return terms.total;
}

void CostFunction::Evaluate(const Parameters& scaled, Terms& terms) const {
    Parameters p = scales.pUnscaleParameters(scaled);
    p.resize(ParameterCount + 1);  // without an abutment's angle it is straight
    const ImplantPose pose(m_site, p);
    const CostFactors& f = optimizationAbutmentAngle ? m_abutment : m_main;
    AddCollisions(pose, p, terms);
    AddSizes(pose, p, f, terms);
    AddDirections(pose, p, f, terms);
    AddBone(pose, p, f, terms);
}

void CostFunction::AddCollisions(const ImplantPose& pose, const Parameters& p, Terms& terms) const {
    // A margin around the implant: 0.05 on the radius and 1 on the length.
    const double radius = p[Width] / 2 + 0.05, length = p[Height] + 1;
    const double boneSignedDistance = m_site.bone.DistanceToCylinder(pose.Body(radius, length), Side::Inside);
    // Positive when the whole cylinder is inside, negative when some of it sticks out.
    terms.inBone = boneSignedDistance >= 0;
    terms.Add("bone collision", 250 * smoothRELU(0.01 - boneSignedDistance));

    // Nerves further away than 20 make no difference, and without nerves the implant counts as
    // clear of them.
    double nervesSignedDistance = 20;
    for (const xImplantPositioningCollider& nerve : m_run.nerves)
        nervesSignedDistance =
            std::min(nervesSignedDistance, nerve.DistanceToCylinder(pose.Body(radius, length, 1), Side::Outside));
    terms.inBone &= nervesSignedDistance >= 0;
    terms.Add("nerve collision", m_run.nerves.empty() ? 0 : 200 * smoothRELU(0.025 - nervesSignedDistance));

    // Without sleeves this stays 0, and the term is the same for all poses, so it doesn't affect
    // which one wins.
    double sleeveSignedDistance = 0;
    if (const auto sleeve = SleeveOf(m_run, pose, p[Width]))
        sleeveSignedDistance = m_site.anatomy.DistanceToCylinder(*sleeve, Side::Outside);
    terms.Add("sleeve collision", 20 * (0.1 * smoothRELU(-sleeveSignedDistance) + Sigmoid(100, -sleeveSignedDistance)));
}

void CostFunction::AddSizes(const ImplantPose& pose, const Parameters& p, const CostFactors& f, Terms& terms) const {
    const double width = p[Width], height = p[Height];
    // Less than 10 degrees counts as straight here and in MeasureScrew; the two limits must agree.
    // An angle of 17 on tooth 5 costs 2 * 0.297 + 0.15, about 0.74.
    const bool angled = !optimizationAbutmentAngle && p[AbutmentAngle] >= 10;
    terms.Add("abutment angle", angled ? 2 * p[AbutmentAngle] * Degree + (m_site.number < 4 ? 0.3 : 0.15) : 0);
    terms.Add("depth", f[0] * DepthCost(ml::dot(pose.implantTopPoint - m_site.maxDepthPoint, m_site.depthAxis)));
    terms.Add("width", f[1] * WidthCost(width));
    terms.Add("width (per tooth)", 2 * pGetToothNumberCost(m_site.number, width));
    const double narrow = smoothRELU(m_run.sizes.minWidth - width, 0.01);
    // The fourth root makes even a small lack felt: 0.0001 already gives 0.1. The height below
    // uses the same shape, more mildly.
    if (narrow > 1e-6) terms.Add("width (under min implant width)", 0.5 * narrow + std::pow(narrow, 0.25));

    // The part of the height that shows in the tooth's plane: 12 mm tilted by 10 degrees out of it
    // count as 11.8.
    terms.inPlaneHeight = height * ml::length(Across(pose.turnedDepthAxis, m_site.toothPlaneNormal));
    terms.Add("height", HeightCost(terms.inPlaneHeight, costHeightBaseValue, f[2]));
    const double low = smoothRELU(m_run.sizes.minHeight - height, 0.01);
    terms.Add("height (under min implant height)", 0.2 * (0.5 * low + std::pow(low, 0.25)));
}

auto CostFunction::MeasureScrew(const ImplantPose& pose, const Parameters& p) const -> Screw {
    const Vec &top = pose.implantTopPoint, &out = pose.implantAxis, &crownTop = m_site.crownTopPoint;
    const Vec &inward = m_site.inwardDir, &upright = m_site.principalDirOnPlane;
    // `foot` is the point of the implant's axis level with the crown's top, and `aside` leads from
    // there to that top. `swing` is the angle about the axis from `aside` to the lateral axis.
    const Vec foot = top + out * ml::dot(crownTop - top, out), aside = crownTop - foot;
    const double swing = FullAngleBetween(aside, pose.turnedLateralAxis, out) / Degree;

    if (optimizationAbutmentAngle && optimizationAbutmentAngle->IsAngled()) {
        // The crown's top and axis, swung into the plane in which the abutment leans.
        const double turn = swing > 90 ? swing - 180 : swing < -90 ? swing + 180 : swing;
        const Vec entry = foot + Turn(aside, out, turn);
        const Vec direction = m_site.toothPlane.Project(foot + Turn(m_site.principalDir, out, turn)) - foot;
        const ScrewAxis axis(pose, *optimizationAbutmentAngle);
        // Where the abutment's line meets the implant's axis, measured outwards from the top: for
        // 30 degrees 2.45 - 1.99 = 0.46.
        const double bend = 2.45 - 1.15 / std::tan(optimizationAbutmentAngle->angle * Degree);
        return {entry, DistanceToRay(entry, axis.abutmentPivot, axis.abutmentDirection),
                AngleBetween(axis.abutmentDirection, direction), ml::dot(inward, top + out * bend - entry)};
    }
    if (optimizationAbutmentAngle) {
        const Vec& entry = m_site.crownTopPointOnPlane;
        return {entry, DistanceToRay(entry, top, out), AngleBetween(out, upright), ml::dot(inward, top - entry)};
    }
    if (p[AbutmentAngle] < 10)
        return {crownTop, DistanceToRay(crownTop, top, out),
                AngleBetween(Across(out, m_site.toothPlaneNormal), upright), ml::dot(inward, top - crownTop)};
    // An angled abutment that is turned towards the crown's top.
    const ScrewAxis axis(pose, {p[AbutmentAngle], 1});
    const Vec pivot = top + Turn(axis.abutmentPivot - top, out, -swing);
    const Vec direction = Turn(axis.abutmentDirection, out, -swing);
    return {crownTop, DistanceToRay(crownTop, pivot, direction), AngleBetween(direction, m_site.principalDir),
            ml::dot(inward, pivot - crownTop)};
}

double CostFunction::DistanceOverCrownRadius(const ImplantPose& pose, const Parameters& p) const {
    const Vec along = ml::normalized(Across(m_site.toothAxisY, m_site.principalDir));
    const Vec low = pose.implantTopPoint + pose.turnedDepthAxis * (0.75 * p[Height]);
    // Of the implant's two walls at three quarters of its height, the one further from the crown's
    // top counts.
    const double side = ml::dot(low - m_site.crownTopPoint, along) > 0 ? 0.5 : -0.5;
    const Vec wall = low + pose.Turned(along) * (p[Width] * side);
    const double distToCrownPlane = std::abs(ml::dot(along, wall - m_site.crownCenter));
    // Free as long as the wall stays within the crown's radius: with a radius of 4, a wall 5.2
    // away costs 1.2.
    return std::max(0.0, distToCrownPlane - m_site.crownAverageRadius);
}

void CostFunction::AddDirections(const ImplantPose& pose, const Parameters& p, const CostFactors& f,
                                 Terms& terms) const {
    const bool abutment = optimizationAbutmentAngle.has_value();
    const auto [entry, d, angle, toPlane] = MeasureScrew(pose, p);
    // A straight main implant may miss by up to 1 mm at a linear cost, after which the cube takes
    // over: 2 mm cost 8. The abutment's curve is steep from the start, with 1.25 for 0.5 mm.
    terms.Add("dist between screw entry and cylinder axis", f[3] * (abutment ? (1 + d) * (1 + d) - 1
                                                                    : d <= 1 ? d
                                                                             : d * d * d));
    terms.Add("angle between screw entry and cylinder axis",
              f[3] * (abutment ? 0.5 * ((1 + angle) * (1 + angle) - 1) : 0.25 * angle));
    if (!abutment) {
        // Scaled so that 15 degrees make 1. The cost is then 0.75 and rises to 3 at 30 degrees,
        // before the weight, which grows with the height beyond 4 mm.
        const double x = 3.81972 * AngleBetween(Across(pose.implantAxis, m_site.toothAxisX), m_site.toothAxisZ);
        terms.Add("angle between cylinder axis and crown Z dir",
                  (0.5 * std::max(0.0, (terms.inPlaneHeight - 4) / 12) + f[8]) * (0.5 * x + 0.25 * x * x * x));
    }
    terms.Add("distance over crown radius", f[8] * DistanceOverCrownRadius(pose, p));
    // The screws of front teeth come out behind their edge, not on the side that one sees.
    if (m_site.number <= 3) terms.Add("negative angles to screw hole", f[9] * negativeAnglePenalty(toPlane));
}

void CostFunction::AddBone(const ImplantPose& pose, const Parameters& p, const CostFactors& f, Terms& terms) const {
    // Rays from an implant that sticks out of the bone would measure nothing useful, so the high
    // defaults stand in.
    const BoneThickness bone =
        terms.inBone ? MeasureThickness(m_site.bone, pose, p[Width], p[Height], m_site.number) : BoneThickness();
    // Shorter implants need their bone more evenly: 11 mm add 0.3 to the weight, 15 mm add
    // nothing.
    double weight = f[4] + (optimizationAbutmentAngle ? 0 : 0.075 * (15 - terms.inPlaneHeight));
    weight *= m_site.number <= 3 ? 0.25 : m_site.number == 4 ? 0.75 : 1;
    terms.Add("asymmetry", weight * bone.meanAsymmetry);
    terms.Add("distance to bone", f[5] * (bone.pPercentile20thPair[0] + bone.pPercentile20thPair[1] +
                                          0.2 * (bone.pMedianPair[0] + bone.pMedianPair[1])));

    // Half the implant to each side unless both rays hit, which leaves no difference between the
    // sides and no width to gain.
    std::pair hypotheticalWidth(p[Width] / 2, p[Width] / 2);
    const auto look = [&](const Vec& way) {
        return m_site.bone.Triangles().first_hit({pose.implantTopPoint, way}, 0.01, 10);
    };
    if (const auto forth = look(pose.turnedLateralAxis), back = look(-pose.turnedLateralAxis); forth && back)
        hypotheticalWidth = {forth.t, back.t};
    // What a wider implant could still use. With 4 and 3 mm to the walls, a maximum of 6 and a
    // width of 4, that is 2, and the top is off centre by a difference of 1.
    const double availableWidthDelta =
        std::min<double>(m_run.sizes.maxWidth, hypotheticalWidth.first + hypotheticalWidth.second) - p[Width];
    terms.Add("available width", f[6] * smoothRELU(availableWidthDelta));
    terms.Add("width center", f[7] * smoothAbs(hypotheticalWidth.first - hypotheticalWidth.second));
}

}  // namespace positioning
