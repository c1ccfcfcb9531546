#include "VexelCAD/library/teeth/TeethBite.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kInside = 4;  ///< how deep teeth may stand in each other and still come free
constexpr double kFar = 8;     ///< a jaw farther away isn't closed

/// How far each place of a row is from the other jaw. The row is seen along `up`.
struct Rest {
    vec3d place;
    double way;
};

/// The plane below all of them that is nearest to them: where a stiff row comes to rest. Where they stand nearly in a
/// line, or it would tilt too far, it stays level. In x and y: its slopes, in z: the way in the middle.
vec3d FindRest(const std::vector<Rest>& places) {
    constexpr double Steepest = 0.2, Touch = 1e-6, Widest = 20;  // mm2 that three places have to span
    double lowest = kFar;
    for (const Rest& one : places) lowest = std::min(lowest, one.way);
    vec3d best(0, 0, lowest);
    for (std::size_t i = 0; i < places.size(); ++i)
        for (std::size_t j = i + 1; j < places.size(); ++j)
            for (std::size_t k = j + 1; k < places.size(); ++k) {
                const vec3d a = places[j].place - places[i].place, b = places[k].place - places[i].place;
                const double span = a.x * b.y - a.y * b.x, high = places[j].way - places[i].way,
                             far = places[k].way - places[i].way;
                if (std::abs(span) < Widest) continue;
                const double x = (high * b.y - far * a.y) / span, y = (far * a.x - high * b.x) / span;
                if (std::hypot(x, y) > Steepest) continue;
                const double middle = places[i].way - x * places[i].place.x - y * places[i].place.y;
                if (middle > best.z && std::ranges::all_of(places, [&](const Rest& one) {
                        return middle + x * one.place.x + y * one.place.y <= one.way + Touch;
                    }))
                    best = {x, y, middle};
            }
    return best;
}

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
    Settle(teeth, upperMoves, kFar);
}

void TeethBite::CloseRow(std::span<RowTooth> teeth, bool upperMoves) const {
    constexpr int Rounds = 4;
    constexpr double Alone = 0.3;  // mm
    for (int round = 0; round < Rounds; ++round) {
        std::vector<std::size_t> row;
        vec3d up, middle;
        for (std::size_t i = 0; i < teeth.size(); ++i)
            if (IsUpper(teeth[i].number) == upperMoves) {
                row.push_back(i);
                up += ml::normalized(teeth[i].pose.z);
                middle += teeth[i].Centre();
            }
        if (row.empty()) return;
        middle = middle / static_cast<double>(row.size());
        const ml::frame level = ml::frame::upright(middle, ml::normalized(up));
        std::vector<Rest> places(row.size());
        ml::alg::parallel_for(
            static_cast<long>(row.size()),
            [&](long i) {
                places[i] = {level.In(vec3f(teeth[row[i]].Centre())), FreeWay(teeth, row[i], level.z)};
            },
            1);
        std::erase_if(places, [](const Rest& one) { return one.way >= kFar; });
        if (places.empty()) return;
        const vec3d rest = FindRest(places);
        const vec3d tilted = ml::normalized(level.z - level.x * rest.x - level.y * rest.y);
        const double turn = std::asin(std::min(1.0, ml::length(ml::cross(level.z, tilted)))) * 180 / M_PI;
        const ToothPose moved =
            (turn > 0 ? Rotation(ml::cross(level.z, tilted), turn, middle) : ToothPose()).Moved(level.z * rest.z);
        for (const std::size_t i : row) teeth[i].pose = moved * teeth[i].pose;
    }
    Settle(teeth, upperMoves, Alone);
}

void TeethBite::Settle(std::span<RowTooth> teeth, bool upperMoves, double most) const {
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
                if (way < kFar) ways[i] = std::min(way, round < closing ? most : 0.0);
            },
            1);
        for (std::size_t i = 0; i < teeth.size(); ++i)
            teeth[i].pose = teeth[i].pose.Moved(ml::normalized(teeth[i].pose.z) * ways[i]);
        if (round >= closing && std::ranges::min(ways) > -touch) break;
        CloseContacts(teeth);
    }
}

}  // namespace teeth
