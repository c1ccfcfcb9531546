/*
 * Finds the line along which a value given at the points passes zero on a triangle mesh, and can
 * store it as lines in a polydata. FindCrossings collects two crossings for each cut triangle.
 * Sorting them by mesh edge brings those of neighbouring triangles together, so that both segments
 * get the same point. Each crossing carries its number from before the sort, which leads back to
 * its segment.
 */
#include "VexelCAD/document/drawing/cut_edges.h"

#include <algorithm>
#include <mutex>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

/// A mesh edge that is crossed, from its negative to its positive end, and the end of a segment there.
struct Crossing {
    // `end` / 2 is the segment and `end` % 2 its first or second end: 7 is the second end of
    // segment 3.
    int low, high, end;
    bool operator<(const Crossing& b) const { return std::tie(low, high, end) < std::tie(b.low, b.high, b.end); }
    bool IsSameEdge(const Crossing& b) const { return low == b.low && high == b.high; }
};

/// The ends of all segments, two after two.
std::vector<Crossing> FindCrossings(std::span<const ml::triangle_ids> triangles, std::span<const float> scalars) {
    constexpr long Piece = 16384;
    const long count = static_cast<long>(triangles.size());
    // Each piece fills a list of its own, so no lock is needed, and joining them in order gives
    // the same result however the threads run. The count is rounded up: 20000 triangles make 2
    // pieces.
    std::vector<std::vector<Crossing>> pieces((count + Piece - 1) / Piece);
    ml::alg::parallel_for(
        static_cast<long>(pieces.size()),
        [&](long piece) {
            const long end = std::min(count, (piece + 1) * Piece);
            for (long t = piece * Piece; t < end; ++t) {
                const int ids[3] = {static_cast<int>(triangles[t][0]), static_cast<int>(triangles[t][1]),
                                    static_cast<int>(triangles[t][2])};
                const float s[3] = {scalars[ids[0]], scalars[ids[1]], scalars[ids[2]]};
                if ((s[0] < 0) == (s[1] < 0) && (s[1] < 0) == (s[2] < 0)) continue;
                int up = -1, down = -1;
                for (int a = 0; a < 3; ++a) {
                    const int b = (a + 1) % 3;
                    if (s[a] < 0 && s[b] > 0) up = a;
                    if (s[a] > 0 && s[b] < 0) down = a;
                }
                if (up < 0 || down < 0) continue;
                // The falling edge comes first, which sets the segment's direction. Both edges are
                // stored from their negative end, so the two triangles at an edge name it alike
                // although they run along it in opposite ways.
                pieces[piece].push_back({ids[(down + 1) % 3], ids[down], 0});
                pieces[piece].push_back({ids[up], ids[(up + 1) % 3], 0});
            }
        },
        1);
    std::vector<Crossing> all;
    for (const auto& piece : pieces) all.insert(all.end(), piece.begin(), piece.end());
    // Only the joined list, still unsorted, has the two ends of a segment next to each other.
    for (size_t i = 0; i < all.size(); ++i) all[i].end = static_cast<int>(i);
    return all;
}

}  // namespace

ml::csg::cut_edges ml::csg::extract_cut_edges(std::span<const triangle_ids> triangles, std::span<const vec3f> points,
                                              std::span<const float> scalars) {
    std::vector<Crossing> crossings = FindCrossings(triangles, scalars);
    std::sort(crossings.begin(), crossings.end());
    cut_edges cut;
    cut.edges.resize(crossings.size() / 2);
    // An edge between two triangles is crossed twice but needs one point, so about half is enough.
    cut.points.reserve(crossings.size() * 52 / 100 + 1);
    for (size_t i = 0; i < crossings.size(); ++i) {
        const Crossing& c = crossings[i];
        if (i == 0 || !c.IsSameEdge(crossings[i - 1])) {
            // The low end is below and the high end above zero, so the divisor is positive and t
            // lies between 0 and 1: -1 and 3 give 0.25.
            const float low = scalars[c.low], t = -low / (scalars[c.high] - low);
            cut.points.push_back(points[c.low] + t * (points[c.high] - points[c.low]));
        }
        cut.edges[c.end / 2][c.end % 2] = static_cast<int>(cut.points.size()) - 1;
    }
    return cut;
}

void xMeshLibrary::ExtractEdges(const ml::csg::cut_edges& cut, xPolyData* output) {
    output->InitializeMesh();
    if (cut.edges.empty()) return;
    vtkNew<vtkPoints> points;
    points->SetDataTypeToFloat();
    points->SetNumberOfPoints(static_cast<vtkIdType>(cut.points.size()));
    std::copy(cut.points.begin(), cut.points.end(), ml::vtk::range::points(points).begin());
    vtkNew<vtkCellArray> lines;
    lines->AllocateExact(static_cast<vtkIdType>(cut.edges.size()), static_cast<vtkIdType>(cut.edges.size() * 2));
    for (const auto& edge : cut.edges) lines->InsertNextCell({edge[0], edge[1]});
    output->SetPoints(points);
    output->SetLines(lines);
}
