/*
 * Computes for each point of a mesh how far it is from the nearest seed along the surface. The
 * public overloads differ in their containers, which View and Allocate make alike for the Measure
 * templates. The number of arguments picks the template: six lead to the choice of a method, seven
 * straight to a front that spreads from the seeds up to a limit. If there is no mesh or no seed,
 * the output is left as it was, so callers can't rely on its size then.
 */
#include "VexelCAD/library/deform/ComputeDistanceField.h"

#include <vtkFloatArray.h>
#include <vtkIdList.h>

#include "VexelCAD/library/deform/surface_front.h"
#include "VexelCAD/library/deform/virtual_sources.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

using Mode = std::optional<TComputeDistanceFieldFromPointsMode>;
using Seeds = std::span<const long long>;

// A null list counts as empty. The cast needs VTK ids of 64 bits.
Seeds View(vtkIdList* list) {
    if (!list) return {};
    return {reinterpret_cast<const long long*>(list->GetPointer(0)), static_cast<std::size_t>(list->GetNumberOfIds())};
}
// Only a view: the list has to live as long as it is used.
Seeds View(const std::vector<long long>& list) {
    return list;
}

// Called after the checks of the input, so a call that does nothing doesn't resize the output
// either.
float* Allocate(std::vector<float>& out, long long count) {
    out.resize(count);
    return out.data();
}
float* Allocate(vtkFloatArray* out, long long count) {
    out->SetNumberOfComponents(1);
    out->SetNumberOfTuples(count);
    // Writing through the pointer doesn't tell VTK about a change, so the array is marked here.
    out->Modified();
    return out->GetPointer(0);
}

/// The mesh's points where the transform, which may be null, puts them.
class placed_points {
public:
    placed_points(xPolyData* mesh, vtkTransform* transform) : m_points(mesh->Points()) {
        // Without a transform the mesh's own points are used and nothing is copied.
        if (!transform) return;
        // The points are copied before they are transformed, so the mesh stays where it is. There
        // must be at least one, which callers check first.
        m_placed.assign(m_points.begin(), m_points.end());
        TransformPoints(m_placed[0].data(), static_cast<long long>(m_placed.size()), transform, false);
        m_points = m_placed;
    }
    // The view may lead into this object, which therefore has to outlive it.
    operator std::span<const ml::vec3f>() const { return m_points; }

private:
    std::span<const ml::vec3f> m_points;
    ml::buffer<ml::vec3f> m_placed;
};

/// Writes what lies within the limit, and `beyond` for the rest.
template <class Out>
void Measure(xPolyData* mesh, const ml::topology::point_poly_connectivity* around, Seeds seeds, Out&& out, float limit,
             float beyond, vtkTransform* transform) {
    if (!mesh || !mesh->HasPointsPolys() || seeds.empty()) return;
    // Keeps connectivity fetched here alive until the front is done. A caller's own has to belong
    // to this mesh.
    std::shared_ptr<const ml::topology::point_poly_connectivity> own;
    if (!around) around = (own = mesh->point_poly_connectivity()).get();

    const placed_points placed(mesh, transform);
    const std::span<const ml::vec3f> points = placed;
    ml::geod::surface_front front(points, mesh->Triangles(), *around);
    front.run(seeds, limit);
    float* values = Allocate(out, static_cast<long long>(points.size()));
    // Everything starts as out of reach, since the front lists only the points it came to.
    std::fill_n(values, points.size(), beyond);
    // Among the reached points some may lie past the limit. They keep `beyond`, too.
    for (const int point : front.reached())
        if (front.distance(point) <= limit) values[point] = static_cast<float>(front.distance(point));
}

template <class List, class Out>
void Measure(xPolyData* mesh, const List& seeds, Out&& out, float cap, vtkTransform* transform, Mode mode) {
    using enum TComputeDistanceFieldFromPointsMode;
    // Without a mode the Euclidean approximation is used. Values outside the enum's range do
    // nothing.
    const auto method = mode.value_or(EuclideanApproximation);
    if (method < FastMarching || method > VirtualSource) return;
    // The cap is both limit and filler: with a cap of 3, a point 5 away gets 3. Fast marching
    // measures the mesh as it is stored, without the transform.
    if (method != VirtualSource)
        return Measure(mesh, nullptr, View(seeds), out, cap, cap, method == FastMarching ? nullptr : transform);
    // Checked here again, as this way doesn't pass through the other template, and before the
    // output is resized.
    if (!mesh || !mesh->HasPointsPolys() || View(seeds).empty()) return;
    const placed_points placed(mesh, transform);
    // Both are held in locals, because the call below gets references to what they own.
    const auto around = mesh->point_poly_connectivity();
    const auto across = mesh->polygon_half_edges();
    ml::geod::virtual_source_distances({placed, mesh->Triangles(), *around, *across}, View(seeds), cap,
                                       Allocate(out, mesh->GetNumberOfPoints()));
}

}  // namespace

void ComputeDistanceFieldFromPoints(xPolyData* mesh, vtkIdList* seeds, vtkFloatArray* out, float cap,
                                    vtkTransform* transform, Mode mode) {
    // An array may be null, and then nothing is computed. Vectors come by reference and need no
    // such check.
    if (out) Measure(mesh, seeds, out, cap, transform, mode);
}

void ComputeDistanceFieldFromPoints(xPolyData* mesh, vtkIdList* seeds, std::vector<float>& out, float cap,
                                    vtkTransform* transform, Mode mode) {
    Measure(mesh, seeds, out, cap, transform, mode);
}

void ComputeDistanceFieldFromPoints(xPolyData* mesh, const std::vector<long long>& seeds, vtkFloatArray* out, float cap,
                                    vtkTransform* transform, Mode mode) {
    if (out) Measure(mesh, seeds, out, cap, transform, mode);
}

void ComputeDistanceFieldFromPoints(xPolyData* mesh, const std::vector<long long>& seeds, std::vector<float>& out,
                                    float cap, vtkTransform* transform, Mode mode) {
    Measure(mesh, seeds, out, cap, transform, mode);
}

// Has a limit and a filler of its own, so callers can tell points out of reach from those right at
// the limit: with 2 and 100, a point 2.5 away gets 100. It always uses the front and reuses the
// caller's connectivity, which pays off in repeated calls.
void ComputeDistanceFieldFromPoints(xPolyData* mesh, const ml::topology::point_poly_connectivity& around,
                                    const std::vector<long long>& seeds, std::vector<float>& out, float limit,
                                    float beyond, vtkTransform* transform) {
    Measure(mesh, &around, View(seeds), out, limit, beyond, transform);
}

void ComputeDistanceFieldFromPoints(xPolyData* mesh, const ml::topology::point_poly_connectivity& around,
                                    vtkIdList* seeds, std::vector<float>& out, float limit, float beyond,
                                    vtkTransform* transform) {
    Measure(mesh, &around, View(seeds), out, limit, beyond, transform);
}

}  // namespace xMeshLibrary
