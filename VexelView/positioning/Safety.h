#pragma once

#include "VexelView/positioning/AutomaticPositioning.h"
#include "VexelView/positioning/xImplantPositioningCollider.h"

namespace positioning {

/// The last word on an implant: measured on the bone as it was given and on the traced canals themselves.
class SafetyCheck {
public:
    /// Looks at the bone near `place`, where all implants that are asked about lie.
    SafetyCheck(const Input& input, const std::vector<Standing>& standing, xPolyData* bone, const Vec& place);
    Clearance Check(const Cylinder& implant) const;

private:
    const Input& m_input;
    const std::vector<Standing>& m_standing;
    xImplantPositioningCollider m_bone;
};

}  // namespace positioning
