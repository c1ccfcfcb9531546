#pragma once

#include <span>
#include <tuple>

class vtkDataSetAttributes;

namespace ml::csg {

/// A point made from others: a + u (b - a) + v (c - a). On an edge c is a, and v is 0.
struct mixed_point {
    int a, b, c;
    double u, v;
};
/// Some order; equal points are made alike.
inline bool mixed_less(const mixed_point& x, const mixed_point& y) {
    return std::tie(x.a, x.b, x.c, x.u, x.v) < std::tie(y.a, y.b, y.c, y.u, y.v);
}

}  // namespace ml::csg

namespace ml::vtk::array {

/// Gives `to` all arrays of `from`: the rows `kept`, then one mixed row for each new point. Whole numbers lose their
/// fraction; ids and texts take the value of the nearest point instead.
void mix_rows(vtkDataSetAttributes* from, std::span<const int> kept, std::span<const csg::mixed_point> fresh,
              vtkDataSetAttributes* to);

}  // namespace ml::vtk::array
