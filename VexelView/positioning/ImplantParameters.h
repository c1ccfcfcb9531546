#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/optimise/xOptimizationParameters.h"
#include "VexelView/positioning/Site.h"

namespace positioning {

/// What describes an implant at a site: shifts in mm, sizes in mm, turns in degrees.
enum ParamIndex {
    Depth,              ///< of its top, into the bone
    LateralOffset,      ///< towards the inside of the arch
    MesioDistalOffset,  ///< along the arch
    Width,
    Height,
    FirstCylinderAngle,   ///< towards cheek or tongue
    SecondCylinderAngle,  ///< towards the neighbours
    AbutmentAngle,        ///< only when abutments are chosen too
};
inline constexpr std::size_t ParameterCount = 7;
using Parameters = std::vector<double>;

/// Where an implant with these parameters lies.
struct ImplantPose {
    ImplantPose(const Site& site, std::span<const double> parameters);

    Vec implantTopPoint, implantAxis;        ///< the axis points out of the bone
    Vec turnedDepthAxis, turnedLateralAxis;  ///< the site's axes, turned with the implant
    /// A direction of the site, turned with the implant.
    Vec Turned(const Vec& v) const { return Turn(Turn(v, m_axis, m_first), m_across, m_second); }

    Cylinder Body(double radius, double length, double above = 0) const {
        return {radius, length, implantTopPoint + implantAxis * above, implantAxis};
    }

private:
    Vec m_axis, m_across;
    double m_first, m_second;
};

/// The search runs from -1 to 1 in each parameter, so that one step size suits all.
class ParameterScales {
public:
    /// Takes the ranges of the set and brings it to the new units.
    void pScaleParameterSet(xReg2D3D::xOptimizationParameters& set);
    /// The same for one parameter, when its range has changed.
    void pScaleParameterEntry(xReg2D3D::xOptimizationParameters& set, std::size_t index);
    Parameters pScaleParameters(Parameters values) const;
    Parameters pUnscaleParameters(Parameters values) const;

private:
    struct Scale {
        double center = 0, halfRange = 1;
    };
    std::vector<Scale> m_scales;
};

/// Where the search starts and how far it goes, in real units, with all eight parameters.
xReg2D3D::xOptimizationParameters SearchSpace(const Run& run, const Site& site);

/// Thin implants suffice for front teeth, and long ones need less width. Where the roots beside aren't known, the
/// implant also stays clear of the crown's sides.
void capImplantWidth(Parameters& parameters, const Run& run, const Site& site);

}  // namespace positioning
