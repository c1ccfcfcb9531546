#include "VexelCAD/library/margins/edge_fit.h"

#include <Eigen/Dense>
#include <limits>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

constexpr double Window = 0.45, Step = 0.05;
constexpr int Steps = 7;            ///< to each side
constexpr double LeastFold = 0.35;  ///< of the two slopes together, for a fold to be an edge

/// A place of the surface near the line: across the line, along it, and up.
struct sample {
    double across, along, up, weight;
};

/// Two planes that meet in a line `at` across, bent along it as the margin is.
struct roof {
    double error = std::numeric_limits<double>::max(), height = 0, fold = 0;
};
roof fit_roof(std::span<const sample> samples, double at) {
    using row = Eigen::Matrix<double, 5, 1>;
    Eigen::Matrix<double, 5, 5> a = Eigen::Matrix<double, 5, 5>::Identity() * 1e-9;
    row b = row::Zero();
    double all = 0;
    for (const sample& s : samples) {
        const double off = s.across - at;
        const row r{1, std::max(off, 0.), std::max(-off, 0.), s.along, s.along * s.along};
        a.selfadjointView<Eigen::Lower>().rankUpdate(r, s.weight);
        b += r * (s.weight * s.up);
        all += s.weight * s.up * s.up;
    }
    const row x = a.selfadjointView<Eigen::Lower>().ldlt().solve(b);
    return {all - x.dot(b), x[0], -(x[1] + x[2])};
}

vec3f settle(const vec3f& p, const vec3f& tangent, kind k, std::span<const vec3f> points,
             std::span<const vec3f> normals, const rtree::points& tree, std::vector<sample>& samples) {
    const std::vector<int> near = tree.within(p, static_cast<float>(Window));
    const vec3d facing(normals[tree.closest(p).id]), t(tangent);
    vec3d up;
    for (const int i : near)
        if (dot(vec3d(normals[i]), facing) > -0.3) up += vec3d(normals[i]);
    up = normalized(up - t * dot(up, t));
    if (k == kind::ravine) up = -up;
    const vec3d across = cross(t, up);
    samples.clear();
    for (const int i : near) {
        if (dot(vec3d(normals[i]), facing) <= -0.3) continue;  // another surface that passes by
        const vec3d d(points[i] - p);
        const double far = length2(d) / (Window * Window);
        samples.push_back({dot(d, across), dot(d, t), dot(d, up), (1 - far) * (1 - far)});
    }
    if (samples.size() < 10) return p;
    roof tried[2 * Steps + 1];
    int best = 0;
    for (int i = 0; i <= 2 * Steps; ++i) {
        tried[i] = fit_roof(samples, (i - Steps) * Step);
        if (tried[i].error < tried[best].error) best = i;
    }
    if (best == 0 || best == 2 * Steps || tried[best].fold < LeastFold) return p;
    const double before = tried[best - 1].error, here = tried[best].error, after = tried[best + 1].error;
    const double bow = before - 2 * here + after, shift = bow > 0 ? (before - after) / (2 * bow) : 0;
    return p + vec3f(across * ((best - Steps + shift) * Step) + up * tried[best].height);
}

}  // namespace

std::vector<vec3f> settle_on_edge(std::span<const vec3f> line, const crest_ground& ground,
                                  std::span<const vec3f> points, std::span<const vec3f> normals,
                                  const rtree::points& tree) {
    constexpr float OnSharpLine = 0.2f;
    const long count = static_cast<long>(line.size());
    std::vector<vec3f> settled(line.size());
    alg::parallel_blocks(count, 16, [&](long begin, long end) {
        std::vector<sample> samples;
        for (long i = begin; i < end; ++i) {
            if (const auto edge = ground.sharp.closest(line[i], OnSharpLine * OnSharpLine)) {
                settled[i] = edge.point;
                continue;
            }
            const vec3f tangent = normalized(line[(i + 3) % count] - line[(i + count - 3) % count]);
            settled[i] = settle(line[i], tangent, ground.which, points, normals, tree, samples);
        }
    });
    return settled;
}

}  // namespace ml::crest
