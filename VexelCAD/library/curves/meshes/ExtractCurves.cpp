/*
 * Keeps or drops curves of a line mesh by distance, length or reach in a direction. Measuring
 * fills a list of curve numbers with values, Choose picks a number from it, and ExtractCurve or
 * RemoveCurve rebuilds the mesh for that number. Curves are copied out before the mesh is written,
 * so it can be input and output at once. Rewriting renumbers the curves, so a number holds just
 * until the next write.
 */
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/meshes/CurveDistances.h"
#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using ml::vtk::line_cells::curve;
using ml::vtk::line_cells::read;
using ml::vtk::line_cells::write;

/// The curve with the lowest value, or the highest; the first of equal ones.
int Choose(const TCurveValues& values, bool highest) {
    const auto best = highest ? std::max_element(values.begin(), values.end(),
                                                 [](const auto& a, const auto& b) { return a.second < b.second; })
                              : std::min_element(values.begin(), values.end(),
                                                 [](const auto& a, const auto& b) { return a.second < b.second; });
    // The list must hold an entry, or this would dereference its end; the callers check the size
    // first.
    return best->first;
}

/// Keeps the curve with the point that lies farthest in a direction.
void KeepFarthest(xPolyData* lines, const vec3d& direction) {
    const auto curves = read(lines);
    if (curves.size() < 2) return;
    const curve* chosen = nullptr;
    double most = std::numeric_limits<double>::lowest();
    for (const curve& c : curves)
        for (const vec3f& p : c.points)
            if (const double reach = dot(vec3d(p), direction); reach > most) {
                most = reach;
                chosen = &c;
            }
    // Stays null when no curve has a point, and the mesh is then left alone.
    if (chosen) write({chosen, 1}, lines);
}

}  // namespace

void ExtractCurve(xPolyData* lines, int number, xPolyData* output) {
    if (!lines->HasPoints() || number < 0 || number >= lines->Lines().size()) return;
    const curve c = read(lines->Points(), lines->Lines()[number]);
    if (!c.points.empty()) write({&c, 1}, output);
}

void ExtractCurves(xPolyData* lines, TCurves& curves) {
    if (!lines) return;
    const int count = lines->Lines().size();
    // The list may hold meshes from before, so the new ones are filled from this index on.
    const std::size_t first = curves.size();
    for (int i = 0; i < count; ++i) curves.push_back(MakePolyData());
    for (int i = 0; i < count; ++i) ExtractCurve(lines, i, curves[first + i].get());
}

void RemoveCurve(xPolyData* lines, int number, xPolyData* output) {
    // read gives an entry for each line, even one without points, so a line's number is its index
    // here.
    auto curves = read(lines);
    if (number < 0 || number >= static_cast<int>(curves.size())) return;
    curves.erase(curves.begin() + number);
    write(curves, output);
}

std::optional<float> ExtractClosestCurve(xPolyData* lines, vtkPoints* points, bool farthest, long long samples) {
    TCurveValues distances;
    ExtractCurveToPointsDistances(lines, points, distances, samples);
    if (distances.size() < 2) return std::nullopt;
    const int chosen = Choose(distances, farthest);
    ExtractCurve(lines, chosen, lines);
    return distances[chosen].second;
}

void ExtractClosestCurve(xPolyData* lines, const float* point, bool farthest) {
    TCurveValues distances;
    ExtractCurveToPointDistances(lines, point, distances);
    if (distances.size() > 1) ExtractCurve(lines, Choose(distances, farthest), lines);
}

void RemoveClosestCurve(xPolyData* lines, vtkPoints* points, int remaining, bool farthest, long long samples) {
    TCurveValues distances;
    ExtractCurveToPointsDistances(lines, points, distances, samples);
    // One call drops one curve at most: going from 5 curves to 3 takes two calls. The check for an
    // empty list matters when remaining is negative.
    if (!distances.empty() && static_cast<int>(distances.size()) > remaining)
        RemoveCurve(lines, Choose(distances, farthest), lines);
}

void ExtractLongestCurve(xPolyData* lines, bool shortest, xPolyData* rest) {
    TCurveValues lengths;
    ExtractCurveDistances(lines, lengths);
    if (lengths.size() < 2) return;
    const int chosen = Choose(lengths, !shortest);
    // The rest is written first, because chosen counts the curves of lines as they were before the
    // overwrite.
    if (rest) RemoveCurve(lines, chosen, rest);
    ExtractCurve(lines, chosen, lines);
}

void RemoveLongestCurve(xPolyData* lines, bool shortest) {
    TCurveValues lengths;
    ExtractCurveDistances(lines, lengths);
    if (!lengths.empty()) RemoveCurve(lines, Choose(lengths, !shortest), lines);
}

void FilterShortCurves(TCurves& curves, float minimum) {
    std::erase_if(curves, [&](const xPolyDataPtr& c) { return minimum > LoopLength(c->GetPoints(), false); });
}

void FilterShortCurves(xPolyData* lines, float minimum) {
    TCurves curves;
    ExtractCurves(lines, curves);
    FilterShortCurves(curves, minimum);
    std::vector<curve> kept;
    for (const xPolyDataPtr& c : curves)
        for (curve& one : read(c.get())) kept.push_back(std::move(one));
    write(kept, lines);
    if (kept.size() > 1) CleanMesh(lines, lines, true, false);
}

void ExtractMinZCurve(xPolyData* lines, vtkTransform* transform, bool highest) {
    vec3d up(0, 0, 1);
    if (transform) {
        vtkNew<vtkMatrix4x4> toFrame;
        transform->Update();
        vtkMatrix4x4::Invert(transform->GetMatrix(), toFrame);
        // Elements 8 to 10 are the third row of the inverse, which gives a mesh point's height in
        // the frame. The offset in element 11 is the same for all points and can't change the
        // choice. For a turn by 90 degrees about x the row is (0, -1, 0), so the point (0, -5, 0)
        // has height 5.
        up = vec3d(toFrame->GetData() + 8);
    }
    KeepFarthest(lines, highest ? up : -up);
}

void ExtractMaxCurveAlongAxis(xPolyData* lines, const float* axis, bool opposite) {
    KeepFarthest(lines, opposite ? -vec3d(axis) : vec3d(axis));
}

}  // namespace xMeshLibrary
