/*
 * Holds the steps that readers of mesh files share: making point and colour arrays, and checking
 * the mesh before it is handed on. Finish is the last step of a reading. It checks the triangles'
 * indices first, because the work after that follows them without asking, then takes out broken
 * points and merges equal ones last.
 */
#include "VexelCAD/io/meshes/assemble.h"

#include <vtkFloatArray.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {
namespace {

/// Within a kilometre; farther away lie only broken numbers.
bool IsPlace(const ml::vec3f& p) {
    // Comparisons with NaN are false, so undefined coordinates fail this test as well.
    constexpr float Farthest = 1e6f;
    return std::abs(p.x) < Farthest && std::abs(p.y) < Farthest && std::abs(p.z) < Farthest;
}

// Each index is tested even after one has failed, so `isTrue` must be valid for the whole range
// and without side effects.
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
    // VTK takes over this memory and releases it with free, so it has to come from an allocator
    // that allows that.
    coordinates->SetArray(static_cast<float*>(ml::allocate_large(count * sizeof(ml::vec3f))),
                          static_cast<vtkIdType>(3 * count), 0, vtkAbstractArray::VTK_DATA_ARRAY_FREE);
    points->SetData(coordinates);
    return points;
}

std::vector<Color> ToBytes(const std::vector<ml::vec3f>& colors) {
    float most = 0;
    for (const ml::vec3f& c : colors) most = std::max({most, c.x, c.y, c.z});
    // One scale holds for the whole list: if nothing exceeds 1, 0.5 becomes 127; if one value is
    // 200, the list counts as bytes and 0.5 becomes 0.
    const float scale = most <= 1 ? 255.f : 1.f;
    std::vector<Color> bytes(colors.size());
    ml::alg::parallel_for(static_cast<long>(colors.size()), [&](long i) {
        for (std::size_t k = 0; k < 3; ++k)
            bytes[i][k] = static_cast<unsigned char>(std::clamp(colors[i][k] * scale, 0.f, 255.f));
    });
    return bytes;
}

void AddColors(xPolyData* mesh, const std::vector<Color>& colors) {
    if (colors.empty()) return;
    // Compares with the first byte of the first colour, so a single grey is dropped but a mesh
    // with two shades of grey keeps its colours.
    const auto isGrey = [first = colors[0][0]](const Color& c) { return c == Color{first, first, first}; };
    if (std::all_of(colors.begin(), colors.end(), isGrey)) return;
    const auto array = MakeArray<vtkUnsignedCharArray>(xArrayNames::Colors, 3, colors.size());
    std::memcpy(array->GetPointer(0), colors.data(), colors.size() * sizeof(Color));
    mesh->GetPointData()->AddArray(array);
}

void DropUnusedPoints(xPolyData* mesh) {
    const auto triangles = mesh->Triangles();
    ml::buffer<unsigned char> used(static_cast<std::size_t>(mesh->GetNumberOfPoints()));
    std::fill(used.begin(), used.end(), static_cast<unsigned char>(0));
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        // Triangles share points, so threads may set the same flag at once; the atomic store makes
        // that legal. Relaxed order is enough, as the flags are read only after the loop.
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
    // A negative index turns into a huge unsigned number, so one comparison covers both ends.
    const auto exists = [&](long long id) { return static_cast<unsigned long long>(id) < count; };
    if (!All(triangles.size(),
             [&](long i) { return exists(triangles[i][0]) & exists(triangles[i][1]) & exists(triangles[i][2]); }))
        return Damaged("triangles name points that don't exist");

    MeshFile file;
    if (!All(points.size(), [&](long i) { return IsPlace(points[i]); })) {
        // Huge and infinite ones are of no more use.
        for (ml::vec3f& point : points)
            if (!IsPlace(point)) point.x = std::numeric_limits<float>::quiet_NaN();
        // NaN in x is the mark by which infinite and far-off points are handed to this removal. It
        // may leave no triangles, hence the second check.
        file.invalidPointsRemoved = ml::vtk::poly::remove_polys_with_nans(mesh.get(), mesh.get(), true);
        if (!mesh->HasPolys()) return Damaged("its points have no valid coordinates");
    }
    if (merge) ml::vtk::poly::merge_points(mesh.get(), mesh.get(), true);
    file.mesh = std::move(mesh);
    return file;
}

}  // namespace xFileUtils
