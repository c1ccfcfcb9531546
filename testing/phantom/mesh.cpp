#include <tbb/parallel_for.h>

#include "testing/phantom/scan.h"
#include "testing/phantom/surface.h"

namespace phantom {

void RemoveIf(Mesh& mesh, const std::function<bool(Vec)>& goes) {
    RemovePoints(mesh, [&](std::uint32_t i) {
        return goes({mesh.points[i][0], mesh.points[i][1], mesh.points[i][2]});
    });
}

void RemovePoints(Mesh& mesh, const std::function<bool(std::uint32_t)>& goes) {
    std::vector<char> gone(mesh.points.size());
    tbb::parallel_for(std::size_t{0}, gone.size(),
                      [&](std::size_t i) { gone[i] = goes(static_cast<std::uint32_t>(i)); });
    std::erase_if(mesh.triangles, [&](const auto& t) { return gone[t[0]] || gone[t[1]] || gone[t[2]]; });

    std::vector<std::uint32_t> now(mesh.points.size(), UINT32_MAX);
    std::vector<std::array<float, 3>> points;
    for (auto& triangle : mesh.triangles)
        for (std::uint32_t& p : triangle) {
            if (now[p] == UINT32_MAX) {
                now[p] = static_cast<std::uint32_t>(points.size());
                points.push_back(mesh.points[p]);
            }
            p = now[p];
        }
    mesh.points = std::move(points);
}

void Append(Mesh& mesh, const Mesh& other) {
    const auto offset = static_cast<std::uint32_t>(mesh.points.size());
    mesh.points.insert(mesh.points.end(), other.points.begin(), other.points.end());
    for (const auto& t : other.triangles) mesh.triangles.push_back({t[0] + offset, t[1] + offset, t[2] + offset});
}

std::vector<Vec> Normals(const Mesh& mesh) {
    std::vector<Vec> normals(mesh.points.size());
    auto at = [&](std::uint32_t i) { return Vec(mesh.points[i][0], mesh.points[i][1], mesh.points[i][2]); };
    for (const auto& t : mesh.triangles) {
        const Vec n = Cross(at(t[1]) - at(t[0]), at(t[2]) - at(t[0]));
        for (std::uint32_t p : t) normals[p] = normals[p] + n;
    }
    for (Vec& n : normals) n = Unit(n);
    return normals;
}

}  // namespace phantom
