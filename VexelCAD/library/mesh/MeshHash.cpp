/*
 * Writes the counts, centre, bounds and mean side length of a mesh as text, from version 3 on with
 * its mean normal, and hashes that text. The order of the parts, their digits and the way they are
 * computed all enter the hash, so hashes that were saved match only while these stay the same.
 */
#include <vtkCellData.h>

#include <cstdio>

#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/city_hash.h"
#include "VexelCAD/library/ml/parallel.h"

std::string xPolyData::GetHashString(int projectVersion) {
    // Projects of each version were saved with their own number of digits.
    const int cut = projectVersion <= 0 ? 0 : projectVersion == 1 ? 6 : 3;
    std::string text = std::to_string(GetNumberOfPoints()) + std::to_string(GetNumberOfPolys());
    const auto add = [&](double value) {
        char number[400];  // the longest double has 309 digits before the point
        const int length = std::snprintf(number, sizeof number, "%.9f", value);
        // Cuts digits off without rounding again: 0.123456789 becomes 0.123456 with a cut of 3 and
        // 0.123 with 6.
        text.append(number, static_cast<std::size_t>(length - cut));
    };
    double center[3], bounds[6];
    GetCenter(center);
    GetBounds(bounds);
    for (const double c : center) add(projectVersion >= 1 && c < 1e-9 ? 0 : c);
    for (const double b : bounds) add(b);
    // Counts sides by triangle; counting each edge once can give another mean on an open mesh.
    add(xMeshLibrary::MeanEdgeLength(this, false));

    if (projectVersion >= 3 && HasPointsPolys()) {
        const bool computed = !HasNormals();
        if (computed) ComputePolyNormals();
        const float* const normals = GetPolyNormalsPointer();
        ml::vec3d sum = ml::alg::parallel_reduce(
            GetNumberOfPolys(), ml::vec3d(),
            [&](long begin, long end, ml::vec3d part) {
                for (long i = begin; normals && i < end; ++i) part += ml::vec3d(normals + 3 * i);
                return part;
            },
            [](ml::vec3d a, const ml::vec3d& b) { return a + b; });
        sum = normalized(sum / static_cast<double>(GetNumberOfPolys()));
        for (int axis = 0; axis < 3; ++axis) add(sum[axis]);
        // Normals made only for the hash go again, so the mesh doesn't keep them.
        if (computed) ClearNormals();
    }
    return text;
}

unsigned long long xPolyData::GetHash(int projectVersion) {
    return ml::city_hash64(GetHashString(projectVersion));
}
