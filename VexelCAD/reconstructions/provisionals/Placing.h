#pragma once

#include "VexelCAD/reconstructions/provisionals/ProvisionalDesign.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

/// Where the parts of a provisional stand.

inline ProvisionalDesign& Own(CrownDesign& design) {
    return static_cast<ProvisionalDesign&>(design);
}

inline abutments::Seat SeatOf(const Design& design, int tooth) {
    const xMarkerRegistration& implant = design.implants.at(tooth);
    return {ml::vec3f(implant.GetOrigin()), ml::normalized(ml::vec3f(implant.GetAxis()))};
}

/// On the middle of the margin.
inline abutments::Frame FrameOf(const CrownDesign& design, int tooth) {
    return {abutments::Middle(design.margins.at(tooth).points), SeatOf(design, tooth).axis};
}

/// Between the axes of all implants: out of the gum.
inline ml::vec3f UpOf(const CrownDesign& design) {
    ml::vec3f up;
    for (const int tooth : design.Crowned()) up += SeatOf(design, tooth).axis;
    return ml::normalized(up);
}
