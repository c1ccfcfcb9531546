#pragma once

#include <optional>
#include <vector>

class QString;
class xPolyData;

/// Checks for the log, where programs that fail later are looked into. A line is written only when something is wrong.
namespace xMeshLibrary {

struct TMeshFlaws {
    bool nan = false, negative = false, outOfBounds = false, nonManifold = false;
    bool any() const { return nan || negative || outOfBounds || nonManifold; }
};
/// Nothing for a mesh without points or triangles.
std::optional<TMeshFlaws> ValidateMesh(xPolyData* mesh);
void ValidateMesh(xPolyData* mesh, const QString& prefix);

/// Whether these are points of the mesh.
void ValidateSeeds(const long long* seeds, long long count, xPolyData* mesh, const QString& prefix);
void ValidateSeeds(const std::vector<long long>& seeds, xPolyData* mesh, const QString& prefix);

}  // namespace xMeshLibrary
