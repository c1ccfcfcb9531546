/*
 * Applies 4 x 4 matrices to points and normals in place and in parallel. The overloads for VTK
 * sets and transforms reduce to one function for plain points and one for plain normals, and mark
 * VTK data as modified afterwards. Both work on a copy of the matrix, which is inverted when
 * needed. The last two functions prepare points for a plane: one extends a transform from their
 * centre and an axis, the other stretches x and y.
 */
#include "VexelCAD/library/mesh/TransformPoints.h"

#include <vtkTransform.h>

#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

std::span<const double> MatrixOf(vtkTransform* transform) {
    // Brings the matrix up to date before it is read. The span points into the transform, so it is
    // good only while that lives and stays unchanged.
    transform->Update();
    return {transform->GetMatrix()->GetData(), 16};
}

template <class T>
void Apply(const double* m, ml::vec3<T>* points, long long count) {
    ml::alg::parallel_for(count, [&](long i) {
        // Copied first, because all three results need the old x, y and z, and the point is
        // overwritten.
        const ml::vec3d p(points[i]);
        points[i] = ml::vec3<T>(ml::vec3d(m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3],
                                          m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
                                          m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11]));
    });
}

}  // namespace

void TransformPoints(vtkPoints* points, vtkTransform* transform, bool inverse) {
    TransformPoints(points, MatrixOf(transform).data(), inverse);
}

void TransformPoints(vtkPoints* points, const double* matrix, bool inverse) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return;
    TransformPoints(all[0].data(), static_cast<long long>(all.size()), matrix, inverse);
    points->Modified();
}

void TransformPoints(const std::variant<double*, float*>& points, long long count, vtkTransform* transform,
                     bool inverse) {
    TransformPoints(points, count, MatrixOf(transform).data(), inverse);
}

void TransformPoints(const std::variant<double*, float*>& points, long long count, const double* matrix, bool inverse) {
    if (count < 1) return;
    double m[16];
    std::copy_n(matrix, 16, m);
    // Inverts the local copy, so the caller's matrix stays as it is.
    if (inverse) vtkMatrix4x4::Invert(m, m);
    std::visit(
        [&](auto* first) {
            Apply(m, reinterpret_cast<ml::vec3<std::remove_pointer_t<decltype(first)>>*>(first), count);
        },
        points);
}

void TransformNormals(float* normals, long long count, vtkTransform* transform, bool inverse) {
    if (count < 1) return;
    double m[16];
    std::copy_n(MatrixOf(transform).data(), 16, m);
    if (!inverse) vtkMatrix4x4::Invert(m, m);  // normals go by the inverse transpose
    ml::alg::parallel_for(count, [&](long i) {
        float* const n = normals + 3 * i;
        // Reading the matrix by columns applies its transpose, and the shift in m[3], m[7] and
        // m[11] is left out, as directions don't move. If x is scaled by 2, the inverse holds 0.5,
        // and the normal direction 1, 1, 0 becomes 0.5, 1, 0 before it gets unit length.
        const ml::vec3f turned(ml::vec3d(m[0] * n[0] + m[4] * n[1] + m[8] * n[2],
                                         m[1] * n[0] + m[5] * n[1] + m[9] * n[2],
                                         m[2] * n[0] + m[6] * n[1] + m[10] * n[2]));
        const ml::vec3f unit = normalized(turned);
        std::copy_n(unit.data(), 3, n);
    });
}

void TransformNormals(vtkPoints* normals, vtkTransform* transform, bool inverse) {
    const auto all = ml::vtk::range::points(normals);
    if (all.empty()) return;
    TransformNormals(all[0].data(), static_cast<long long>(all.size()), transform, inverse);
    normals->Modified();
}

void TransformNormals(vtkFloatArray* normals, vtkTransform* transform, bool inverse) {
    // The loop steps by three floats, so arrays with another number of components are left alone.
    if (!normals || normals->GetNumberOfTuples() < 1 || normals->GetNumberOfComponents() != 3) return;
    TransformNormals(normals->GetPointer(0), normals->GetNumberOfTuples(), transform, inverse);
    normals->Modified();
}

void PointsCenterAxis2ZeroZTransformation(vtkPoints* points, const float* axis, vtkTransform* transform) {
    if (!points || points->GetNumberOfPoints() < 1) return;
    float center[3];
    PointsCenter(points, center);
    xMathLibrary::PointAxis2ZeroZTransformation(center, axis, transform);
}

bool ScalePointsToXYExtents(vtkPoints* points, float width, float height) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return false;
    double bounds[6];
    xMathLibrary::ComputeBounds(bounds, all[0].data(), static_cast<long long>(all.size()));
    const float dx = static_cast<float>(bounds[1] - bounds[0]), dy = static_cast<float>(bounds[3] - bounds[2]);
    constexpr float Tiny = std::numeric_limits<float>::epsilon();
    // Keeps the divisions below away from zero; a set that is flat in x or y stays unchanged.
    if (dx <= Tiny || dy <= Tiny) return false;
    ml::alg::parallel_for(static_cast<long>(all.size()), [&](long i) {
        // The distance from the origin is scaled too: x from 2 to 4 with a width of 6 becomes 6 to
        // 12. z stays.
        all[i].x *= width / dx;
        all[i].y *= height / dy;
    });
    points->Modified();
    return true;
}

}  // namespace xMeshLibrary
