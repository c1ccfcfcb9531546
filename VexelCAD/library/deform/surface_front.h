#pragma once

#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

/// Distances along a surface.
namespace ml::geod {

/// Spreads distances over a mesh from seed points, triangle by triangle: each point's comes from a source unfolded into
/// the plane of a triangle whose two other corners know theirs. A search touches only what it reaches, so one object
/// serves many small searches on a large mesh. The views must outlive it.
class surface_front {
public:
    static constexpr double Unreached = std::numeric_limits<double>::infinity();

    surface_front(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                  const topology::point_poly_connectivity& around);

    /// From the nearest of the seeds. The search ends at `limit`; some points beyond it know their distance too.
    void run(std::span<const long long> seeds, double limit);
    /// From one seed, with the angle around it about the normal, from the direction of its first neighbour.
    void run_polar(int seed, const vec3d& normal, double limit);

    double distance(int point) const { return m_points[point].distance; }
    /// From -pi to pi, only after run_polar.
    double angle(int point) const { return m_angles[point]; }
    /// The points that have a distance, in no order.
    const std::vector<int>& reached() const { return m_reached; }

private:
    struct node {
        double distance;
        int point;
        friend bool operator<(const node& a, const node& b) { return a.distance > b.distance; }
    };

    void clear();
    void set(int point, double distance);
    void push(int point);
    /// Calls reached(point, a, b, way) for each point that gets a shorter distance, over the triangle with a and b.
    template <class Reached>
    void spread(double limit, Reached&& reached);

    struct place {
        vec3f at;
        bool waits = false;  ///< in the queue
        double distance = Unreached;
    };

    std::span<const triangle_ids> m_triangles;
    const topology::point_poly_connectivity& m_around;
    std::vector<place> m_points;
    std::vector<double> m_angles;
    std::vector<int> m_reached;
    std::vector<node> m_queue;
};

}  // namespace ml::geod
