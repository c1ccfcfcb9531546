/*
 * Replaces the border of a mesh by a closed curve that leaves out narrow spurs. Initialize picks
 * the longest border and measures the distance of the mesh points from it; Compute needs that
 * state and fails without it. Each pass then marks the loop points that the offset line comes
 * near, in FindKept, and joins them by traced ways, in Retrace or, if that fails, in Stitch. The
 * loop of one pass is the input of the next, and Write smooths the last one into the curve. Loops
 * hold mesh point ids, while Trace takes positions within the loop.
 */
#include "VexelCAD/library/cut/xBoundaryCurveGeodesicClipper.h"

#include <algorithm>

#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

namespace xMeshLibrary {
namespace {

using Loop = std::vector<int>;
using Mask = std::vector<unsigned char>;
// The weight Trace gives to points on the offset line or beyond it, far above the one for removed
// loop points.
constexpr float Forbidden = 1e6f;

// Adds up the segments between neighbours in the list; a closed path counts in full only if it
// repeats its first id at the end.
double Length(std::span<const ml::vec3f> points, std::span<const int> path) {
    double length = 0;
    for (std::size_t i = 0; i + 1 < path.size(); ++i) length += distance(points[path[i]], points[path[i + 1]]);
    return length;
}

}  // namespace

// What Initialize prepares and Compute reuses for many distances. `field` has one value per mesh
// point.
struct xBoundaryCurveGeodesicClipper::xImpl {
    vtkNew<xPolyData> mesh;
    Loop border;
    std::vector<float> field;  ///< how far each point is from the border
    std::shared_ptr<const ml::topology::point_point_connectivity> neighbours;
    xGeodesicPath tracer;

    /// One search for the curve: what it may use.
    struct Task {
        float distance;
        std::vector<long long> offsetIds;  ///< the mesh points nearest to the line at that distance
        Loop loop;
        Mask keep;  ///< of each point of the loop: whether that line comes near
    };

