/*
 * Offsets a closed curve in its own plane and then gives the result the heights of the original.
 * Update works in a frame with the centre at zero and the normal along z, where it keeps one copy
 * with heights and one flattened. The flat copy goes through the static PolyLineOffset, which uses
 * integer polygons; the heights are added by index, and the result is taken back into space.
 */
#include "VexelCAD/library/curves/shape/xPolyLineOffset.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/CurveHeights.h"
#include "VexelCAD/library/curves/shape/clipper_paths.h"
#include "VexelCAD/library/math/Arrays.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/views.h"

using namespace xMeshLibrary;
using ml::vec3f;

namespace {

/// Gives a closed curve `samples` points.
void Resample(vtkPoints* curve, int samples) {
    vtkNew<vtkPoints> sampled;
    // One more is requested because a closed curve's last sample can repeat the first, which is
    // then removed.
    SamplePolyLine(curve, samples + 1, sampled, true);
    RemoveLastPointIfDuplicated(sampled);
    CopyPoints(sampled, curve);
}

}  // namespace

xPolyLineOffset::xPolyLineOffset(vtkPoints* curve, float distance, const float* normal, int samples)
    : m_curve(curve), m_distance(distance), m_normal(normal), m_samples(samples) {}

void xPolyLineOffset::Update(vtkPoints* output) {
    constexpr float Up[3] = {0, 0, 1}, Origin[3] = {};
    constexpr float Scale = 1e6f;
    if (!m_curve || !output || m_curve->GetNumberOfPoints() == 0) return;
    vtkNew<vtkPoints> curve, flat;
    CopyPoints(m_curve, curve);
    Resample(curve, m_samples);
    if (m_distance == 0) return CopyPoints(curve, output);
    vtkNew<vtkTransform> frame;
    PointsCenterAxis2ZeroZTransformation(curve, m_normal.data(), frame);
    TransformPoints(curve, frame, false);
    CopyPoints(curve, flat);
    xArrayLibrary::SetLastComponentOfArray3DToZero(GetPointsBuffer(flat), flat->GetNumberOfPoints());
    // Dropping the heights changes the distances between points, so the flat copy is spaced anew.
    Resample(flat, m_samples);
    PolyLineOffset(flat, output, m_distance, m_samples, Scale);
    const auto places = ml::vtk::range::points(flat), offset = ml::vtk::range::points(output);
    // Heights can only be paired with an offset of equal size; otherwise the output stays flat.
    if (!offset.empty() && offset.size() == places.size()) {
        // The offset may begin at another place than the curve, so the curves are aligned before
        // index i is used for both.
        CheckPointsOrientationAndTangentShift({flat, output, curve}, Origin, Up, false, true, false, true);
        const CurveHeights heights(ml::vtk::range::points(curve));
        // The height is looked up under the curve's own point, not under the offset one, which
        // lies beside the curve.
        for (std::size_t i = 0; i < places.size(); ++i) offset[i].z += heights.At(places[i].x, places[i].y);
    }
    TransformPoints(output, frame, true);
}

void xPolyLineOffset::PolyLineOffset(vtkPoints* curve, vtkPoints* output, float distance, int samples, float scale) {
    constexpr double MiterLimit = 2, ArcTolerance = 0.25, CleanDistance = 0.001;
    vec3f center;
    PointsCenter(curve, center.data());
    std::vector<vec3f> around;
    // Centring keeps the integers small: at 1e6 steps a unit, 1.5 already becomes 1,500,000.
    for (const vec3f& p : ml::vtk::range::points(curve)) around.push_back(p - center);
    ClipperLib::Path path = ml::clipper::to_path(around, scale);
    // Merges points closer than 0.001 units, which is 1000 steps at a scale of 1e6.
    ClipperLib::CleanPolygon(path, CleanDistance * scale);
    ClipperLib::ClipperOffset clipper(MiterLimit, ArcTolerance);
    clipper.AddPath(path, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
    ClipperLib::Paths found;
    clipper.Execute(found, static_cast<double>(distance) * scale);
    // Shrinking can split a polygon or leave nothing. Only the first part is kept, and with none
    // the output becomes empty.
    std::vector<vec3f> result = ml::clipper::from_path(ml::clipper::first_of(found), scale, 0);
    for (vec3f& p : result) p += center;
    ml::write_points(result, output);
    if (samples > 1 && !result.empty()) Resample(output, samples);
}
