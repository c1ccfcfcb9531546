/*
 * Divides a triangle in its own u, v coordinates and leaves the work to a flat triangulation. The
 * answers of the other methods belong to the last run().
 */
#include "VexelCAD/library/cut/split_triangle.h"

#include <cmath>

#include "VexelCAD/library/plane/triangulate.h"

namespace ml::csg {

triangle_place on_edge(int edge, double t) {
    constexpr double Grid = 0x1p40;
    // Multiples of 2^-40 between 0 and 1 leave a double enough bits to hold 1 - t exactly, so u +
    // v on edge 1 is exactly 1.
    t = std::round(t * Grid) / Grid;
    return edge == 0 ? triangle_place{t, 0} : edge == 1 ? triangle_place{1 - t, t} : triangle_place{0, 1 - t};
}

// Kept between runs, so that the vector's memory is used again.
struct triangle_splitter::state {
    plane::triangulation flat;
    std::vector<plane::point> points;
};

triangle_splitter::triangle_splitter() : m_state(std::make_unique<state>()) {}
// Defined here because the unique_ptr needs the complete `state` to delete it.
triangle_splitter::~triangle_splitter() = default;
triangle_splitter::triangle_splitter(triangle_splitter&&) noexcept = default;

triangle_splitter::outcome triangle_splitter::run(std::span<const triangle_place> places,
                                                  std::span<const std::array<int, 2>> lines) {
    // The real shape of the triangle doesn't matter, as only point numbers come out.
    m_state->points.assign({{0, 0}, {1, 0}, {0, 1}});
    for (const triangle_place& p : places) m_state->points.push_back({p.u, p.v});
    switch (m_state->flat.run(m_state->points, lines)) {
        case plane::outcome::ok:
            return outcome::ok;
        case plane::outcome::crossed:
            return outcome::crossed;
        default:
            return outcome::bad_input;
    }
}

std::span<const std::array<int, 3>> triangle_splitter::triangles() const {
    return m_state->flat.triangles();
}
int triangle_splitter::used_for(int point) const {
    return m_state->flat.used_for(point);
}
int triangle_splitter::line_on(int triangle, int side) const {
    return m_state->flat.segment_on(triangle, side);
}
std::array<int, 2> triangle_splitter::crossing() const {
    return m_state->flat.crossing();
}

}  // namespace ml::csg
