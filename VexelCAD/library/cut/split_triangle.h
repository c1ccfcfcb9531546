#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace ml::csg {

/// A place on a triangle with the corners a, b, c: a + u (b - a) + v (c - a). On the edge from a to b v is 0, on the
/// one from c to a u is 0, and on the one from b to c u + v is 1: exactly, so make such places with on_edge().
struct triangle_place {
    double u, v;
};

/// The place `t` of the way along edge 0 (a to b), 1 (b to c) or 2 (c to a). `t` is rounded to a grid on which 1 - t
/// is exact, so that the triangles on both sides of an edge see the same points in the same order.
triangle_place on_edge(int edge, double t);

/// Divides one triangle so that given places become corners and given lines between them edges. The pieces cover it
/// exactly, turn as it does, and have no points on its border but those given. Keep one object for many triangles.
class triangle_splitter {
public:
    triangle_splitter();
    ~triangle_splitter();
    triangle_splitter(triangle_splitter&&) noexcept;

    enum class outcome { ok, crossed, bad_input };
    /// Points 0, 1 and 2 are the corners, `places` follow from 3 on. Lines name points by these numbers. Places may
    /// coincide; used_for() tells which one stands for them.
    outcome run(std::span<const triangle_place> places, std::span<const std::array<int, 2>> lines);

    std::span<const std::array<int, 3>> triangles() const;
    int used_for(int point) const;
    /// The line that lies on the side of a piece from corner `side` to the next one, or -1.
    int line_on(int triangle, int side) const;
    /// After outcome::crossed.
    std::array<int, 2> crossing() const;

private:
    struct state;
    std::unique_ptr<state> m_state;
};

}  // namespace ml::csg
