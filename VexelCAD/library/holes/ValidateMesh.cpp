/*
 * Looks through meshes and seed ids for values that would break later steps, and puts what it
 * finds in the log. The check that returns flaws does the work for meshes, and the logging one
 * turns its answer into a line of zeros and ones. Seeds are checked against the number of points
 * alone.
 */
#include "VexelCAD/library/holes/ValidateMesh.h"

#include <QString>
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/sort.h"
#include "foundation/log/tLog.h"

namespace xMeshLibrary {
namespace {

/// Doesn't rely on the ids, unlike the mesh's own tables.
bool branches(std::span<const ml::triangle_ids> triangles) {
    // Each edge is stored with its smaller id first, so neighbours that run along it in opposite
    // directions give equal pairs. A triangle 5, 5, 7 stores the edge 5-7 twice, so a single
    // neighbour there is enough to report it.
    std::vector<std::pair<long long, long long>> edges;
    edges.reserve(3 * triangles.size());
    for (const auto& [a, b, c] : triangles)
        for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}}) edges.push_back(std::minmax(from, to));
    ml::alg::parallel_sort(edges.begin(), edges.end());
    // Equal edges lie side by side after sorting, so an edge equal to the one two places before
    // occurs three times or more. Two are normal, one is a border.
    for (std::size_t i = 2; i < edges.size(); ++i)
        if (edges[i] == edges[i - 2]) return true;
    return false;
}

}  // namespace

std::optional<TMeshFlaws> ValidateMesh(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return std::nullopt;
    const auto triangles = mesh->Triangles();
    const long long count = mesh->GetNumberOfPoints();
    TMeshFlaws flaws;
    // All points are looked at, also those without a triangle. Infinite values don't count.
    flaws.nan = std::ranges::any_of(
        mesh->Points(), [](const ml::vec3f& p) { return std::isnan(p.x) || std::isnan(p.y) || std::isnan(p.z); });
    for (const ml::triangle_ids& t : triangles)
        for (const long long id : t) {
            // A negative id sets both flags here. For seeds the two are kept apart: -1 is reported
            // as 1::0 there, but as 1::1 in a mesh.
            flaws.negative |= id < 0;
            flaws.outOfBounds |= id < 0 || id >= count;
        }
    flaws.nonManifold = branches(triangles);
    return flaws;
}

void ValidateMesh(xPolyData* mesh, const QString& prefix) {
    const auto flaws = ValidateMesh(mesh);
    if (!flaws) return tLog->writeStringToLog(prefix + "::HasNoPointsPolys");
    if (flaws->any())
        tLog->writeStringToLog(QString("%1::Nan::Negative::OutOfBounds::Non-Manifold::%2::%3::%4::%5")
                                   .arg(prefix)
                                   .arg(int(flaws->nan))
                                   .arg(int(flaws->negative))
                                   .arg(int(flaws->outOfBounds))
                                   .arg(int(flaws->nonManifold)));
}

void ValidateSeeds(const long long* seeds, long long count, xPolyData* mesh, const QString& prefix) {
    // Comes before the seeds are read, so an empty list needs no valid pointer.
    if (count < 1) return tLog->writeStringToLog(prefix + "::HasNoSeeds");
    if (!mesh || !mesh->HasPointsPolys()) return tLog->writeStringToLog(prefix + "::HasNoPointsPolys");
    const long long points = mesh->GetNumberOfPoints();
    const bool negative = std::any_of(seeds, seeds + count, [](long long id) { return id < 0; });
    const bool outOfBounds = std::any_of(seeds, seeds + count, [&](long long id) { return id >= points; });
    if (negative || outOfBounds)
        tLog->writeStringToLog(
            QString("%1::Negative::OutOfBounds::%2::%3").arg(prefix).arg(int(negative)).arg(int(outOfBounds)));
}

void ValidateSeeds(const std::vector<long long>& seeds, xPolyData* mesh, const QString& prefix) {
    ValidateSeeds(seeds.data(), static_cast<long long>(seeds.size()), mesh, prefix);
}

}  // namespace xMeshLibrary
