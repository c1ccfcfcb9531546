/*
 * Changes a distance volume by what the mesh says at the triangle nearest to each voxel. The
 * caller's table of closest triangles leads from a voxel to its triangle; the voxel is projected
 * onto the plane of that triangle, and areas around the projected point tell how much each corner
 * counts. EvaluateNormals blends the corner normals that way to choose the sign of a voxel.
 * EvaluateWeights blends vertex weights, or asks a function for new values, and smooths before the
 * last change is made. Both work in place.
 */
#include <cmath>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xDistanceMap.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "foundation/log/xLog.h"

namespace {

/// Where a voxel lies over the triangle nearest to it.
struct Foot {
    // Null when no triangle is near; the other members then mean nothing.
    ml::triangle_ids* triangle = nullptr;
    ml::vec3f voxel, point;
    float areas[3]{}, sum = 0;
};

// Refers to the arrays of the mesh and to the caller's table, which must outlive it. Looking up
// changes nothing in it, so threads can share one.
class Feet {
public:
    Feet(xPolyData* mesh, vtkImageData* volume, const int* closest, const int* increments)
        : m_points(mesh->Points()), m_triangles(mesh->Triangles()), m_grid(volume), m_closest(closest) {
        std::copy_n(increments, 3, m_steps);
    }

    /// Without a triangle when none is near.
    Foot At(long voxel) const {
        // The table may have other strides than the volume, so the index is taken apart and put
        // together again. In a grid of 10 by 10 per slice, voxel 123 is x 3, y 2, z 1; with
        // increments 1, 12 and 120 its entry is 3 + 24 + 120 = 147.
        const long x = voxel % m_grid.size[0], y = voxel / m_grid.size[0] % m_grid.size[1];
        const long z = voxel / m_grid.size[0] / m_grid.size[1];
        const long place = x * m_steps[0] + y * m_steps[1] + z * m_steps[2];
        const int id = place < m_grid.count() ? m_closest[place] : -1;
        if (id < 0) return {};
        Foot foot{&m_triangles[id], m_grid.at(voxel), {}, {}, 0};
        const ml::vec3f &a = Corner(foot, 0), &b = Corner(foot, 1), &c = Corner(foot, 2);
        const ml::vec3f normal = normalized(cross(c - b, a - b));
        // The direction of the normal doesn't matter here, as it enters twice. The point lies in
        // the plane of the triangle, but can be outside the triangle itself.
        foot.point = foot.voxel - normal * dot(foot.voxel - b, normal);
        std::tie(foot.areas[0], foot.areas[1], foot.areas[2]) =
            xMathLibrary::TriangleAreas(a.data(), b.data(), c.data(), foot.point.data());
        foot.sum = foot.areas[0] + foot.areas[1] + foot.areas[2];
        return foot;
    }

private:
    const ml::vec3f& Corner(const Foot& foot, int k) const { return m_points[(*foot.triangle)[k]]; }

    std::span<ml::vec3f> m_points;
    std::span<ml::triangle_ids> m_triangles;
    ml::voxel::grid m_grid;
    const int* m_closest;
    long m_steps[3];
};

struct VertexWeights {
    const float* weights = nullptr;
    float offset = 0, shape = -0.28f;
};

// The array holds a weight for each point, then the offset, then perhaps the shape. With 100
// points, entry 100 is the offset and entry 101 the shape. An array without an offset is logged
// and ignored; a missing one, or one that isn't of floats, is ignored silently.
VertexWeights WeightsOf(xPolyData* mesh) {
    VertexWeights found;
    auto* array = vtkFloatArray::FastDownCast(mesh->GetPointData()->GetAbstractArray("Weights"));
    if (!array) return found;
    const vtkIdType points = mesh->GetNumberOfPoints(), tuples = array->GetNumberOfTuples();
    if (tuples <= points) {
        logging::xGlobalLogger::GetLogger()->WriteString("xGPUDistanceMap::InvalidWeights");
        return found;
    }
    found.weights = array->GetPointer(0);
    found.offset = found.weights[points];
    if (tuples > points + 1) found.shape = found.weights[points + 1];
    return found;
}

// Bends the range from -1 to 1 but keeps -1, 0 and 1 in place. A shape of 0 changes nothing; a
// negative one is steeper around 0: with -0.28, 0.5 becomes 0.64.
float NormalizedSigmoid(float x, float shape) {
    return (x - shape * x) / (shape - 2 * shape * std::abs(x) + 1);
}

/// Offsets by the smooth weights, or scales by them where there is no offset. No voxel grows.
template <class T>
void Offset(const ml::voxel::grid& grid, const float* weights, const VertexWeights& vertex, T* voxels) {
    using Real = std::conditional_t<std::is_same_v<T, double>, double, float>;
    const long dy = grid.size[0], dz = dy * grid.size[1];
    ml::alg::parallel_for(grid.count(), [&](long i) {
        const std::array<long, 3> at{i % dy, i / dy % grid.size[1], i / dz};
        // The sums below reach two voxels to each side, so the two outer layers are left alone.
        // Along an axis of 10 voxels, 2 to 7 are changed.
        for (int k = 0; k < 3; ++k)
            if (at[k] < 2 || at[k] > grid.size[k] - 3) return;
        const auto around = [&](long n) {
            return weights[i - n] + weights[i + n] + weights[i - n * dy] + weights[i + n * dy] + weights[i - n * dz] +
                   weights[i + n * dz];
        };
        // A weighted mean: the factors add up to 6 + 3 * 6 + 6 = 30.
        const float b = (6 * weights[i] + 3 * around(1) + around(2)) / 30;
        const Real value = static_cast<Real>(voxels[i]);
        // The mean is stretched from 0..1 to -1..1, bent, and brought back. A mean of 0.75 gives
        // 0.5, then 0.64, then 0.82; with an offset of -2, a value of 1 drops to -0.64.
        const Real lower = vertex.offset != 0
                               ? value + vertex.offset * (0.5f * NormalizedSigmoid(2 * b - 1, vertex.shape) + 0.5f)
                               : b * value;
        if (lower < value) voxels[i] = std::min(voxels[i], xArrayLibrary::Saturate<T>(lower));
    });
}

}  // namespace

