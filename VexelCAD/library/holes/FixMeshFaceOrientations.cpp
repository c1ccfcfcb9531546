/*
 * Makes the triangles of a mesh agree on a direction and finds out whether the whole faces
 * outward. Agreement spreads from triangle to triangle over shared edges. The outward test lets
 * rays from the triangles vote; when it can't tell, as with open borders, it is tried again on a
 * copy with closed holes. It answers for the mesh as a whole, so neighbours should agree
 * beforehand. The last function uses no rays and compares the normals with estimated ones that
 * look away from the centre.
 */
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"

#include <vtkPCANormalEstimation.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cmath>
#include <deque>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::triangle_ids;
using ml::vec3d;
using ml::vec3f;

/// Whether the triangle runs from a to b.
bool runs(const triangle_ids& t, long long a, long long b) {
    // Neighbours agree when they run along their common edge in opposite ways: (0, 1, 2) runs from
    // 1 to 2, its neighbour (2, 1, 3) from 2 to 1.
    return (t[0] == a && t[1] == b) || (t[1] == a && t[2] == b) || (t[2] == a && t[0] == b);
}

struct neighbour {
    int from, to;
    long long a, b;
};

/// Spreads the direction of the first triangle over its piece, across edges of two triangles before all others.
class aligner {
public:
    aligner(std::vector<triangle_ids>& triangles, const ml::topology::point_poly_connectivity& around)
        : m_triangles(triangles), m_around(around), m_known(triangles.size(), 0) {}

    bool known(int t) const { return m_known[t] != 0; }
    // Returns the aligner's own list, which the next call empties.
    const std::vector<int>& spread(int first) {
        m_piece.clear();
        visit(first);
        while (!m_plain.empty() || !m_branching.empty()) {
            std::deque<neighbour>& queue = m_plain.empty() ? m_branching : m_plain;
            const neighbour n = queue.front();
            queue.pop_front();
            // Triangles are marked when taken, not when queued, so one may wait here several
            // times. That way a plain edge found later can still reach it before a branching one
            // queued earlier.
            if (m_known[n.to]) continue;
            if (runs(m_triangles[n.from], n.a, n.b) == runs(m_triangles[n.to], n.a, n.b)) turn(n.to);
            visit(n.to);
        }
        return m_piece;
    }
    // Swapping two corners reverses all three edges: (0, 1, 3) becomes (3, 1, 0), which runs from
    // 1 to 0.
    void turn(int t) { std::swap(m_triangles[t][0], m_triangles[t][2]); }

private:
    void visit(int t) {
        m_known[t] = 1;
        m_piece.push_back(t);
        for (int k = 0; k < 3; ++k) {
            const long long a = m_triangles[t][k], b = m_triangles[t][(k + 1) % 3];
            m_others.clear();
            for (const int other : m_around[static_cast<int>(a)])
                if (other != t && std::ranges::count(m_triangles[other], b) > 0) m_others.push_back(other);
            // The list must be complete first, since its length picks the queue: one other
            // triangle makes the edge plain, more make it branching.
            for (const int other : m_others)
                if (!m_known[other]) (m_others.size() == 1 ? m_plain : m_branching).push_back({t, other, a, b});
        }
    }

    std::vector<triangle_ids>& m_triangles;
    const ml::topology::point_poly_connectivity& m_around;
    std::vector<char> m_known;
    std::deque<neighbour> m_plain, m_branching;
    std::vector<int> m_piece, m_others;
};

/// By the triangle at the piece's outermost point on x that looks most along it: nothing lies beyond.
bool faces_inward(std::span<const vec3f> points, const std::vector<triangle_ids>& triangles,
                  const ml::topology::point_poly_connectivity& around, const std::vector<int>& piece) {
    long long outermost = triangles[piece[0]][0];
    for (const int t : piece)
        for (const long long p : triangles[t])
            if (points[p].x > points[outermost].x) outermost = p;
    double most = 0;
    for (const int t : around[static_cast<int>(outermost)]) {
        const auto& [a, b, c] = triangles[t];
        const vec3d n = normalized(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])));
        // The normal closest to the x axis decides, by its sign. If all have n.x = 0, `most` stays
        // 0 and the piece isn't turned.
        if (std::abs(n.x) > std::abs(most)) most = n.x;
    }
    return most < 0;
}

