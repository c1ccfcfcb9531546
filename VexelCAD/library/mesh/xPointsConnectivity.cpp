/*
 * Collects the neighbours of each point or triangle by a breadth-first search over the table of
 * triangles around each point. Both classes share Fill and differ only in what counts as one step.
 * Reserve sets the number of lists, which is also the number of elements that Fill visits, so it
 * has to come before BuildConnectivity.
 */
#include "VexelCAD/library/mesh/xPointsConnectivity.h"

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

using around_type = ml::topology::point_poly_connectivity;
using triangles_type = std::span<const ml::triangle_ids>;
using lists_type = std::vector<std::vector<long long>>;

/// Fills every list with what lies at most `depth` steps away; neighbours(id, push) names what is one step away.
template <class Neighbours>
void Fill(lists_type& lists, unsigned depth, Neighbours&& neighbours) {
    const long count = static_cast<long>(lists.size());
    // Each block allocates a table as long as the whole mesh, so blocks are kept few: 100000
    // elements on 8 threads give 100000 / 32 = 3125 a block, while small meshes use 256.
    const long grain = std::max(256L, count / (4 * ml::thread::concurrency()));
    ml::alg::parallel_blocks(count, grain, [&](long begin, long end) {
        std::vector<int> seen(count, -1);  // the element that met each one last
        std::vector<long long> found;
        for (long i = begin; i < end; ++i) {
            found.clear();
            // Marks the element itself, so that it never becomes its own neighbour. The marks name
            // the element, so the table needs no clearing before the next one.
            seen[i] = static_cast<int>(i);
            const auto push = [&](long long other) {
                if (std::exchange(seen[other], static_cast<int>(i)) != i) found.push_back(other);
            };
            neighbours(i, push);
            // found is list and queue in one: each step expands the entries up to ring, while push
            // adds the next ring behind them.
            std::size_t from = 0;
            for (unsigned step = 1; step < depth; ++step)
                for (const std::size_t ring = found.size(); from < ring; ++from) neighbours(found[from], push);
            lists[i].insert(lists[i].end(), found.begin(), found.end());
        }
    });
}

// Names p itself and shared corners repeatedly; push drops the repeats. `around` is held by
// reference and must outlive the result.
auto PointNeighbours(triangles_type triangles, const around_type& around) {
    return [=, &around](long long p, auto&& push) {
        for (const int t : around[static_cast<int>(p)])
            for (const long long other : triangles[t]) push(other);
    };
}

auto FaceNeighbours(triangles_type triangles, const around_type& around) {
    return [=, &around](long long face, auto&& push) {
        for (const long long p : triangles[face])
            for (const int other : around[static_cast<int>(p)]) push(other);
    };
}

}  // namespace

void xPointsConnectivity::Reserve(xPolyData* mesh) {
    m_neighbours.resize(mesh->GetNumberOfPoints());
}
void xFacesConnectivity::Reserve(xPolyData* mesh) {
    m_neighbours.resize(mesh->GetNumberOfPolys());
}

void xPointsConnectivity::BuildConnectivity(xPolyData* mesh, const around_type& around, unsigned depth) {
    if (mesh->HasPointsPolys()) Fill(m_neighbours, depth, PointNeighbours(mesh->Triangles(), around));
}

void xFacesConnectivity::BuildConnectivity(xPolyData* mesh, const around_type& around, unsigned depth) {
    if (mesh->HasPointsPolys()) Fill(m_neighbours, depth, FaceNeighbours(mesh->Triangles(), around));
}

void xPointsConnectivity::BuildLinks(xPolyData* mesh, unsigned depth) {
    if (!mesh->HasPointsPolys()) return;
    Reserve(mesh);
    BuildConnectivity(mesh, *mesh->point_poly_connectivity(), depth);
}

void xFacesConnectivity::BuildLinks(xPolyData* mesh, unsigned depth) {
    if (!mesh->HasPointsPolys()) return;
    Reserve(mesh);
    BuildConnectivity(mesh, *mesh->point_poly_connectivity(), depth);
}

// Fetches the table of triangles around points once and uses it for both lists.
xMeshConnectivities::xMeshConnectivities(xPolyData* mesh, bool points, bool faces, int depth)
    : m_pointFaces(mesh->point_poly_connectivity()) {
    if (points) {
        m_points.Reserve(mesh);
        m_points.BuildConnectivity(mesh, *m_pointFaces, depth);
    }
    if (faces) {
        m_faces.Reserve(mesh);
        m_faces.BuildConnectivity(mesh, *m_pointFaces, depth);
    }
}