    bool FindKept(Task& task, xPolyData* offsetLine);
    bool Trace(const Task& task, int from, int to, Loop& path);
    bool Retrace(const Task& task, Loop& result);
    bool Stitch(const Task& task, Loop& result);
    void Write(const Loop& loop, int halfWindow, int iterations, xPolyData* curve) const;
};

xBoundaryCurveGeodesicClipper::xBoundaryCurveGeodesicClipper() = default;
xBoundaryCurveGeodesicClipper::~xBoundaryCurveGeodesicClipper() = default;

bool xBoundaryCurveGeodesicClipper::Initialize(xPolyData* mesh, float limit) {
    // Dropped first and set again only at the very end, so after a failure Compute returns false
    // and doesn't work on an earlier mesh.
    m_impl.reset();
    if (!mesh || !mesh->HasPointsPolys() || !(limit > 0)) return false;
    auto impl = std::make_unique<xImpl>();
    CopyMesh(mesh, impl->mesh, false, false);
    const auto points = impl->mesh->Points();
    const auto paths =
        ml::topology::compute_boundary_paths(impl->mesh->Triangles(), *impl->mesh->point_poly_connectivity());
    double longest = 0;
    for (int i = 0; i < paths.size(); ++i)
        if (const double length = Length(points, paths[i]); paths[i].size() > 2 && length > longest) {
            longest = length;
            impl->border.assign(paths[i].begin(), paths[i].end());
        }
    // A repeated first id would count as a step of length 0 in the walks around the loop, which
    // close it by modulo. The size is checked again afterwards, as 5, 8, 5 shrinks to two points.
    if (!impl->border.empty() && impl->border.front() == impl->border.back()) impl->border.pop_back();
    if (impl->border.size() < 3) return false;
    const std::vector<long long> seeds(impl->border.begin(), impl->border.end());
    ComputeDistanceFieldFromPoints(impl->mesh, seeds, impl->field, limit);
    impl->neighbours = impl->mesh->point_point_connectivity();
    impl->tracer.InitializeBuffers(points.size());
    m_impl = std::move(impl);
    return true;
}

bool xBoundaryCurveGeodesicClipper::Compute(float distance, xPolyData* curve, xPolyData* offsetLine, int halfWindow,
                                            int iterations, int passes) {
    if (!curve || !m_impl) return false;
    if (offsetLine) offsetLine->InitializeMesh();
    // Also catches NaN. The border goes out without smoothing.
    if (!(distance > 0)) {
        m_impl->Write(m_impl->border, 0, 0, curve);
        return true;
    }
    xImpl::Task task{distance, {}, m_impl->border, {}};
    Loop result;
    for (int pass = 0; pass < std::max(passes, 1); ++pass) {
        // The offset line depends on the distance and not on the loop, so writing it in the first
        // pass is enough. Without a line in that pass the curve stays untouched.
        if (!m_impl->FindKept(task, pass == 0 ? offsetLine : nullptr)) {
            if (result.empty()) return false;
            break;
        }
        Loop next;
        const bool traced = std::count(task.keep.begin(), task.keep.end(), 1) > 2 &&
                            (m_impl->Retrace(task, next) || m_impl->Stitch(task, next));
        // A pass that finds no loop ends the work, and the result of the pass before stands; after
        // a failed first pass that is the plain border.
        if (!traced) break;
        result = task.loop = std::move(next);
    }
    if (result.empty())
        m_impl->Write(m_impl->border, 0, 0, curve);
    else
        m_impl->Write(result, halfWindow, iterations, curve);
    return true;
}

bool xBoundaryCurveGeodesicClipper::xImpl::FindKept(Task& task, xPolyData* offsetLine) {
    const auto line = ml::vtk::poly::make_embedded_graph(mesh, std::span<const float>(field), task.distance,
                                                         ml::csg::classification::above);
    if (line.paths.size() == 0) return false;
    if (offsetLine) MergeCurves(line.points, line.paths, offsetLine);
    const auto tree = mesh->point_tree();
    task.offsetIds.clear();
    for (const ml::vec3f& p : line.points) task.offsetIds.push_back(tree->closest(p).id);
    // Border points beside the line lie about task.distance from it, those deep in a spur farther.
    // At a distance of 2 a loop point up to 2.2 from the line is kept and one at 2.5 is removed.
    // The field is measured slightly beyond that limit, so that the comparison doesn't fall on its
    // very end.
    const float near = task.distance + 0.2f;
    std::vector<float> fromLine;
    ComputeDistanceFieldFromPoints(mesh, task.offsetIds, fromLine, near + 0.001f);
    task.keep.resize(task.loop.size());
    for (std::size_t i = 0; i < task.loop.size(); ++i) task.keep[i] = fromLine[task.loop[i]] <= near;
    return true;
}

/// The way from one point of the loop to another that stays between the border and the line, and off what was removed.
bool xBoundaryCurveGeodesicClipper::xImpl::Trace(const Task& task, int from, int to, Loop& path) {
    std::vector<float> weights(field.size());
    for (std::size_t i = 0; i < field.size(); ++i) weights[i] = field[i] > task.distance + 0.001f ? Forbidden : 0;
    for (const long long id : task.offsetIds) weights[id] = Forbidden;
    // Removed loop points cost at least 100, at a distance of 3 it is 300, so that the way avoids
    // the spur's border. The maximum keeps a heavier weight set above.
    for (std::size_t i = 0; i < task.loop.size(); ++i)
        if (!task.keep[i]) weights[task.loop[i]] = std::max(weights[task.loop[i]], 100 * std::max(1.f, task.distance));
    const int ends[] = {task.loop[from], task.loop[to]};
    // Comes last, because an end may itself lie on the offset line and would otherwise be weighted
    // as forbidden.
    for (const int end : ends) weights[end] = 0;
    if (!tracer.TracePath(*neighbours, mesh->Points(), std::begin(ends), std::end(ends), weights)) return false;
    path = tracer.GetPath();
    return path.size() > 1;
}

/// Walks once around in long steps between kept points.
bool xBoundaryCurveGeodesicClipper::xImpl::Retrace(const Task& task, Loop& result) {
    const int count = static_cast<int>(task.loop.size());
    result.clear();
    if (count < 4) return false;
    // Goes around twice to see a run that crosses the end of the list whole. With 8 points and 6,
    // 7, 0, 1 kept, the run reaches 4 at i = 9 and start becomes (9 - 4 + 1 + 2) % 8 = 0.
    int start = 0, longest = 0;  // the middle of the longest run of kept points
    for (int i = 0, run = 0; i < 2 * count && longest < count; ++i) {
        run = task.keep[i % count] ? std::min(run + 1, count) : 0;
        if (run > longest) {
            longest = run;
            start = (i - run + 1 + run / 2) % count;
        }
    }
    const auto points = mesh->Points();
    std::vector<double> step(count);
    double total = 0;
    for (int i = 0; i < count; ++i)
        total += step[i] = distance(points[task.loop[i]], points[task.loop[(i + 1) % count]]);
    // Five times the distance, but no less than the mean step and no more than a quarter of the
    // loop. A length of 100 with 50 points gives 10 at distance 2, and at distance 8 the quarter
    // limits 40 to 25.
    const double stride = std::min(0.25 * total, std::max(total / count, 5.0 * task.distance));
    if (longest == 0 || !(stride > 0)) return false;

    Loop path;
    double travelled = 0;
    for (int at = start, chords = 0; travelled < total && chords < 2 * count; ++chords) {
        const double remaining = total - travelled;
        int next = start;
        double length = remaining;
        // Once no more than a stride remains, the chord goes back to the start.
        if (remaining > stride) {
            next = -1;
            double gone = 0;
            // Takes the last kept point within the stride or, if there is none, the first one
            // beyond it. Stopping at `remaining` keeps the chord from running past the start.
            for (int i = 1; i < count; ++i) {
                gone += step[(at + i - 1) % count];
                if (gone >= remaining) break;
                if (!task.keep[(at + i) % count]) continue;
                if (next >= 0 && gone > stride) break;
                next = (at + i) % count;
                length = gone;
                if (gone > stride) break;
            }
        }
        if (next < 0 || next == at) break;
        // Neighbouring chords share a point and the curve closes by itself, so doubles are cut: 4,
        // 9, 7 and then 7, 2, 4 back to the start give 4, 9, 7, 2. When no way is found, the next
        // kept point follows directly.
        if (Trace(task, at, next, path))
            result.insert(result.end(), path.begin() + !result.empty(), path.end() - (next == start));
        else if (next != start)
            result.push_back(task.loop[next]);
        travelled += length;
        at = next;
        if (at == start) break;
    }
    return result.size() > 2;
}

/// Keeps every kept point and finds ways around the removed ones.
bool xBoundaryCurveGeodesicClipper::xImpl::Stitch(const Task& task, Loop& result) {
    const int count = static_cast<int>(task.loop.size());
    // Starting at a kept point means that a removed run always has a kept point before it.
    const int first = static_cast<int>(std::find(task.keep.begin(), task.keep.end(), 1) - task.keep.begin());
    if (first == count) return false;
    result.assign(1, task.loop[first]);
    Loop path;
    for (int i = 1; i < count; ++i) {
        const int at = (first + i) % count;
        if (task.keep[at]) {
            result.push_back(task.loop[at]);
            continue;
        }
        // Skips to the kept point after the gap. With 6 points and 2, 3 removed, the way leads
        // from 1 to 4. A gap at the end of the round takes i to count, and next is then the first
        // point again, which isn't added twice.
        const int before = (at + count - 1) % count;
        while (i < count && !task.keep[(first + i) % count]) ++i;
        const int next = (first + i) % count;
        if (Trace(task, before, next, path))
            result.insert(result.end(), path.begin() + 1, path.end() - (next == first));
        else if (next != first)
            result.push_back(task.loop[next]);
    }
    return result.size() > 2;
}

// Needs at least one id, since the smoothing gets the address of the first point. The curve is
// marked as closed, so the first point isn't repeated.
void xBoundaryCurveGeodesicClipper::xImpl::Write(const Loop& loop, int halfWindow, int iterations,
                                                 xPolyData* curve) const {
    ml::vtk::line_cells::curve line{{}, true};
    for (const int id : loop) line.points.push_back(mesh->Points()[id]);
    SmoothPoints(line.points.front().data(), static_cast<long long>(line.points.size()), halfWindow, iterations, false,
                 false);
    ml::vtk::line_cells::write({&line, 1}, curve);
}

}  // namespace xMeshLibrary
