/*
 * Builds a series of rings beside a curve and lifts each to the height the curve has nearby. The
 * curve's heights are first spread over a smoothed grid in a frame where the axis is z. Each ring
 * is then offset from the curve itself, sampled at about the curve's own point distance, moved
 * into that frame to read the grid, and moved back. Only when all rings exist are they aligned
 * with the curve and, if wanted, resampled to match its points.
 */
#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/CurveHeights.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/math/Arrays.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
using ml::vtk::range::points;

/// The heights around a curve as a picture, so that they can be smoothed across too.
class HeightMap {
public:
    HeightMap(std::span<const vec3f> curve, float margin, float spacing) : m_spacing(spacing) {
        ml::box3f box;
        for (const vec3f& p : curve) box.add(p);
        box.grow(margin + 3 * spacing);
        m_corner = box.min;
        // At least two pixels each way, because `At` reads a pixel and its next neighbour. A box
        // 17 wide with a spacing of 0.5 gives 34 pixels, the last one at 16.5.
        m_width = std::max(2L, std::lround(std::ceil((box.max.x - box.min.x) / spacing)));
        m_height = std::max(2L, std::lround(std::ceil((box.max.y - box.min.y) / spacing)));
        m_values.resize(m_width * m_height);
        const CurveHeights heights(curve);
        // Pixels are stored row by row, x running fastest. Each index writes only its own value,
        // so they can be filled in parallel.
        ml::alg::parallel_for(
            static_cast<long>(m_values.size()),
            [&](long i) {
                m_values[i] = heights.At(m_corner.x + spacing * static_cast<float>(i % m_width),
                                         m_corner.y + spacing * static_cast<float>(i / m_width));
            },
            256);
        // Rows first, then columns: a Gaussian splits into these two passes. The second works on
        // the result of the first, so they cannot run side by side.
        Smooth(1, m_width, m_width, m_height);
        Smooth(m_width, m_height, 1, m_width);
    }

    /// Between the four nearest pixels.
    float At(float x, float y) const {
        const float u = std::clamp((x - m_corner.x) / m_spacing, 0.f, static_cast<float>(m_width - 1));
        const float v = std::clamp((y - m_corner.y) / m_spacing, 0.f, static_cast<float>(m_height - 1));
        // The lower pixel stops one short of the last, so that its neighbour stays in the picture.
        // With 34 pixels, u = 33 gives i = 32 and s = 1, which is exactly the last pixel.
        const long i = std::min(static_cast<long>(u), m_width - 2), k = std::min(static_cast<long>(v), m_height - 2);
        const float s = u - static_cast<float>(i), t = v - static_cast<float>(k);
        const float* const p = &m_values[i + k * m_width];
        return std::lerp(std::lerp(p[0], p[1], s), std::lerp(p[m_width], p[m_width + 1], s), t);
    }

private:
    /// A Gaussian of two pixels along `lines` lines of `count` values that are `step` apart.
    void Smooth(long step, long count, long lineStep, long lines) {
        constexpr long Radius = 3;
        constexpr float Deviation = 2;
        ml::alg::parallel_for(
            lines,
            [&](long line) {
                float* const values = &m_values[line * lineStep];
                // The values are overwritten in place, so the sums read from a copy; otherwise
                // smoothed neighbours would be smoothed again.
                std::vector<float> before(count);
                for (long i = 0; i < count; ++i) before[i] = values[i * step];
                for (long i = 0; i < count; ++i) {
                    float sum = 0, weights = 0;
                    for (long k = std::max(0L, i - Radius); k <= std::min(count - 1, i + Radius); ++k) {
                        const float d = static_cast<float>(k - i) / Deviation, weight = std::exp(-0.5f * d * d);
                        sum += weight * before[k];
                        weights += weight;
                    }
                    // Near the border some neighbours are missing. Dividing by the weights really
                    // used keeps a constant height constant there.
                    values[i * step] = sum / weights;
                }
            },
            16);
    }

    vec3f m_corner;
    float m_spacing;
    long m_width, m_height;
    std::vector<float> m_values;
};

}  // namespace

TRings CurveVolumeOffsetsInAxisPlane(vtkPoints* curve, float offset, const float* axis, int count, bool resample,
                                     int radius, int iterations, float spacing) {
    TRings rings;
    const float length = LoopLength(curve, false);
    // Written as negations so that NaN is refused too. Nothing has been changed up to here.
    if (!(length > 0) || !(spacing > 0)) return rings;
    float center[3];
    PointsCenter(curve, center);
    vtkNew<vtkTransform> frame;
    PointsCenterAxis2ZeroZTransformation(curve, axis, frame);
    vtkNew<vtkPoints> seen;
    CopyPoints(curve, seen);
    TransformPoints(seen, frame, false);
    // Rings of a negative offset lie inside the curve, so a margin of 1 is enough for them.
    const HeightMap map(points(seen), offset > 0 ? offset : 1, spacing);

    const bool isClosed = RemoveLastPointIfDuplicated(curve);
    // The mean distance between the curve's points, measured without the repeated end. A curve of
    // length 100 with 50 points has a step of 2, and a ring of length 130 then gets 65 points.
    const float step = LoopLength(curve, false) / static_cast<float>(curve->GetNumberOfPoints());
    std::vector<vtkPoints*> all{curve};
    for (int k = 1; k <= count; ++k) {
        vtkNew<vtkPoints> beside;
        CopyPoints(curve, beside);
        // Measured from the curve and not from the ring before: an offset of 6 in 3 rings gives 2,
        // 4 and 6.
        CurveOffset(beside, axis, offset * (static_cast<float>(k) / static_cast<float>(count)), 10000, 0.001f);
        if (beside->GetNumberOfPoints() < 3) CopyPoints(curve, beside);  // nothing is left that far inside
        const int size = std::max(3, static_cast<int>(std::ceil(LoopLength(beside, false) / step)));
        // `rings` owns the points, while `all` only borrows them. The pointers stay valid when
        // `rings` grows, because the points themselves do not move.
        rings.emplace_back(vtkPoints::New());
        vtkPoints* const ring = rings.back().get();
        // One sample more than needed is taken and the last dropped, which leaves the `size`
        // points that the height steps below count on.
        SamplePolyLine(beside, size + 1, ring, true);
        RemoveLastPoint(ring);
        TransformPoints(ring, frame, false);
        std::vector<float> heights;
        for (const vec3f& p : points(ring)) heights.push_back(map.At(p.x, p.y));
        xArrayLibrary::GaussianSmoothArray(heights.data(), size, radius, iterations, radius / 2);
        xArrayLibrary::SetLastComponentOfArray3D(heights.data(), GetPointsBuffer(ring), size);
        TransformPoints(ring, frame, true);
        all.push_back(ring);
    }
    CheckPointsOrientationAndTangentShift(all, center, axis, false, true, false, true);
    if (resample) {
        // Resampling works on curves with their closing point. Afterwards the first point goes
        // from all of them alike, so 0 1 2 3 0 becomes 1 2 3 0 everywhere and the points still
        // correspond.
        for (vtkPoints* const points : all) DuplicateFirstPointIfNotDuplicated(points);
        for (const auto& ring : rings) PointsEquallyResampled(curve, ring.get());
        for (vtkPoints* const points : all) RemoveFirstPoint(points);
    }
    if (isClosed)
        for (vtkPoints* const points : all) DuplicateFirstPoint(points);
    return rings;
}

}  // namespace xMeshLibrary
