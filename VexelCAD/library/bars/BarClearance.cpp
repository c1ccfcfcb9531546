#include "VexelCAD/library/bars/BarClearance.h"

#include "VexelCAD/library/ml/rtree.h"

using ml::vec3f;

namespace bars {

namespace {

class Gum {
public:
    explicit Gum(xPolyData* mesh)
        : m_points(mesh->Points()), m_triangles(mesh->Triangles()), m_tree(m_points, m_triangles) {}

    float ClearanceOf(xPolyData* bar, const vec3f& moved) const {
        float least = std::numeric_limits<float>::max();
        for (const vec3f& own : bar->Points()) {
            const vec3f p = own + moved;
            const auto near = m_tree.closest(p);
            if (!near) continue;
            const auto& [a, b, c] = m_triangles[near.id];
            const vec3f normal = cross(m_points[b] - m_points[a], m_points[c] - m_points[a]);
            const float away = std::sqrt(near.distance2);
            least = std::min(least, dot(p - near.point, normal) < 0 ? -away : away);
        }
        return least;
    }

private:
    decltype(std::declval<xPolyData>().Points()) m_points;
    decltype(std::declval<xPolyData>().Triangles()) m_triangles;
    ml::rtree::triangles m_tree;
};

}  // namespace

float FindClearance(xPolyData* bar, xPolyData* gum) {
    return Gum(gum).ClearanceOf(bar, {});
}

std::optional<float> FindLift(xPolyData* bar, xPolyData* gum, const vec3f& up, float distance) {
    constexpr float Slack = 0.01f, Farthest = 12;
    const Gum surface(gum);
    float lift = 0;
    while (lift < Farthest) {
        const float clear = surface.ClearanceOf(bar, up * lift);
        if (clear >= distance - Slack) return lift;
        lift += std::max(Slack, std::min(distance - clear, Farthest) * (clear < 0 ? 1.f : 0.9f));
    }
    return {};
}

}  // namespace bars
