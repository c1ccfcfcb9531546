#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

/// Triangulation of points, segments and loops in the plane. Decisions are exact.
namespace ml::plane {

using point = std::array<double, 2>;
using segment = std::array<int, 2>;   ///< two point ids
using triangle = std::array<int, 3>;  ///< three point ids that turn left

enum class outcome {
    ok,
    flat,       ///< fewer than three points that don't lie on a line; there are no triangles
    crossed,    ///< two segments cross: crossing() tells which
    bad_input,  ///< a coordinate that isn't finite, or a segment that names a missing point
};

enum class keep {
    all,     ///< everything inside the points' convex hull
    inside,  ///< what a way from outside reaches over an odd number of segments: loops with holes, however they turn
    wound,   ///< what the loops go round, a hole turning against its outline; overlapping loops unite
};

struct options {
    keep what = keep::all;
    /// Add a point where segments cross, instead of failing.
    bool split_crossings = false;
};

/// A Delaunay triangulation that contains all given segments. Points that lie on a segment divide it. Keep one object
/// for many calls: it reuses its memory. One object serves one thread.
class triangulation {
public:
    triangulation();
    ~triangulation();
    triangulation(triangulation&&) noexcept;
    triangulation& operator=(triangulation&&) noexcept;

    outcome run(std::span<const point> points, std::span<const segment> segments = {}, const options& how = {});
    /// One closed outline without repeating its first point; what lies inside is kept.
    outcome run_polygon(std::span<const point> outline, const options& how = {.what = keep::inside});

    std::span<const triangle> triangles() const { return m_triangles; }
    /// Points made where segments cross. Their ids follow those of the given points.
    std::span<const point> added() const { return m_added; }
    /// For each added point the two segments that cross there.
    std::span<const segment> added_by() const { return m_addedBy; }
    /// Of points at the same place only one is used: this one. A point of its own stands for itself.
    int used_for(int point) const { return m_same.empty() ? point : m_same[point]; }
    /// After outcome::crossed.
    segment crossing() const { return m_crossing; }

    /// The segment that lies on the side from corner `side` to the next one, or -1. Of several, the first.
    int segment_on(int triangle, int side) const;
    /// The kept triangle on the other side, or -1.
    int neighbour(int triangle, int side) const;

private:
    struct engine;
    std::unique_ptr<engine> m_engine;
    std::vector<triangle> m_triangles;
    std::vector<point> m_added;
    std::vector<segment> m_addedBy;
    std::vector<int> m_same;
    segment m_crossing{-1, -1};
};

}  // namespace ml::plane
