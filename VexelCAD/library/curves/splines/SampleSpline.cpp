/*
 * Samples splines at even parameter steps and finds the parameter nearest to a given point. The
 * public overloads share two templates, so both spline classes behave alike. The search builds on
 * the sampling: it draws a line through fresh samples and projects the point onto its pieces. Its
 * precision therefore depends on the sample count, and each call pays for the sampling again.
 */
#include "VexelCAD/library/curves/splines/SampleSpline.h"

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/curves/splines/xSplineInterpolation.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;

template <class Spline>
void Sample(Spline* spline, int count, vtkPoints* out, bool parallel) {
    if (!spline || !out || count <= 0) return;
    // Has to come before the loop below, which may evaluate the same spline from several threads.
    spline->StartTreadSafeEvaluating();
    // The samples are written straight into the buffer as floats, so the type is set before the
    // memory is laid out.
    out->SetDataTypeToFloat();
    out->SetNumberOfPoints(count);
    const auto samples = ml::vtk::range::points(out);
    std::fill(samples.begin(), samples.end(), vec3f());
    const auto sample = [&](long i) {
        spline->Evaluate(static_cast<float>(i) / static_cast<float>(count), samples[i].data());
    };
    // A block as large as the whole range keeps the work in one piece when parallel is off.
    ml::alg::parallel_for(count, sample, parallel ? 1024 : count);
    out->Modified();
}

template <class Spline>
std::pair<float, float> Argument(Spline* spline, const float* point, int count, int* segment, bool closed) {
    vtkNew<vtkPoints> set;
    Sample(spline, std::max(count, 2), set, false);
    const auto samples = ml::vtk::range::points(set);
    const int size = static_cast<int>(samples.size());
    const vec3f p(point);
    // Where p's foot lies on a piece, from 0 to 1.
    const auto place = [&](long i) {
        const vec3f a = samples[i], way = samples[(i + 1) % size] - a;
        const float size2 = length2(way);
        // Two samples in the same place have no direction between them; 0 stands for their common
        // place and avoids a division by zero.
        return size2 > 0 ? dot(p - a, way) / size2 : 0.f;
    };
    // A closed curve has one more piece, from the last sample back to the first. The distance is
    // taken to the piece itself, hence the clamp; the parameter returned later isn't clamped.
    const auto best = ml::alg::lowest_score<float>(closed ? size : size - 1, [&](long i) {
        const vec3f a = samples[i], b = samples[(i + 1) % size];
        return distance2(p, a + std::clamp(place(i), 0.f, 1.f) * (b - a));
    });
    // Set before the check, so a search without a result reports a negative piece.
    if (segment) *segment = static_cast<int>(best.id);
    if (best.id < 0) return {0.f, best.score};
    const float pieces = static_cast<float>(size);
    // With 10 samples, piece 3 and a foot halfway along give 0.3 + 0.05 = 0.35. An open curve's
    // last piece runs from 0.8 to 0.9, and the stretch after it is reached by going on beyond that
    // piece: a foot at 1.5 gives 0.95.
    return {static_cast<float>(best.id) / pieces + place(best.id) / pieces, best.score};
}

}  // namespace

void SampleSpline(vtkPoints* points, int count, vtkPoints* out, bool closed, TSplineInterpolation kind, bool byLength,
                  bool parallel) {
    if (!points || !out || points->GetNumberOfPoints() < 1) return;
    vtkNew<xSplineInterpolation> spline;
    spline->SetSplineInterpolator(kind);
    spline->SetPoints(points);
    spline->SetClosed(closed);
    spline->SetParameterizeByLength(byLength);
    Sample(spline.Get(), count, out, parallel);
}

void SampleSpline(xSplineInterpolation* spline, int count, vtkPoints* out, bool parallel) {
    Sample(spline, count, out, parallel);
}

void SampleSpline(xParametricSpline* spline, int count, vtkPoints* out, bool parallel) {
    Sample(spline, count, out, parallel);
}

std::pair<float, float> GetSplineArgument(xSplineInterpolation* spline, const float* point, int count) {
    // This kind of spline is searched as a closed curve, with no piece number reported.
    return Argument(spline, point, count, nullptr, true);
}

std::pair<float, float> GetSplineArgument(xParametricSpline* spline, const float* point, int count, int* segment,
                                          bool closed) {
    return Argument(spline, point, count, segment, closed);
}

}  // namespace xMeshLibrary
