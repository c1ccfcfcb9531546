#pragma once

#include <vtkNew.h>
#include <vtkPoints.h>

#include <type_traits>
#include <utility>
#include <vector>

#include "VexelCAD/library/curves/splines/xSplineCurve.h"

class xParametricSpline;
class xSplineInterpolation;

/// Points, parameters and directions on splines.
namespace xMeshLibrary {

/// `count` points at the parameters i / count: the end of an open curve isn't among them. `parallel` uses all cores.
void SampleSpline(vtkPoints* points, int count, vtkPoints* out, bool closed, TSplineInterpolation kind, bool byLength,
                  bool parallel);
/// The same for vectors of places.
template <class Places>
auto SampleSpline(const Places& places, int count, bool closed, TSplineInterpolation kind, bool byLength) {
    using Place = std::remove_cvref_t<decltype(places[0])>;
    vtkNew<vtkPoints> points, samples;
    for (const Place& place : places) points->InsertNextPoint(place.data());
    SampleSpline(points, count, samples, closed, kind, byLength, false);
    std::vector<Place> line;
    for (vtkIdType i = 0; i < samples->GetNumberOfPoints(); ++i) line.emplace_back(samples->GetPoint(i));
    return line;
}
void SampleSpline(xSplineInterpolation* spline, int count, vtkPoints* out, bool parallel);
void SampleSpline(xParametricSpline* spline, int count, vtkPoints* out, bool parallel);

/// The parameter of the place nearest to a point and the squared distance, found on `count` samples, at least two. The
/// parameter goes on beyond an open curve's ends. `segment`, which may be null, gets the number of the piece.
std::pair<float, float> GetSplineArgument(xSplineInterpolation* spline, const float* point, int count);
std::pair<float, float> GetSplineArgument(xParametricSpline* spline, const float* point, int count, int* segment,
                                          bool closed);

/// Samples the spline about every `spacing` and appends the parameter of each sample, and to `map` which sample lies at
/// each control point, or at each of the `reference` points. `uniform` spaces the samples evenly over the whole curve;
/// otherwise each piece between two control points has its own spacing, starts exactly at its point, and the spline is
/// parameterised by point from then on.
void EvaluateAtDistMapArgs(xParametricSpline* spline, vtkPoints* out, std::vector<int>& map,
                           std::vector<float>& parameters, float spacing, bool uniform, vtkPoints* reference = nullptr);

}  // namespace xMeshLibrary
