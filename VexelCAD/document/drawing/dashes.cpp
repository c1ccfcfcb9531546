/*
 * Turns line segments into dashes. Chain joins segments that share point ids into curves, Dash
 * spaces the points of longer curves evenly and keeps every other interval, and ExtractEdges
 * writes the result.
 */
#include "VexelCAD/document/drawing/dashes.h"

#include "VexelCAD/document/drawing/cut_edges.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace {

/// Each curve as the ids of its points. A closed one ends with its first point.
std::vector<std::vector<long long>> Chain(xPolyData* segments) {
    const auto lines = segments->Lines();
    std::vector<long long> next(segments->Points().size(), -1);
    std::vector<bool> reached(next.size());
    for (int i = 0; i < lines.size(); ++i) {
        // Each point has one successor, so segments must run head to tail.
        next[lines[i][0]] = lines[i][1];
        reached[lines[i][1]] = true;
    }
    std::vector<std::vector<long long>> chains;
    const auto follow = [&](size_t start) {
        if (next[start] < 0) return;
        auto& chain = chains.emplace_back();
        // Erasing each link as it is followed ends a loop after its first point comes up again: 0,
        // 1, 2, 0.
        for (long long p = static_cast<long long>(start); p >= 0; p = std::exchange(next[p], -1)) chain.push_back(p);
    };
    // Open curves go first, from points that no segment leads to; started elsewhere they would be
    // split. What remains are loops, which can start anywhere.
    for (size_t p = 0; p < next.size(); ++p)
        if (!reached[p]) follow(p);
    for (size_t p = 0; p < next.size(); ++p) follow(p);
    return chains;
}

}  // namespace

void xMeshLibrary::Dash(xPolyData* segments, float step, xPolyData* output) {
    const auto points = segments->Points();
    ml::csg::cut_edges dashes;
    for (const auto& chain : Chain(segments)) {
        vtkNew<vtkPoints> curve, even;
        curve->SetDataTypeToFloat();
        even->SetDataTypeToFloat();
        for (long long p : chain) curve->InsertNextPoint(points[p].data());
        vtkPoints* samples = curve;
        if (chain.size() > 5) {
            // A length of 20 with a step of 2 gives 10 samples.
            const int count = std::max(5, static_cast<int>(LoopLength(curve, false) / step));
            SamplePolyLine(curve, count, even, chain.front() == chain.back());
            samples = even;
        }
        const auto sampled = ml::vtk::range::points(samples);
        // Samples 0 and 1 make a dash, 1 to 2 is the gap.
        for (size_t i = 0; i + 1 < sampled.size(); i += 2) {
            const int first = static_cast<int>(dashes.points.size());
            dashes.points.insert(dashes.points.end(), {sampled[i], sampled[i + 1]});
            dashes.edges.push_back({first, first + 1});
        }
    }
    ExtractEdges(dashes, output);
}