// In radians from 0 to pi, whatever the lengths: (1, 0, 0) and (0, 2, 0) give atan2(2, 0), a right
// angle.
double angle(const vec3f& a, const vec3f& b) {
    return std::atan2(length(cross(a, b)), dot(a, b));
}

}  // namespace

int FixMeshFaceOrientations(xPolyData* input, xPolyData* output, bool outward) {
    if (!input || !output || !input->HasPointsPolys()) return 0;
    const auto around = input->point_poly_connectivity();
    const auto points = input->Points();
    // Works on a copy of the corners. `around` stays valid meanwhile, as turning a triangle
    // doesn't change which points it has.
    std::vector<triangle_ids> triangles(input->Triangles().begin(), input->Triangles().end());
    aligner all(triangles, *around);
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t) {
        if (all.known(t)) continue;
        const std::vector<int>& piece = all.spread(t);
        if (outward && faces_inward(points, triangles, *around, piece))
            for (const int one : piece) all.turn(one);
    }
    int left = 0;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int k = 0; k < 3; ++k) {
            const long long a = triangles[t][k], b = triangles[t][(k + 1) % 3];
            // Counts pairs that run the same way along an edge, each once thanks to other > t. Of
            // three triangles at one edge at least two run the same way, so such an edge adds at
            // least 1.
            for (const int other : (*around)[static_cast<int>(a)]) left += other > t && runs(triangles[other], a, b);
        }
    if (output != input) CopyMesh(input, output, false, false);
    // In place nothing was copied, so the old data and lines are still there and have to go.
    output->ResetPointCellData();
    output->ResetLines();
    output->SetPolys(ml::vtk::memory::make_polys(triangles));
    return left;
}

int DetectMeshFaceNormalsOrientationByRayParity(xPolyData* mesh, const TOrientationRays& rays) {
    // On a closed surface a ray from outside passes an even number of walls, one from inside an
    // odd number. From a cube that faces outward a ray meets 0 walls; if the cube faces inward,
    // the ray crosses it and meets 1.
    if (!mesh || !mesh->HasPointsPolys() || HasBoundaryEdges(mesh)) return OrientationUnknown;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    for (const vec3f& p : points)
        if (!std::isfinite(p.x + p.y + p.z)) return OrientationUnknown;
    const double* b = mesh->GetBounds();
    const double size = std::hypot(b[1] - b[0], b[3] - b[2], b[5] - b[4]);
    if (!(size > 0)) return OrientationUnknown;
    // With a diagonal of 100 and the default factor, rays start 0.01 off the surface, and hits
    // within 0.001 of the last counted one are not counted again.
    const double start = std::max(1e-5, std::max(0., double(rays.offsetFactor)) * size);
    const double same = std::max(1e-6 * size, 0.1 * start);

    const auto tree = mesh->polygon_tree();
    const long count = static_cast<long>(triangles.size());
    const long samples = rays.count >= 1 && rays.count < count ? rays.count : count;
    struct votes {
        long outward = 0, inward = 0;
    };
    const votes all = ml::alg::parallel_reduce(
        samples, votes(),
        [&](long begin, long end, votes v) {
            for (long i = begin; i < end; ++i) {
                // Spreads the samples evenly: with 10000 triangles and 4096 samples, sample 1 asks
                // triangle 2 and sample 4095 asks 9997. The wide type keeps the product from
                // overflowing.
                const triangle_ids& t = triangles[static_cast<long>(static_cast<__int128>(i) * count / samples)];
                const vec3d a(points[t[0]]), n = cross(vec3d(points[t[1]]) - a, vec3d(points[t[2]]) - a);
                if (length(n) <= 1.1920929e-7) continue;
                const vec3d way = normalized(n), middle = (a + vec3d(points[t[1]]) + vec3d(points[t[2]])) / 3.;
                // A ray through an edge hits both triangles there.
                int passed = 0;
                // Far enough below 0 that a hit at 0 itself counts. The merging needs the hits in
                // rising order of t.
                double last = -same * 2;
                for (const auto& hit : tree->hits({middle + way * start, way}, 0, 2 * size + 2 * start))
                    if (hit.t - last > same) {
                        ++passed;
                        last = hit.t;
                    }
                ++(passed % 2 ? v.inward : v.outward);
            }
            return v;
        },
        [](votes x, const votes& y) {
            return votes{x.outward + y.outward, x.inward + y.inward};
        },
        64);
    const double voted = static_cast<double>(all.outward + all.inward);
    // Triangles with hardly any area don't vote, so enough others must: 820 of 4096 samples, 16 of
    // 50, all of 12. The lower limit of 1 also rules out a division by 0 below.
    if (voted < std::max({1., std::min(16., double(samples)), std::ceil(0.2 * double(samples))}))
        return OrientationUnknown;
    if (all.outward / voted >= rays.voteRatio) return OrientationOutward;
    return all.inward / voted >= rays.voteRatio ? OrientationInward : OrientationUnknown;
}

