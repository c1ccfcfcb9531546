#include "VexelCAD/library/teeth/TeethBite.h"

#include <algorithm>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kInside = 4;  ///< how deep teeth may stand in each other and still come free
constexpr double kFar = 8;     ///< a jaw farther away isn't closed

}  // namespace

TeethBite::TeethBite(std::span<const RowTooth> teeth, std::span<const PlacedMesh> meshes) {
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        const ToothPose back = teeth[i].pose.Inverse();
        std::vector<vec3f> points;
        for (const vec3f& p : meshes[i].mesh->Points()) points.push_back(vec3f(back(vec3d(p))));
        Body body{{}, std::make_shared<ml::rtree::triangles>(points, meshes[i].mesh->Triangles())};
        for (const vec3f& p : points)
            if (p.z > teeth[i].hull->Centre().z) body.points.push_back(p);
        m_bodies.push_back(std::move(body));
    }
}

double TeethBite::FreeWay(std::span<const RowTooth> teeth, std::size_t moved, const vec3d& way) const {
    double least = kFar;
    const auto shoot = [&](std::size_t from, std::size_t to, const vec3d& direction) {
        const ToothPose there = teeth[to].pose.Inverse() * teeth[from].pose;
        const vec3d ray = teeth[to].pose.Inverse().Turn(direction);
        for (const vec3f& p : m_bodies[from].points)
            if (const auto hit =
                    m_bodies[to].surface->first_hit({there(vec3d(p)) - ray * kInside, ray}, 0, kInside + least))
                least = std::min(least, hit.t - kInside);
    };
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        if (IsUpper(teeth[i].number) == IsUpper(teeth[moved].number)) continue;
        const vec3d between = teeth[i].Centre() - teeth[moved].Centre();
        if (ml::length(between - way * ml::dot(between, way)) > 14) continue;
        shoot(moved, i, way);
        shoot(i, moved, -way);
    }
    return least;
}

void TeethBite::Close(std::span<RowTooth> teeth, bool upperMoves) const {
    // Closing contacts lifts teeth a little, and freeing them from the bite pushes them into their neighbours: the
    // later rounds do only that, until both hold.
    constexpr int closing = 2, rounds = 12;
    constexpr double touch = 5e-3;  // mm
    for (int round = 0; round < rounds; ++round) {
        std::vector<double> ways(teeth.size());
        ml::alg::parallel_for(
            static_cast<long>(teeth.size()),
            [&](long i) {
                const RowTooth& tooth = teeth[i];
                const int antagonist = AntagonistOf(tooth.number);
                if (IsUpper(tooth.number) != upperMoves ||
                    std::ranges::find(teeth, antagonist, &RowTooth::number) == teeth.end())
                    return;
                const double way = FreeWay(teeth, i, ml::normalized(tooth.pose.z));
                if (way < kFar) ways[i] = round < closing ? way : std::min(way, 0.0);
            },
            1);
        for (std::size_t i = 0; i < teeth.size(); ++i)
            teeth[i].pose = teeth[i].pose.Moved(ml::normalized(teeth[i].pose.z) * ways[i]);
        if (round >= closing && std::ranges::min(ways) > -touch) break;
        CloseContacts(teeth);
    }
}

}  // namespace teeth
