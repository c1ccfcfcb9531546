/*
 * Finds the longest border of a mesh and evens out the point counts of two such curves. PairRims
 * takes the first points as a pair, walks along the second curve looking up the nearest point of
 * the first, and notes where either has too few. Insert then adds the noted points by evaluating
 * the curve. The matching is finished before either curve changes, so the noted numbers stay
 * valid.
 */
#include "VexelCAD/library/crowns/rims.h"

#include <map>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/xPolyLineInterpolationBase.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/Points.h"

using ml::vec3f;

namespace crowns {

vtkSmartPointer<vtkPoints> LongestRim(xPolyData* mesh) {
    const xPolyDataPtr lines = MakePolyData();
    auto rim = vtkSmartPointer<vtkPoints>::New();
    xMeshLibrary::BoundaryEdges(mesh, lines.get());
    if (!lines->HasPointsLines()) return rim;
    xMeshLibrary::ExtractLongestCurve(lines.get(), false);
    xMeshLibrary::CopyPoints(lines->GetPoints(), rim);
    xMeshLibrary::RemoveLastPointIfDuplicated(rim);
    return rim;
}

namespace {

/// How many points are to be added next to a point.
using insertions = std::map<int, int>;

int Total(const insertions& all) {
    int sum = 0;
    for (const auto& [point, count] : all) sum += count;
    return sum;
}

/// Puts `count` + 1 points in the place of one, spread over the middle half of the two pieces beside it.
void Insert(vtkPoints* curve, const insertions& wanted) {
    if (wanted.empty()) return;
    xMeshLibrary::DuplicateFirstPointIfNotDuplicated(curve);
    const xPolyLineInterpolationBase line(curve);
    // The closing point is left out: 10 points become 11 with the repeated one, and 9 is the last
    // of the curve's own.
    const int last = static_cast<int>(line.GetNumberOfPoints()) - 2;
    const auto place = [&](int i) {
        float t = 0;
        line.Evaluate(static_cast<long long>(i), t);
        return t;
    };
    std::vector<vec3f> points;
    const auto add = [&](float t) { line.Evaluate(t, points.emplace_back().data()); };
    for (int i = 0; i <= last; ++i) {
        const auto entry = wanted.find(i);
        const int extra = entry == wanted.end() ? 0 : entry->second;
        const float here = place(i);
        if (extra == 0) {
            add(here);
        } else if (i == 0) {
            // There is no piece before the first point in the line's parameter, so the points
            // spread forwards and the first stays put: one extra between 0 and 1 gives 0 and 0.25.
            for (int j = 0; j <= extra; ++j) add(here + 0.5f * (place(1) - here) * j / (extra + 1));
        } else if (i == last) {
            // The mirror image for the last point; counting down keeps the points in order.
            for (int j = extra; j >= 0; --j) add(here - 0.5f * (here - place(i - 1)) * j / (extra + 1));
        } else {
            const float before = place(i - 1), width = place(i + 1) - before;
            // The point itself is replaced: with neighbours at 0 and 2, one extra gives about 0.83
            // and 1.17.
            for (int j = 1; j <= extra + 1; ++j) add(before + 0.25f * width + 0.5f * width * j / (extra + 2));
        }
    }
    xMeshLibrary::CopyPoints(points[0].data(), 3 * points.size(), curve);
}

}  // namespace

bool PairRims(vtkPoints* a, vtkPoints* b) {
    const std::span<const vec3f> from = ml::vtk::range::points(a), to = ml::vtk::range::points(b);
    const int countA = static_cast<int>(from.size()), countB = static_cast<int>(to.size());
    constexpr int Window = 50;
    insertions intoA, intoB;
    int before = 0;
    for (int k = 1; k < countB; ++k) {
        int match = before;
        // Starts at the previous match, so pairs can't cross, and looks at most 49 points ahead,
        // which keeps it from jumping to a far stretch of a long curve.
        for (int i = before; i < std::min(before + Window, countA); ++i)
            if (distance2(from[i], to[k]) < distance2(from[match], to[k])) match = i;
        // Two points of b share this one of a, so a needs another here.
        if (match == before) ++intoA[before];
        // Points of a were passed over: going from 1 to 3 skips one, so b gets one more at k.
        if (match > before + 1) intoB[k] = match - before - 1;
        before = match;
    }
    // What is left of a after the last match is made up for at the end of b.
    if (before < countA - 1) intoB[countB - 1] += countA - 1 - before;
    if (countA + Total(intoA) != countB + Total(intoB)) return false;
    Insert(a, intoA);
    Insert(b, intoB);
    return true;
}

}  // namespace crowns
