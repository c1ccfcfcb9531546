#pragma once

#include <vtkDataArray.h>
#include <vtkPiecewiseFunction.h>

#include <vector>

/// What the splines with values for each knot share.
namespace ml::vtk::knots {

/// The value of a knot; 0 where there is none.
inline double value(vtkDataArray* values, int knot) {
    return values && knot < values->GetNumberOfTuples() ? values->GetComponent(knot, 0) : 0;
}

struct knot {
    double t, x;
};
/// In ascending t.
inline std::vector<knot> read(vtkPiecewiseFunction* function) {
    std::vector<knot> all(function->GetSize());
    for (std::size_t i = 0; i < all.size(); ++i) {
        double node[4];
        function->GetNodeValue(static_cast<int>(i), node);
        all[i] = {node[0], node[1]};
    }
    return all;
}

}  // namespace ml::vtk::knots
