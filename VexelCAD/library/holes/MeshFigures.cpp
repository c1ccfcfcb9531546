/*
 * Computes figures of whole meshes, such as area, mean normal or whether a point is inside, and
 * makes a few simple edits. The functions don't call each other. A missing mesh makes them do
 * nothing or return 0 or false, except for GetHash, which needs one. MeshMeanNormal removes
 * normals that it had to compute, whereas MeshSphereNormalsCoverage leaves the mesh smoothed and
 * with new normals. Edits that write into a mesh's own arrays end by marking these as modified.
 */
#include "VexelCAD/library/holes/MeshFigures.h"

#include <vtkCellArray.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

using ml::vec3d;
using ml::vec3f;

double GetMeshArea(xPolyData* mesh) {
    return mesh && mesh->HasPointsPolys() ? mesh->ComputeArea() : 0;
}

unsigned long long GetHash(xPolyData* mesh, int projectVersion) {
    return mesh->GetHash(projectVersion);
}

void FaceCentroids(xPolyData* mesh, vtkPoints* output) {
    if (!output || !mesh || !mesh->HasPolys()) return;
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    // The size has to be set before the range is taken, since the threads write into it in place,
    // each to its own entries.
    output->SetNumberOfPoints(static_cast<long long>(triangles.size()));
    const auto out = ml::vtk::range::points(output);
    if (out.size() != triangles.size()) return;
    ml::alg::parallel_for(static_cast<long>(out.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        out[i] = (points[a] + points[b] + points[c]) * 0.33333334f;
    });
    output->Modified();
}

bool IsPointInsideClosedMesh(const float* point, xPolyData* mesh) {
    if (!point || !mesh || !mesh->HasPointsPolys()) return false;
    const vec3f p(point);
    const vec3d q(p);
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    const auto tree = mesh->polygon_tree();
    // A ray runs from the point straight up to the top of the mesh, and only the triangles that
    // the tree finds along it are tested. Above the mesh the box has no height.
    ml::box3f way;
    way.add(p);
    way.add(vec3f(p.x, p.y, std::max(p.z, tree->bounds().max.z)));
    // Each edge counts for one side only, so that neighbours share it out between them.
    const auto passes = [&](const vec3d& a, const vec3d& b) {
        // An end at exactly the point's height counts as below, so a ray through a corner isn't
        // counted twice. The neighbour sees the edge run the other way; both the turn and the
        // comparison then flip, and the answer stays the same.
        if ((a.y > q.y) == (b.y > q.y)) return false;
        const int turn = ml::exact::Orient2D(a.data(), b.data(), q.data());
        return b.y > a.y ? turn > 0 : turn < 0;
    };
    int crossed = 0;
    for (const int t : tree->overlapping(way)) {
        const vec3d a(points[triangles[t][0]]), b(points[triangles[t][1]]), c(points[triangles[t][2]]);
        // None or two of the three edges span the point's height. If exactly one passes, the point
        // lies within the triangle as seen from above.
        if ((passes(a, b) + passes(b, c) + passes(c, a)) % 2 == 0) continue;
        // Reversing the triangle flips both signs, so the product depends only on which side of it
        // the point is. An upright triangle gives 0 and isn't counted.
        const int up = ml::exact::Orient2D(a.data(), b.data(), c.data());
        crossed += up * ml::exact::Orient3D(a.data(), b.data(), c.data(), q.data()) < 0;
    }
    return crossed % 2 == 1;
}

void MeshMeanNormal(xPolyData* mesh, const std::variant<double*, float*>& out, bool ofPoints) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // Normals that are already there are used as they are and kept. Those made here go again, but
    // only after the sum, which reads them through a bare pointer.
    const bool own = mesh->HasNormals();
    if (!own) mesh->ComputeNormals(false);
    const auto* normals =
        reinterpret_cast<const vec3f*>(ofPoints ? mesh->GetPointNormalsPointer() : mesh->GetPolyNormalsPointer());
    const long count = static_cast<long>(ofPoints ? mesh->GetNumberOfPoints() : mesh->GetNumberOfPolys());
    vec3d sum;
    for (long i = 0; normals && i < count; ++i) sum += vec3d(normals[i]);
    if (!own) mesh->ClearNormals();
    const vec3d mean = normalized(sum);
    std::visit([&](auto* to) { std::copy(mean.data(), mean.data() + 3, to); }, out);
}

