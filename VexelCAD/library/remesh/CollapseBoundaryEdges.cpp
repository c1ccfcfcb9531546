/*
 * Shortens the boundary of a mesh in three ways. One merges points along short open edges: every
 * point picks a neighbour in parallel, then the merges run one by one from the leaves of the
 * resulting trees to their roots. Another pulls mesh points near given curves onto each other and
 * leaves the rest to a cleaning pass. The last hands the mesh to the decimater with all points
 * locked except those matched to a given row.
 */
#include "VexelCAD/library/remesh/CollapseBoundaryEdges.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Decimater.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::vtk::poly {
namespace {

using csg::edit_mesh;

/// The lowest neighbour along a short boundary edge; the point itself where it stays.
int choose_parent(const edit_mesh& m, int point, float length2) {
    // One held neighbour, even across an inner edge, makes the point stay. Lengths are compared
    // squared, and an edge of exactly the limit counts as short.
    if (!(m.flags[point] & edit_mesh::boundary) || m.is_held(point)) return point;
    int parent = -1;
    bool free = true;
    const auto look = [&](int c, int other) {
        free &= !m.is_held(other);
        if (m.twin[c] == edit_mesh::Open && distance2(m.points[point], m.points[other]) <= length2)
            parent = parent < 0 ? other : std::min(parent, other);
    };
    m.around(point, [&](int c) {
        look(c, m.target(c));
        const int p = edit_mesh::prev(c);
        // An incoming side without a twin has a start that no outgoing side leads to, so it is
        // looked at here.
        if (m.twin[p] < 0) look(p, m.corners[p]);
    });
    return free && parent >= 0 ? parent : point;
}

}  // namespace

Status collapse_short_boundary_edges(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask,
                                     float length) {
    auto read = csg::read(input, mask);
    if (!read) return tl::unexpected(read.error());
    edit_mesh& m = *read;
    const int count = m.point_count();
    buffer<int> chosen(count), parent(count), children(count);
    alg::parallel_for(count, [&](long i) { chosen[i] = choose_parent(m, static_cast<int>(i), length * length); });
    // Of two points that chose each other the lower one stays.
    alg::parallel_for(count, [&](long i) {
        const int p = chosen[i];
        // With short edges 4-9 and 9-2, 4 chooses 9 while 9 and 2 choose each other. Point 2
        // becomes its own parent and thus the root; 9 still goes into 2, and 4 into 9.
        parent[i] = p > i && chosen[p] == i ? static_cast<int>(i) : p;
        children[i] = 0;
    });
    // Not parallel: several points can raise the same counter.
    for (int i = 0; i < count; ++i)
        if (parent[i] != i) ++children[parent[i]];

    const auto merge = [&](int from, int to) {
        // Looked up afresh, since earlier merges change the edges. `to` keeps its place. A refused
        // merge leaves `from` where it is, but the walk below still counts it as done, so the
        // parent gets its turn.
        const int c = m.find_edge(from, to);
        if (c < 0 || !m.can_collapse(c, from) || !keeps_shape(m, from, to, m.points[to], {.normal = 0.7})) return;
        m.collapse(c, from);
    };
    for (int leaf = count - 1; leaf >= 0; --leaf) {
        if (parent[leaf] == leaf || children[leaf] != 0) continue;
        // A point goes when all that go into it have gone.
        for (int i = leaf; parent[i] != i && children[i] == 0;) {
            const int to = parent[i];
            // Marks the point as done, so that the outer loop passes over it when it gets to this
            // index.
            children[i] = -1;
            merge(i, to);
            --children[to];
            i = to;
        }
    }
    m.compact();
    csg::write(m, output);
    mask.assign(m.mask.begin(), m.mask.end());
    return {};
}

}  // namespace ml::vtk::poly

namespace xMeshLibrary {
namespace {

/// Draws neighbours along a closed row of mesh points onto each other.
void Snap(xPolyData& mesh, const std::vector<long long>& row, float length) {
    const auto points = mesh.Points();
    const std::size_t count = row.size();
    for (std::size_t i = 0; i < count; ++i) {
        const ml::vec3f& here = points[row[i]];
        // Moves take effect at once and later steps see them. With points at 0, 1 and 2 on a line
        // and length 1.5, the second goes to 0, and the third, now 2 away, stays.
        for (const std::size_t next : {(i + 1) % count, (i + count - 1) % count})
            if (distance(here, points[row[next]]) < length) points[row[next]] = here;
    }
}

}  // namespace

Status CollapseBoundaryEdges(xPolyData* mesh, xPolyData* curves, float length, bool collapse) {
    if (!mesh || !curves || !mesh->HasPointsPolys() || !curves->HasPointsLines()) return {};
    if (collapse) {
        std::vector<unsigned char> none;
        return ml::vtk::poly::collapse_short_boundary_edges(mesh, mesh, none, length);
    }
    std::vector<long long> nearest;
    PointOnMeshIds(mesh, curves->GetPoints(), nearest);
    const auto lines = curves->Lines();
    for (int i = 0; i < lines.size(); ++i) {
        std::vector<long long> row;
        for (const long long id : lines[i]) row.push_back(nearest[id]);
        // Snap closes the row itself. A repeated first point would be its own neighbour at
        // distance 0 and hide the real one.
        if (row.size() > 1 && lines[i].front() == lines[i].back()) row.pop_back();
        Snap(*mesh, row, length);
    }
    // Snap wrote straight into the point array, so the mesh has to be told before it is cleaned.
    mesh->PointsModified();
    CleanPolysWithoutTolerance(mesh, mesh, true);
    return {};
}

void DecimateBoundary(xPolyData* mesh, vtkPoints* points, double maximumEdgeLength, Job& job) {
    if (!mesh || !mesh->HasPointsPolys() || !points || points->GetNumberOfPoints() < 3) return;
    std::vector<long long> nearest;
    PointOnMeshIds(mesh, points, nearest);
    std::vector<unsigned char> locked(mesh->GetNumberOfPoints(), 1);
    for (const long long id : nearest) locked[id] = 0;
    // Counted from the flags, not from `nearest`, where an id can occur twice. Of 1000 points with
    // 50 freed, 950 are held and the ratio passed on is 50 / 950; with none held it would divide
    // by zero.
    const auto held = std::count(locked.begin(), locked.end(), 1);
    const auto freed = static_cast<float>(static_cast<long>(locked.size()) - held);
    if (held == 0) return;
    xOpenMeshLibrary::Decimater(mesh, mesh, freed / static_cast<float>(held), locked, false, 0, maximumEdgeLength, job);
}

}  // namespace xMeshLibrary
