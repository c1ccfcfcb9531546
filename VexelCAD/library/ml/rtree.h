#pragma once

#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/bvh.h"
#include "VexelCAD/library/ml/triangle.h"

/// Search trees over points, triangles and segments. A tree keeps its own copy of the coordinates, so it stays
/// valid whatever happens to the mesh. Any number of threads may query one tree; queries allocate nothing that
/// they don't return. Ids are positions in the arrays that the tree was built from.
namespace ml::rtree {

inline constexpr float Anywhere = std::numeric_limits<float>::max();

/// `direction` needs no unit length; distances along a ray are multiples of it.
struct ray {
    vec3d origin, direction;
};

/// The nearest point of a set: id -1 when there is none within the limit.
struct closest_vertex {
    int id = -1;
    float distance2 = Anywhere;
    explicit operator bool() const { return id >= 0; }
};

/// The nearest point on triangles or segments.
struct closest_point {
    int id = -1;
    vec3f point;
    float distance2 = Anywhere;
    geom::feature where = geom::feature::none;
    explicit operator bool() const { return id >= 0; }
};

/// A ray's crossing with a triangle: `point` = origin + t * direction.
struct ray_hit {
    int id = -1;
    double t = std::numeric_limits<double>::max();
    vec3d point;
    geom::feature where = geom::feature::none;
    explicit operator bool() const { return id >= 0; }
};

using id_pairs = std::vector<std::pair<int, int>>;

class points {
public:
    points() = default;
    explicit points(std::span<const vec3f> coordinates);

    bool empty() const { return m_tree.empty(); }
    int size() const { return m_size; }
    const box3f& bounds() const { return m_tree.bounds(); }

    /// Only points strictly nearer than the square root of `limit2` count.
    closest_vertex closest(const vec3f& query, float limit2 = Anywhere) const;
    /// All points at most `radius` away, in ascending order.
    std::vector<int> within(const vec3f& query, float radius) const;
    /// All points in the box, in ascending order.
    std::vector<int> within(const box3f& box) const;
    /// Every pair (smaller id, larger id) of points at most `radius` apart, once and in ascending order.
    id_pairs close_pairs(float radius) const;

private:
    bvh m_tree;
    buffer<vec3f> m_points;  // by place in the tree
    int m_size = 0;
};

class triangles {
public:
    triangles();
    ~triangles();
    triangles(triangles&&) noexcept;
    triangles& operator=(triangles&&) noexcept;
    triangles(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners);

    bool empty() const { return m_tree.empty(); }
    int size() const { return m_size; }
    const box3f& bounds() const { return m_tree.bounds(); }
    /// The boxes, for walks of one's own: items are triangle ids.
    const bvh& tree() const { return m_tree; }

    /// The surface point nearest to `query`, if it is strictly nearer than the square root of `limit2`.
    closest_point closest(const vec3f& query, float limit2 = Anywhere) const;
    /// The first crossing with tmin <= t <= tmax, from either side.
    ray_hit first_hit(const ray& r, double tmin = 0, double tmax = std::numeric_limits<double>::max()) const;
    /// All crossings in ascending t. A ray through an edge or a corner crosses each triangle there.
    std::vector<ray_hit> hits(const ray& r, double tmin = 0, double tmax = std::numeric_limits<double>::max()) const;
    /// All triangles at most `radius` away, in ascending order.
    std::vector<int> within(const vec3f& query, float radius) const;
    /// All triangles whose boxes meet the box, in ascending order.
    std::vector<int> overlapping(const box3f& box) const;
    /// Every pair (ours, theirs) of triangles at most `distance` apart, in ascending order. 0 finds those that touch.
    id_pairs close_pairs(const triangles& other, float distance) const;
    /// The same for pairs whose boxes are at most `distance` apart on each axis: candidates, found faster.
    id_pairs close_boxes(const triangles& other, float distance) const;

    /// The tree for moved points of the same triangles, much faster than a new one. Queries slow down when
    /// triangles have moved far apart.
    triangles moved(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) const;

private:
    friend class vicinity;
    struct leaf;
    struct corners_type {
        vec3f a, b, c;
    };
    /// Fills the leaves, and the boxes of the tree.
    void fit(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners);
    corners_type at(int place) const;
    box3f box_at(int place) const;
    template <class Accept>
    id_pairs pairs(const triangles& other, float distance, Accept&& accept) const;

    bvh m_tree;
    buffer<leaf> m_leaves;
    int m_size = 0;
};

/// The pieces of polylines.
class segments {
public:
    segments() = default;
    segments(std::span<const vec3f> coordinates, std::span<const std::array<int, 2>> ends);

    bool empty() const { return m_tree.empty(); }

    /// The nearest point on a segment; `where` is corner_a, corner_b or edge_ab.
    closest_point closest(const vec3f& query, float limit2 = Anywhere) const;
    /// The point on a segment that comes nearest to a ray, for picking curves on the screen.
    closest_point closest(const ray& r, float limit2 = Anywhere) const;

private:
    bvh m_tree;
    std::vector<std::array<vec3f, 2>> m_ends;  // by place in the tree
};

}  // namespace ml::rtree