float MeshSphereNormalsCoverage(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return 0;
    TProtection border;
    FillBorderProtection(mesh, border);
    SmoothMesh(mesh, true, false, false, 10, 1, border);
    mesh->ComputeNormals(false);
    const auto* normals = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
    const auto around = mesh->point_point_connectivity();

    // A column is one degree of azimuth and a row half a degree of the angle from the z axis. Each
    // point marks the whole block that its neighbours' normals span: azimuths from 10.2 to 12.5
    // degrees mark columns 10 to 13.
    constexpr int Cells = 360;
    // Threads may mark the same cell at once, hence the atomics. Their order doesn't matter, as
    // nothing but 1 is stored.
    std::vector<std::atomic<char>> covered(Cells * Cells);
    ml::alg::parallel_for(mesh->GetNumberOfPoints(), [&](long i) {
        double low[2] = {1e9, 1e9}, high[2] = {0, 0};
        for (const int other : (*around)[static_cast<int>(i)]) {
            const vec3f n = normalized(normals[other]);
            if (n == vec3f()) continue;
            double azimuth = std::atan2(n.y, n.x);
            if (azimuth < 0) azimuth += 2 * M_PI;
            // Rounding can take the z of a unit normal slightly past 1, where acos gives no
            // number.
            const double angles[2] = {azimuth / (2 * M_PI), std::acos(std::clamp(double(n.z), -1., 1.)) / M_PI};
            for (int k = 0; k < 2; ++k) {
                low[k] = std::min(low[k], angles[k]);
                high[k] = std::max(high[k], angles[k]);
            }
        }
        for (int row = int(std::floor(low[1] * Cells)); low[1] <= 1 && row <= int(std::ceil(high[1] * Cells)); ++row)
            for (int column = int(std::floor(low[0] * Cells)); column <= int(std::ceil(high[0] * Cells)); ++column)
                covered[row % Cells * Cells + column % Cells].store(1, std::memory_order_relaxed);
    });
    const auto count = std::ranges::count_if(covered, [](const auto& c) { return c.load() != 0; });
    return 100.f * static_cast<float>(count) / (Cells * Cells);
}

void HideInsideBounds(xPolyData* mesh, const double* bounds) {
    if (!mesh) return;
    mesh->GetPointData()->RemoveArray("Thickness");
    if (!mesh->HasPointsPolys()) return;
    constexpr double Margin = 1e-4f;
    const auto points = mesh->Points();
    // Corners on the bounds or within the margin don't count as inside: between 0 and 10 a
    // coordinate has to be above 0.0001 and below 9.9999.
    const auto inside = [&](long long id) {
        for (int i = 0; i < 3; ++i)
            if (!(points[id][i] > bounds[2 * i] + Margin && points[id][i] < bounds[2 * i + 1] - Margin)) return false;
        return true;
    };
    // One corner inside is enough. The triangle keeps its place in the list without any area, so
    // what is stored per triangle still fits.
    for (ml::triangle_ids& t : mesh->Triangles())
        if (std::ranges::any_of(t, inside)) t = {0, 0, 0};
    mesh->PolysModified();
}

void AssignLines(xPolyData* mesh, bool closed) {
    const long long count = mesh ? mesh->GetNumberOfPoints() : 0;
    if (count < 2) return;
    vtkNew<vtkCellArray> lines;
    // The announced length has to match the ids that follow: five points closed make a cell of
    // six, 0 1 2 3 4 0.
    lines->InsertNextCell(static_cast<int>(count + closed));
    for (long long i = 0; i < count; ++i) lines->InsertCellPoint(i);
    if (closed) lines->InsertCellPoint(0);
    mesh->SetLines(lines);
    mesh->LinesModified();
}

}  // namespace xMeshLibrary
