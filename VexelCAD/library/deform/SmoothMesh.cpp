/*
 * Connects the array smoothers to meshes: the entry points choose where neighbours come from, and
 * a shared routine runs the requested passes over positions, point normals and triangle normals.
 * Neighbours are handed over as callables, so tables derived from the mesh and tables kept by the
 * caller take the same path. Positions go first, because missing normals are computed from the
 * moved points and the point normals are weighted by distances measured on them. Each pass tells
 * the mesh what it has changed.
 */
#include "VexelCAD/library/deform/SmoothMesh.h"

#include "VexelCAD/library/deform/SmoothArrays.h"
#include "VexelCAD/library/deform/rings.h"
#include "VexelCAD/library/mesh/xPointsConnectivity.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

namespace {

/// What lies around each point, up to `depth` edges away.
class point_rings {
public:
    point_rings(xPolyData* mesh, unsigned depth) : m_direct(mesh->point_point_connectivity()) {
        if (depth > 1) m_rings = ring_neighbours(*m_direct, static_cast<int>(depth));
        // For a depth above 1 this points into the object itself, so a copy would still refer to
        // the rings of its source. Callers pass the object by reference, and a temporary lasts
        // until the smoothing call returns.
        m_near = depth > 1 ? &m_rings : m_direct.get();
    }
    std::span<const int> operator()(long point) const { return (*m_near)[static_cast<int>(point)]; }

private:
    // Shared ownership keeps the table alive as long as spans into it are handed out.
    std::shared_ptr<const ml::topology::id_lists> m_direct;
    ml::topology::id_lists m_rings;
    const ml::topology::id_lists* m_near;
};

struct passes {
    bool positions, pointNormals, polyNormals;
    unsigned iterations;
};

/// pointNeighbours(i) and polyNeighbours(t) give what is next to a point or triangle.
template <class PointNeighbours, class PolyNeighbours>
void Smooth(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, const passes& run,
            const std::vector<unsigned char>& mask, PointNeighbours&& pointNeighbours,
            PolyNeighbours&& polyNeighbours) {
    const long long points = mesh->GetNumberOfPoints();
    const bool masked = static_cast<long long>(mask.size()) == points;
    const auto held = [&](long long i) { return masked && mask[i] != 0; };
    using Range = std::decay_t<decltype(pointNeighbours(0))>;
    const Range none{};

    if (run.positions) {
        // A held point gets an empty range, which the smoother answers by keeping the value. Other
        // points still read it as a neighbour, so it anchors the surface around it.
        const auto free = [&](long i) -> decltype(auto) { return held(i) ? Range(none) : Range(pointNeighbours(i)); };
        xArrayLibrary::IterLaplacianSmoothArray3D(mesh->Points().data()->data(), free, points, run.iterations);
        mesh->PointsModified();
    }
    if (!run.pointNormals && !run.polyNormals) return;
    if (!mesh->HasNormals()) mesh->ComputeNormals(around, false);
    if (run.pointNormals) {
        // The held test goes in separately here, because it must also pin the point in the helper
        // surface that is smoothed along with the normals and supplies the distances.
        xArrayLibrary::IterWeightedLaplacianSmoothArray3DViaPoints(mesh->Points().data()->data(),
                                                                   mesh->GetPointNormalsPointer(), pointNeighbours,
                                                                   held, points, run.iterations, true);
        mesh->PointNormalsModified();
    }
    if (run.polyNormals) {
        const auto triangles = mesh->Triangles();
        const auto free = [&](long t) {
            // One held corner is enough to keep the normal of the whole triangle: with only point
            // 4 masked, triangle (4, 7, 9) stays and its neighbours still average over it.
            return std::ranges::any_of(triangles[t], held) ? Range(none) : Range(polyNeighbours(t));
        };
        xArrayLibrary::IterSmoothArray3D(mesh->GetPolyNormalsPointer(), free, mesh->GetNumberOfPolys(), run.iterations,
                                         true);
        mesh->PolyNormalsModified();
    }
}

}  // namespace

void SmoothMesh(xPolyData* mesh, bool positions, bool pointNormals, bool polyNormals, unsigned iterations,
                unsigned depth, const std::vector<unsigned char>& mask) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const auto around = mesh->point_poly_connectivity();
    ml::topology::id_lists triangles;
    if (polyNormals) triangles = triangle_neighbours(mesh->Triangles(), *around);
    // The wider rings are built from the direct neighbours and then replace them, so the direct
    // table has to be filled first.
    if (polyNormals && depth > 1) triangles = ring_neighbours(triangles, static_cast<int>(depth));
    Smooth(mesh, *around, {positions, pointNormals, polyNormals, iterations}, mask, point_rings(mesh, depth),
           [&](long t) { return triangles[static_cast<int>(t)]; });
}

void SmoothMesh(xPolyData* mesh, const xMeshConnectivities& tables, bool positions, bool pointNormals, bool polyNormals,
                unsigned iterations, const std::vector<unsigned char>& mask) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const xPointsConnectivity& points = tables.GetPointsConnectivity();
    const xFacesConnectivity& faces = tables.GetFacesConnectivity();
    // A table may be larger than the mesh but not smaller, as it is indexed by point or triangle.
    // With 100 entries for 120 points, both point passes are dropped while the triangle normals
    // can still be smoothed.
    const bool hasPoints = points.Size() >= mesh->GetNumberOfPoints();
    const bool hasFaces = faces.Size() >= mesh->GetNumberOfPolys();
    using Ids = std::span<const long long>;
    Smooth(
        mesh, tables.GetPointFacesConnectivity(),
        {positions && hasPoints, pointNormals && hasPoints, polyNormals && hasFaces, iterations}, mask,
        [&](long i) { return Ids(points.GetNeighbors(i)); }, [&](long t) { return Ids(faces.GetNeighbors(t)); });
}

void SmoothMeshPoints(xPolyData* mesh, const float* weights, unsigned iterations, unsigned depth) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // The weights are read for each point, so the array needs one value a point. A weight of 0.25
    // leaves a share of 0.75, and the point goes 0.375 of the way to the length-weighted mean of
    // its neighbours in each iteration.
    xArrayLibrary::IterWeightedLaplacianSmoothArray3D(
        mesh->Points().data()->data(), point_rings(mesh, depth), [&](long i) { return weights[i]; },
        mesh->GetNumberOfPoints(), iterations);
    mesh->PointsModified();
}

}  // namespace xMeshLibrary

void ml::vtk::poly::simple_smooth(xPolyData* mesh, int iterations, const std::vector<unsigned char>& mask) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const auto direct = mesh->point_point_connectivity();
    const auto free = [&](long i) {
        return mask.empty() || mask[i] == 0 ? (*direct)[static_cast<int>(i)] : std::span<const int>();
    };
    // This takes the plain mean and a full step: neighbours at x = 0, 1 and 5 put the point at x =
    // 2, wherever it was before.
    xArrayLibrary::IterSmoothArray3D(mesh->Points().data()->data(), free, mesh->GetNumberOfPoints(), iterations, false);
    mesh->PointsModified();
}