void xDistanceMap::EvaluateNormals(xPolyData* mesh, vtkImageData* volume, const int* closest, const int* increments) {
    const bool had = mesh->HasNormals();
    // Normals made here are removed at the end, so that the mesh is left without them, as it came.
    if (!had) mesh->ComputeNormals(false);
    const Feet feet(mesh, volume, closest, increments);
    const auto* normals = reinterpret_cast<const ml::vec3f*>(mesh->GetPointNormalsPointer());
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels || !normals) return;
            ml::alg::parallel_for(volume->GetNumberOfPoints(), [&](long i) {
                // Any earlier sign is dropped, so it has no say in the new one. The lowest value
                // of a signed type has no positive counterpart: -32768 becomes 32767 in shorts.
                const T value = voxels[i] < 0 ? xArrayLibrary::Saturate<T>(-static_cast<double>(voxels[i])) : voxels[i];
                const Foot foot = feet.At(i);
                bool behind = false;
                // Without a triangle, or with areas too small to divide by, the voxel stays
                // positive.
                if (foot.triangle && foot.sum >= std::numeric_limits<float>::epsilon()) {
                    ml::vec3f normal;
                    // The blend isn't brought to length 1, as only the sign of the product is
                    // used.
                    for (int k = 0; k < 3; ++k) normal += normals[(*foot.triangle)[k]] * (foot.areas[k] / foot.sum);
                    behind = dot(foot.voxel - foot.point, normal) < 0;
                }
                // Unsigned types have no negative values, so there a voxel behind the surface
                // becomes 0.
                voxels[i] = behind ? xArrayLibrary::Saturate<T>(-static_cast<double>(value)) : value;
            });
        },
        volume);
    if (!had) mesh->ClearNormals();
}

void xDistanceMap::EvaluateWeights(xPolyData* mesh, vtkImageData* volume, const int* closest, const int* increments,
                                   const WeightFunction& function, const StartFunction& start) {
    // Comes first because it is handed the volume, whose values are read below. It runs even when
    // there turn out to be no weights.
    if (start) start(volume);
    const VertexWeights vertex = WeightsOf(mesh);
    if ((!vertex.weights && !function) || volume->GetNumberOfPoints() <= 0) return;

    const Feet feet(mesh, volume, closest, increments);
    const ml::voxel::grid grid(volume);
    vtkNew<vtkImageData> scratch;
    xVolumeLibrary::AllocateImageData(volume, scratch, VTK_FLOAT, 1);
    auto* weights = static_cast<float*>(scratch->GetScalarPointer());
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            ml::alg::parallel_for(grid.count(), [&](long i) {
                weights[i] = 0;
                Foot foot = feet.At(i);
                if (!foot.triangle) return;
                if (!(foot.sum > 0)) foot.areas[0] = foot.sum = 1;  // a triangle without area: its first corner counts
                const auto& [a, b, c] = foot.areas;
                if (!function) {
                    // Corner weights 0, 0.5 and 1 with areas 1, 1 and 2 give 0 + 0.125 + 0.5 =
                    // 0.625.
                    for (int k = 0; k < 3; ++k)
                        weights[i] += vertex.weights[(*foot.triangle)[k]] * foot.areas[k] / foot.sum;
                    return;
                }
                const auto old = static_cast<double>(voxels[i]);
                const double value = function(a, b, c, foot.sum, foot.triangle->data(), old, weights[i]);
                // With a start function, only the change is kept for now: 3 that should become 2.5
                // is noted as -0.5. Otherwise the new value is stored at once.
                if (start)
                    weights[i] = static_cast<float>(value - old);
                else
                    voxels[i] = xArrayLibrary::Saturate<T>(value);
            });
            if (function && start) {
                xVolumeLibrary::SmoothVolume(scratch, 2, nullptr, true);
                // The voxels still hold their old values here, as the first pass wrote nothing but
                // the changes.
                ml::alg::parallel_for(grid.count(), [&](long i) {
                    voxels[i] = xArrayLibrary::Saturate<T>(static_cast<double>(voxels[i]) + weights[i]);
                });
                return;
            }
            xVolumeLibrary::SmoothVolume(volume, 2, weights, true);
            // A function has already stored its values in the first pass, so this step is for
            // vertex weights alone.
            if (!function) Offset(grid, weights, vertex, voxels);
        },
        volume);
}