int DetectMeshFaceNormalsOrientationByBoundaryClosure(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                                      const TOrientationRays& rays, float edgeLength, Job& job) {
    const auto closed = CloseMeshBoundaryLoops(mesh, mode, edgeLength, job);
    if (!closed || !(*closed)->HasPointsPolys()) return OrientationUnknown;
    // Here `outward` has to be false: a copy turned outward would no longer tell how the mesh
    // itself faces.
    FixMeshFaceOrientations(closed->get(), closed->get(), false);
    return DetectMeshFaceNormalsOrientationByRayParity(closed->get(), rays);
}

bool FixMeshFaceOutwardOrientationsByRayParity(xPolyData* mesh, const TOrientationRays& rays,
                                               TMeshFaceOrientationBoundaryClosureMode mode, float edgeLength,
                                               Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    int found = DetectMeshFaceNormalsOrientationByRayParity(mesh, rays);
    if (found == OrientationUnknown)
        found = DetectMeshFaceNormalsOrientationByBoundaryClosure(mesh, mode, rays, edgeLength, job);
    // Turns all triangles or none, so neighbours that disagreed before still do.
    if (found == OrientationInward) mesh->ReversePolys();
    return found != OrientationUnknown;
}

bool FixMeshFaceOutwardOrientationsByRayParity(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                               float edgeLength, Job& job) {
    return FixMeshFaceOutwardOrientationsByRayParity(mesh, {}, mode, edgeLength, job);
}

void FixMeshFaceOutwardOrientations(xPolyData* mesh, int sampleSize, bool smoothedCopy) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    mesh->ComputeNormals(false);
    vec3d middle;
    mesh->GetCenter(middle.data());
    const auto points = mesh->Points();
    // Points into the mesh's normals, which therefore may be cleared only after the last use of
    // `own`.
    const auto* const own = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
    std::vector<vec3f> wanted(points.size());
    if (smoothedCopy) {
        const xPolyDataPtr copy = MakePolyData();
        CopyMesh(mesh, copy.get(), false, false);
        SmoothMesh(copy.get(), true, false, false, 12, 2);
        copy->ComputeNormals(false);
        const auto* const smooth = reinterpret_cast<const vec3f*>(copy->GetPointNormalsPointer());
        // Normals that look towards the centre are flipped. One index serves both meshes, so
        // smoothing has to keep the number and order of points.
        for (std::size_t i = 0; i < wanted.size(); ++i)
            wanted[i] = dot(vec3f(middle) - points[i], smooth[i]) > 0 ? -smooth[i] : smooth[i];
    } else {
        vtkNew<vtkPCANormalEstimation> filter;
        filter->SetInputData(mesh);
        filter->SetSampleSize(sampleSize);
        filter->SetNormalOrientationToPoint();
        filter->SetOrientationPoint(middle.data());
        // The filter turns normals towards the given point; flipping makes them look away from it,
        // as in the other branch.
        filter->FlipNormalsOn();
        filter->Update();
        vtkDataArray* const normals = filter->GetOutput()->GetPointData()->GetNormals();
        if (!normals || normals->GetNumberOfTuples() != static_cast<long long>(wanted.size()))
            return mesh->ClearNormals();
        for (std::size_t i = 0; i < wanted.size(); ++i)
            wanted[i] = vec3f(normals->GetTuple3(static_cast<long long>(i)));
    }
    double sum = 0;
    for (std::size_t i = 0; i < wanted.size(); ++i) sum += angle(own[i], wanted[i]);
    mesh->ClearNormals();
    // The average runs from 0, all alike, to pi, all opposed. Angles of 30, 160 and 170 degrees
    // average 120, so the mesh is turned.
    if (sum / static_cast<double>(wanted.size()) > M_PI / 2) mesh->ReversePolys();
}

}  // namespace xMeshLibrary
