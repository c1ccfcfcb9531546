#include "VexelCAD/io/meshes/assemble.h"

#include <vtkFloatArray.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {
namespace {

bool IsFinite(const ml::vec3f& p) {
    return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

bool All(std::size_t count, auto&& isTrue) {
    return ml::alg::parallel_reduce(
        static_cast<long>(count), true,
        [&](long begin, long end, bool all) {
            for (long i = begin; i < end; ++i) all = all & isTrue(i);
            return all;
        },
        [](bool a, bool b) { return a && b; });
}

}  // namespace

vtkSmartPointer<vtkPoints> MakePoints(std::size_t count) {
    constexpr std::size_t kLarge = 1 << 16;
    const auto points = vtkSmartPointer<vtkPoints>::New();
    if (count < kLarge) {
        points->SetNumberOfPoints(static_cast<vtkIdType>(count));
        return points;
    }
    vtkNew<vtkFloatArray> coordinates;
    coordinates->SetNumberOfComponents(3);
    coordinates->SetArray(static_cast<float*>(ml::allocate_large(count * sizeof(ml::vec3f))),
                          static_cast<vtkIdType>(3 * count), 0, vtkAbstractArray::VTK_DATA_ARRAY_FREE);
    points->SetData(coordinates);
    return points;
}

void DropUnusedPoints(xPolyData* mesh) {
    const auto triangles = mesh->Triangles();
    ml::buffer<unsigned char> used(static_cast<std::size_t>(mesh->GetNumberOfPoints()));
    std::fill(used.begin(), used.end(), static_cast<unsigned char>(0));
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        for (const long long id : triangles[i]) std::atomic_ref(used[id]).store(1, std::memory_order_relaxed);
    });
    if (std::find(used.begin(), used.end(), 0) == used.end()) return;
    const ml::buffer<unsigned char> all(triangles.size(), 1);
    ml::vtk::poly::subset_polys(mesh, mesh, ml::alg_r::mapping_from_mask(all), ml::alg_r::mapping_from_mask(used),
                                true);
}

Result<MeshFile> Finish(xPolyDataPtr mesh, bool merge) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    if (triangles.empty()) return Damaged("it holds no triangles");
    const auto count = static_cast<unsigned long long>(points.size());
    const auto exists = [&](long long id) { return static_cast<unsigned long long>(id) < count; };
    if (!All(triangles.size(),
             [&](long i) { return exists(triangles[i][0]) & exists(triangles[i][1]) & exists(triangles[i][2]); }))
        return Damaged("triangles name points that don't exist");

    MeshFile file;
    if (!All(points.size(), [&](long i) { return IsFinite(points[i]); })) {
        // Infinite ones are of no more use.
        for (ml::vec3f& point : points)
            if (!IsFinite(point)) point.x = std::numeric_limits<float>::quiet_NaN();
        file.invalidPointsRemoved = ml::vtk::poly::remove_polys_with_nans(mesh.get(), mesh.get(), true);
        if (!mesh->HasPolys()) return Damaged("its points have no valid coordinates");
    }
    if (merge) ml::vtk::poly::merge_points(mesh.get(), mesh.get(), true);
    file.mesh = std::move(mesh);
    return file;
}

}  // namespace xFileUtils
