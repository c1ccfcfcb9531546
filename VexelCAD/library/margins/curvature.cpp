#include <Eigen/Dense>

#include "VexelCAD/library/margins/crest_graphs.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

/// The point itself is left out. Points around which hundreds meet are told enough by the first of them.
void gather_rings(const topology::point_point_connectivity& next, int vertex, std::vector<int>& out) {
    constexpr std::size_t Enough = 48;
    const auto ring = next[vertex];
    out.assign(ring.begin(), ring.end());
    for (std::size_t i = 0; i < ring.size() && out.size() < Enough; ++i)
        for (const int far : next[ring[i]])
            if (far != vertex && std::find(out.begin(), out.end(), far) == out.end()) out.push_back(far);
}

/// The height over the tangent plane is a x²/2 + b xy + c y²/2 + d x³ + e x²y + f xy² + g y³.
class fitting {
public:
    curvature at(const surface& mesh, std::span<const vec3f> points, std::span<const vec3f> normals, int vertex) {
        gather_rings(*mesh.next, vertex, m_ring);
        const vec3d n = normalized(vec3d(normals[vertex])), p(points[vertex]);
        const vec3d u = normalized(std::abs(n.y) > std::abs(n.x) ? vec3d(0, -n.z, n.y) : vec3d(n.z, 0, -n.x));
        const vec3d v = cross(n, u);
        double size = 0;
        for (const int other : m_ring) size += distance(vec3d(points[other]), p);
        if (m_ring.size() < 4 || !(size > 0) || !(length2(n) > 0)) return {};
        size /= static_cast<double>(m_ring.size());  // numbers near 1 keep the system sound

        m_a.setZero();
        m_b.setZero();
        for (const int other : m_ring) {
            const vec3d d = (vec3d(points[other]) - p) / size, m(normals[other]);
            const double x = dot(d, u), y = dot(d, v), up = dot(m, n);
            add({x * x / 2, x * y, y * y / 2, x * x * x, x * x * y, x * y * y, y * y * y}, dot(d, n));
            if (up < 0.1 * length(m)) continue;  // turned away: its slope tells nothing here
            add({x, y, 0, 3 * x * x, 2 * x * y, y * y, 0}, -dot(m, u) / up);
            add({0, x, y, 0, x * x, 2 * x * y, 3 * y * y}, -dot(m, v) / up);
        }
        m_a.diagonal().array() += 1e-9;
        const row s = m_a.selfadjointView<Eigen::Lower>().ldlt().solve(m_b);

        const double mean = (s[0] + s[2]) / 2, half = (s[0] - s[2]) / 2, root = std::hypot(half, s[1]);
        // Twice the angle of the direction of the larger curvature is that of (half, b).
        const double angle = root > 0 ? std::atan2(s[1], half) / 2 : 0, x = std::cos(angle), y = std::sin(angle);
        const auto change = [&](double i, double j) {
            return 6 * (s[3] * i * i * i + s[4] * i * i * j + s[5] * i * j * j + s[6] * j * j * j) / (size * size);
        };
        return {static_cast<float>((mean + root) / size),
                static_cast<float>((mean - root) / size),
                static_cast<float>(change(x, y)),
                static_cast<float>(change(-y, x)),
                vec3f(u * x + v * y),
                vec3f(v * x - u * y)};
    }

private:
    using row = Eigen::Matrix<double, 7, 1>;
    void add(const std::array<double, 7>& values, double right) {
        const Eigen::Map<const row> r(values.data());
        m_a.selfadjointView<Eigen::Lower>().rankUpdate(r);
        m_b += r * right;
    }

    std::vector<int> m_ring;
    Eigen::Matrix<double, 7, 7> m_a;
    row m_b;
};

}  // namespace

std::vector<curvature> compute_curvature(const surface& mesh, std::span<const vec3f> points,
                                         std::span<const vec3f> normals) {
    std::vector<curvature> found(points.size());
    alg::parallel_blocks(static_cast<long>(points.size()), 512, [&](long begin, long end) {
        fitting fit;
        for (long i = begin; i < end; ++i) found[i] = fit.at(mesh, points, normals, static_cast<int>(i));
    });
    return found;
}

}  // namespace ml::crest
