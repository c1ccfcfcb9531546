/*
 * Moves a scan from a rough start onto the CT's surface in two passes: first only what lies around
 * the marks, with 2 mm of reach, then the whole scan with 1 mm. If the second pass finds nothing,
 * the first result stands.
 */
#include <QCoreApplication>

#include "VexelView/scans/SurfaceSteps.h"

namespace scanfit {

Result<Fit> FitSurface(const ItemMesh& mesh, const std::vector<ml::vec3d>& marked, double radius,
                       const TRawData& volume, const Matrix& start) {
    const Surface near = Around(mesh, marked, radius);
    // Judged once at the start place and kept for both passes.
    const double side = OutwardSide(near, volume, start);
    const auto fit = Approach(near, volume, start, side, 2);
    // More than half a millimetre on average means that the marked part met something else.
    if (!fit || fit->Residual > 0.5) {
        return Fail(Failure::Kind::NoResult, QCoreApplication::translate("ScanFit",
                                                                         "The CT shows no surface like the scan's "
                                                                         "there. Mark the points more exactly.")
                                                 .toStdString());
    }
    // Marks on the front teeth alone leave the back free to tilt.
    return Approach(Around(mesh, {}, 0), volume, fit->Move, side, 1).value_or(*fit);
}

}  // namespace scanfit
