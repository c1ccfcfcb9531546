#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "VexelCAD/library/margins/crest_parts.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::crest {
namespace {

struct fold {
    int from, to, face, across;
    float angle;
    bool outwards;
};

/// Edges that can belong to a sharp line.
std::vector<fold> find_folds(const surface& mesh, float least) {
    const auto sides = topology::compute_polygon_half_edges(mesh.triangles, *mesh.around);
    const float flat = std::cos(least);
    std::vector<std::array<unsigned char, 3>> folded(mesh.triangles.size());
    alg::parallel_for(static_cast<long>(folded.size()), [&](long t) {
        for (int side = 0; side < 3; ++side)
            folded[t][side] =
                sides[t][side] > t && dot(mesh.triangle_normals[t], mesh.triangle_normals[sides[t][side]]) <= flat;
    });
    std::vector<fold> folds;
    for (int t = 0; t < static_cast<int>(folded.size()); ++t) {
        for (int side = 0; side < 3; ++side) {
            if (!folded[t][side]) continue;
            const auto& corners = mesh.triangles[t];
            const int other = sides[t][side], a = static_cast<int>(corners[side]),
                      b = static_cast<int>(corners[(side + 1) % 3]);
            const vec3f &n = mesh.triangle_normals[t], &m = mesh.triangle_normals[other];
            if (!(length2(n) > 0) || !(length2(m) > 0)) continue;
            float rise = 0;
            for (const long long corner : mesh.triangles[other])
                if (corner != a && corner != b) rise = dot(mesh.points[corner] - mesh.points[a], n);
            folds.push_back({a, b, t, other, std::acos(std::clamp(dot(n, m), -1.f, 1.f)), rise <= 0});
        }
    }
    return folds;
}

}  // namespace

void find_sharp_lines(const surface& mesh, float angle, graphs& found, sharp_marks& marks) {
    constexpr float Candidates = 0.55f;
    constexpr double LeastLength = 2;  // shorter ones are where the triangles of a rounded edge lie badly
    marks = {std::vector<unsigned char>(mesh.points.size()), std::vector<unsigned char>(mesh.triangles.size())};
    const std::vector<fold> folds = find_folds(mesh, angle * Candidates);

    std::unordered_map<int, int> own;
    for (const fold& f : folds)
        for (const int end : {f.from, f.to}) own.emplace(end, static_cast<int>(own.size()));
    graph::detail::disjoint_sets sets(static_cast<int>(own.size()));
    for (const fold& f : folds) sets.unite(own[f.from], own[f.to]);

    struct sum {
        double angle = 0, length = 0;
        int edges = 0, outwards = 0;
    };
    std::unordered_map<int, sum> sums;
    for (const fold& f : folds) {
        sum& s = sums[sets.root(own[f.from])];
        s.angle += f.angle;
        s.length += distance(mesh.points[f.from], mesh.points[f.to]);
        ++s.edges;
        s.outwards += f.outwards;
    }
    std::unordered_map<int, int> places[2];
    for (const fold& f : folds) {
        const sum& s = sums[sets.root(own[f.from])];
        if (s.angle < angle * s.edges || s.length < LeastLength) continue;
        const int k = s.outwards * 2 < s.edges;
        lines& line = found.sharp[k];
        const auto place = [&](int vertex) {
            const auto [at, isNew] = places[k].emplace(vertex, static_cast<int>(line.points.size()));
            if (isNew) line.points.push_back({mesh.points[vertex], vertex, vertex});
            return at->second;
        };
        const int a = place(f.from), b = place(f.to);
        line.edges.emplace_back(a, b);
        marks.points[f.from] = marks.points[f.to] = 1;
    }
    // A fold makes the surface beside it look bent as well.
    for (int i = 0; i < static_cast<int>(marks.points.size()); ++i) {
        if (!marks.points[i]) continue;
        for (const int near : (*mesh.next)[i])
            for (const int t : (*mesh.around)[near]) marks.triangles[t] = 1;
    }
    for (lines& line : found.sharp) {
        number_graphs(line);
        for (graph_feature& feature : line.features) feature.curvature_integral = std::numeric_limits<float>::max();
    }
}

}  // namespace ml::crest
