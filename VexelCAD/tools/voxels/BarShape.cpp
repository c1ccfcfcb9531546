#include "VexelCAD/tools/voxels/BarShape.h"

#include <vtkImageData.h>

#include <cmath>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/tools/voxels/PickSurface.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr float step = 0.5f;  // mm between the points of a line

/// Evenly spaced; the end of an open line stays.
std::vector<vec3f> Resampled(const BarLine& line) {
    std::vector<vec3f> points, from = line.points;
    if (line.closed && !from.empty()) from.push_back(from.front());
    float rest = 0;
    for (std::size_t i = 1; i < from.size(); ++i) {
        const float length = distance(from[i], from[i - 1]);
        for (; rest < length; rest += step) points.push_back(from[i - 1] + (from[i] - from[i - 1]) * (rest / length));
        rest -= length;
    }
    if (!line.closed && !from.empty()) points.push_back(from.back());
    return points;
}

float DistanceToSegment(const vec3f& p, const vec3f& a, const vec3f& b) {
    const vec3f along = b - a;
    const float length = length2(along), t = length > 0 ? std::clamp(dot(p - a, along) / length, 0.f, 1.f) : 0;
    return distance(p, a + along * t);
}

}  // namespace

BarLine LiftLine(const BarLine& line, const xMeshLabel& surface, double height, int smoothing) {
    BarLine lifted{Resampled(line), line.closed};
    for (vec3f& p : lifted.points) p = vec3f(vec3d(p) + GetSurfaceNormal(surface, vec3d(p)) * height);
    const long count = static_cast<long>(lifted.points.size());
    for (int round = 0; round < smoothing && count > 2; ++round) {
        const std::vector<vec3f> before = lifted.points;
        for (long i = line.closed ? 0 : 1; i < count - !line.closed; ++i)
            lifted.points[i] = (before[(i + count - 1) % count] + before[i] * 2 + before[(i + 1) % count]) / 4;
    }
    return lifted;
}

xPolyDataPtr MakeBar(const BarLine& line, double radius, bool roundedEnds) {
    auto mesh = MakePolyData();
    std::vector<vec3f> points = Resampled(line);
    if (points.size() < 2) return mesh;
    if (line.closed) points.push_back(points.front());
    vec3f low = points[0], high = low;
    for (const vec3f& p : points)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    const auto r = static_cast<float>(radius);
    const vec3f sides = high - low;
    const float spacing = std::max(r / 12, (std::max({sides.x, sides.y, sides.z}) + 2 * r) / 480),
                reach = r + 3 * spacing;
    vtkNew<vtkImageData> volume;
    int size[3];
    for (int axis = 0; axis < 3; ++axis) {
        low[axis] -= reach;
        size[axis] = static_cast<int>(std::ceil((sides[axis] + 2 * reach) / spacing)) + 1;
    }
    volume->SetDimensions(size);
    volume->SetSpacing(spacing, spacing, spacing);
    volume->SetOrigin(low.x, low.y, low.z);
    volume->AllocateScalars(VTK_FLOAT, 1);
    auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
    const bool flat = !line.closed && !roundedEnds;
    const vec3f into[2]{normalized(points[1] - points[0]), normalized(points[points.size() - 2] - points.back())};
    const vec3f ends[2]{points.front(), points.back()};
    ml::alg::parallel_for(
        size[2],
        [&](long z) {
            float* const layer = voxels + z * size[0] * size[1];
            std::fill_n(layer, 1L * size[0] * size[1], r - reach);
            const float height = low.z + static_cast<float>(z) * spacing;
            for (std::size_t i = 1; i < points.size(); ++i) {
                const vec3f &a = points[i - 1], &b = points[i];
                if (height < std::min(a.z, b.z) - reach || height > std::max(a.z, b.z) + reach) continue;
                const auto first = [&](int axis) {
                    return std::max(0, static_cast<int>((std::min(a[axis], b[axis]) - reach - low[axis]) / spacing));
                };
                const auto last = [&](int axis) {
                    return std::min(size[axis] - 1,
                                    static_cast<int>((std::max(a[axis], b[axis]) + reach - low[axis]) / spacing) + 1);
                };
                for (int y = first(1); y <= last(1); ++y)
                    for (int x = first(0); x <= last(0); ++x) {
                        const vec3f p(low.x + static_cast<float>(x) * spacing, low.y + static_cast<float>(y) * spacing,
                                      height);
                        float value = r - DistanceToSegment(p, a, b);
                        for (int end = 0; end < 2 && flat; ++end)
                            if (distance(p, ends[end]) < 2 * reach)
                                value = std::min(value, dot(p - ends[end], into[end]));
                        float& voxel = layer[x + 1L * size[0] * y];
                        voxel = std::max(voxel, value);
                    }
            }
        },
        1);
    xVolumeLibrary::MeshReconstruct(volume, 0, mesh.get(), xVolumeLibrary::Inside::Above);
    return mesh;
}
