/*
 * Computes the knots of three coordinate splines in one pass and hands them over in bulk, reaching
 * into the splines for the function that stores them.
 */
#include "VexelCAD/library/curves/splines/xSplineHelper.h"

#include <vtkPiecewiseFunction.h>
#include <vtkSpline.h>

#include "VexelCAD/library/mesh/views.h"

namespace xSplineHelper {
namespace {

/// The toolkit can only add points to a spline one by one, sorting them each time.
struct Knots : vtkSpline {
    // Naming the protected member through a derived type is allowed and yields a pointer that fits
    // a plain vtkSpline, so no Knots object is needed.
    static vtkPiecewiseFunction* Of(vtkSpline* spline) { return spline->*(&Knots::PiecewiseFunction); }
};

}  // namespace

void Initialize(vtkSpline* x, vtkSpline* y, vtkSpline* z, vtkPoints* points, bool byLength) {
    const auto all = ml::vtk::range::points(points);
    if (all.size() < 2) return;
    std::vector<double> knots[3];
    double t = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        const double before = t;
        if (i > 0) t += byLength ? distance(ml::vec3d(all[i]), ml::vec3d(all[i - 1])) : 1;
        for (int axis = 0; axis < 3; ++axis) {
            // Drops the previous pair: x values 0, 2, 2 by length leave the knots (0, 0) and (2,
            // 2).
            if (i > 0 && t == before) knots[axis].resize(knots[axis].size() - 2);
            knots[axis].insert(knots[axis].end(), {t, all[i][axis]});
        }
    }
    vtkSpline* const splines[3] = {x, y, z};
    for (int axis = 0; axis < 3; ++axis)
        Knots::Of(splines[axis])->FillFromDataPointer(static_cast<int>(knots[axis].size() / 2), knots[axis].data());
}

}  // namespace xSplineHelper
