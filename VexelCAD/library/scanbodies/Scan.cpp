/*
 * Takes the part of a mesh around a place and answers how its surface lies and faces there. The
 * constructor gathers the points of the triangles within reach, sums up their normals and notes
 * the points on the rim, and the other methods read these. Triangles and rim points keep the
 * numbers of the whole mesh, so that an id from the tree can be passed on as it is.
 */
#include "VexelCAD/library/scanbodies/Scan.h"

#include <algorithm>
#include <map>
#include <unordered_map>

using ml::vec3d;

ScanBody::Scan::Scan(xPolyData& mesh, const vec3d& around, double reach, bool isPiece)
    : IsPiece(isPiece), m_tree(mesh.polygon_tree()), m_all(mesh.Points()), m_triangles(mesh.Triangles()) {
    std::unordered_map<int, std::size_t> places;
    std::map<std::pair<int, int>, int> open;  // edges with one triangle so far
    for (const int triangle : m_tree->within(ml::vec3f(around), static_cast<float>(reach))) {
        const auto& corners = m_triangles[triangle];
        const vec3d a(m_all[corners[0]]), b(m_all[corners[1]]), c(m_all[corners[2]]);
        const vec3d normal = cross(b - a, c - a);
        for (std::size_t k = 0; k < 3; ++k) {
            // A second triangle at an edge takes it out again, so only the rim is left. Edges
            // where the reach ends count as rim, too, since their other triangle isn't visited.
            const auto [edge, isNew] = open.try_emplace(std::minmax(corners[k], corners[(k + 1) % 3]), triangle);
            if (!isNew) open.erase(edge);
        }
        for (const int id : corners) {
            const auto [place, isNew] = places.try_emplace(id, m_points.size());
            if (isNew) m_points.push_back({vec3d(m_all[id]), {}});
            // The normal is as long as twice the triangle's area, so large triangles count more.
            m_points[place->second].normal += normal;
        }
    }
    for (const auto& [edge, triangle] : open) m_ends.insert({edge.first, edge.second});
    for (Spot& point : m_points) point.normal = normalized(point.normal);
}

bool ScanBody::Scan::IsAtEnd(int triangle) const {
    return std::ranges::any_of(m_triangles[triangle], [&](int id) { return m_ends.count(id) > 0; });
}

float ScanBody::Scan::LengthOf(int triangle) const {
    const auto& [a, b, c] = m_triangles[triangle];
    return std::max({distance(m_all[a], m_all[b]), distance(m_all[b], m_all[c]), distance(m_all[c], m_all[a])});
}

vec3d ScanBody::Scan::Normal(int triangle) const {
    const auto& corners = m_triangles[triangle];
    const vec3d a(m_all[corners[0]]), b(m_all[corners[1]]), c(m_all[corners[2]]);
    return normalized(cross(b - a, c - a));
}

std::vector<ScanBody::Spot> ScanBody::Scan::Anchors(const vec3d& place) const {
    constexpr std::size_t Most = 6;
    constexpr double Near = 2;
    std::vector<const Spot*> near;
    for (const Spot& point : m_points)
        if (distance(point.place, place) < Near) near.push_back(&point);
    std::vector<Spot> anchors;
    std::vector<double> away(near.size());
    // For the first pick only, a nearer point gets a higher value: 0.1 mm away gives 1.9, and 1.5
    // mm gives 0.5. Later picks take the point farthest from all anchors so far.
    for (std::size_t i = 0; i < near.size(); ++i) away[i] = Near - distance(near[i]->place, place);
    while (anchors.size() < std::min(Most, near.size())) {
        const auto farthest = std::max_element(away.begin(), away.end()) - away.begin();
        const Spot anchor{near[farthest]->place, SmoothNormal(near[farthest]->place)};
        for (std::size_t i = 0; i < near.size(); ++i) {
            const double apart = distance(near[i]->place, anchor.place);
            away[i] = anchors.empty() ? apart : std::min(away[i], apart);
        }
        anchors.push_back(anchor);
    }
    return anchors;
}
