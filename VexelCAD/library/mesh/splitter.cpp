/*
 * Gives the points on sharp edges a copy for each further smooth side, so that the sides stop
 * sharing a normal. BuildIndex sorts the triangles around each point into partitions and records
 * the copies and corner changes that follow, without touching the mesh. ConstructSplitMesh turns
 * the records into a new mesh, with the old points first and the copies behind them.
 * ComputeSplitMesh runs the two in this order; both need the connectivity of the same mesh.
 */
#include "VexelCAD/library/mesh/splitter.h"

#include <vtkFloatArray.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/ranges.h"

namespace xml::splitter {
namespace {

using triangles_type = std::span<const ml::triangle_ids>;

bool Has(const ml::triangle_ids& t, long long p) {
    return t[0] == p || t[1] == p || t[2] == p;
}

/// Numbers the fans of triangles around a point: each runs on across edges that two of them share and that aren't
/// sharp. Returns how many there are; labels[i] belongs to fan[i].
int MarkPartitions(triangles_type triangles, std::span<const int> fan, int point, const Predicate& joined,
                   std::vector<int>& labels) {
    labels.assign(fan.size(), -1);
    // Finds the one other triangle of the fan on the edge from the point to pivot. fan.size()
    // stands for none: the edge is a border, or more than two triangles meet there and no single
    // one carries on the walk.
    const auto across = [&](std::size_t from, long long pivot) {
        std::size_t found = fan.size();
        for (std::size_t i = 0; i < fan.size(); ++i) {
            if (i == from || !Has(triangles[fan[i]], pivot)) continue;
            if (found < fan.size()) return fan.size();
            found = i;
        }
        return found;
    };
    int partitions = 0;
    for (std::size_t i = 0; i < fan.size(); ++i) {
        if (labels[i] >= 0) continue;
        labels[i] = partitions;
        // Walks both ways from the first triangle, once for each side that leaves the point. In a
        // closed fan one sharp edge alone splits nothing, because the walk the other way round
        // reaches its far side; it takes two.
        for (const long long side : triangles[fan[i]]) {
            if (side == point) continue;
            long long pivot = side;
            for (std::size_t at = i;;) {
                const std::size_t next = across(at, pivot);
                if (next == fan.size() || labels[next] >= 0 || !joined(fan[at], fan[next])) break;
                labels[next] = partitions;
                const auto [a, b, c] = triangles[fan[next]];
                // The sum of the ids less the two known ones leaves the third: {4, 7, 9} around
                // point 4, entered across 7, goes on at 20 - 4 - 7 = 9.
                pivot = a + b + c - point - pivot;
                at = next;
            }
        }
        ++partitions;
    }
    return partitions;
}

}  // namespace

// Needs normals of length 1, whose dot product is the cosine of their angle. For a threshold of
// 0.766, the cosine of 40 degrees, 30 degrees (0.866) joins and 50 degrees (0.643) doesn't. The
// predicate keeps the pointer, so the normals must outlive it.
Predicate JoinByAngle(const float* polygonNormals, float threshold) {
    return [=](int f, int g) {
        return dot(ml::vec3f(polygonNormals + 3L * f), ml::vec3f(polygonNormals + 3L * g)) > threshold;
    };
}

void BuildIndex(triangles_type triangles, const ml::topology::point_poly_connectivity& around, const Predicate& joined,
                int first, int end, Index& index) {
    int newPoints = 0;
    // An earlier call left its closing record, which holds the number of new points so far; the
    // numbering goes on from there. The ranges of such calls mustn't overlap, or a point would get
    // two records.
    if (!index.inserts.empty()) {
        newPoints = index.inserts.back().firstNewPoint;
        index.inserts.pop_back();
    }
    constexpr long Piece = 4096;
    const long count = std::max(end - first, 0);
    // 10000 points make three parts, the last with 1808. Each part has its own records, numbered
    // from 0, so the threads need no lock.
    std::vector<Index> parts((count + Piece - 1) / Piece);
    std::vector<int> copies(parts.size());
    ml::alg::parallel_for(
        static_cast<long>(parts.size()),
        [&](long part) {
            Index& own = parts[part];
            std::vector<int> labels;
            for (long i = part * Piece; i < std::min(count, (part + 1) * Piece); ++i) {
                const int p = first + static_cast<int>(i);
                const std::span<const int> fan = around[p];
                const int partitions = MarkPartitions(triangles, fan, p, joined, labels);
                if (partitions < 2) continue;
                own.inserts.push_back({p, copies[part], static_cast<int>(own.changes.size())});
                // Partition 0 keeps the old point. With 5 copies made so far in this part, labels
                // 1 and 2 become new points 5 and 6.
                for (std::size_t k = 0; k < fan.size(); ++k)
                    if (labels[k] > 0) own.changes.push_back({fan[k], copies[part] + labels[k] - 1, p});
                copies[part] += partitions - 1;
            }
        },
        1);
    // Shifts the numbers of each part by what the parts before it hold, so the result doesn't
    // depend on the threads. After 7 copies and 20 changes, {p, 0, 0} becomes {p, 7, 20}.
    for (std::size_t part = 0; part < parts.size(); ++part) {
        const int changes = static_cast<int>(index.changes.size());
        for (const ToInsert& i : parts[part].inserts)
            index.inserts.push_back({i.point, i.firstNewPoint + newPoints, i.firstChange + changes});
        for (const ToChange& c : parts[part].changes)
            index.changes.push_back({c.polygon, c.newPoint + newPoints, c.point});
        newPoints += copies[part];
    }
    index.inserts.push_back({-1, newPoints, static_cast<int>(index.changes.size())});
}

void ConstructSplitMesh(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, const Index& index,
                        xPolyData* output) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const int old = static_cast<int>(points.size());
    const int added = index.inserts.empty() ? 0 : index.inserts.back().firstNewPoint;
    const float* const pointNormals = mesh->GetPointNormalsPointer();
    const float* const polyNormals = mesh->GetPolyNormalsPointer();
    // Comes before the checks, so the output is empty when there is nothing to work on. It must be
    // another object than `mesh`, whose views are read from here on.
    output->InitializeMesh();
    if (triangles.empty() || points.empty() || !pointNormals || !polyNormals) return;

    vtkNew<vtkPoints> newPoints;
    newPoints->SetNumberOfPoints(old + added);
    const auto to = ml::vtk::range::points(newPoints);
    ml::alg::parallel_copy(points.data(), old, to.data());
    output->SetPoints(newPoints);
    output->SetPolys(ml::vtk::memory::make_polys(triangles));
    const auto split = output->Triangles();
    // Both normal arrays take their size from the output's points and polys, which therefore have
    // to be set first.
    auto* const normals = reinterpret_cast<ml::vec3f*>(output->AllocatePointNormals()->GetPointer(0));
    auto* const faces = reinterpret_cast<ml::vec3f*>(output->AllocatePolyNormals()->GetPointer(0));
    ml::alg::parallel_copy(reinterpret_cast<const ml::vec3f*>(pointNormals), old, normals);
    ml::alg::parallel_copy(reinterpret_cast<const ml::vec3f*>(polyNormals), static_cast<long>(triangles.size()), faces);

    ml::alg::parallel_for(
        static_cast<long>(index.inserts.size()) - 1,
        [&](long i) {
            const ToInsert &insert = index.inserts[i], &next = index.inserts[i + 1];
            // With 100 old points, {12, 3, 8} followed by {20, 5, 14} gives point 12 the copies
            // 103 and 104, and changes 8 to 13.
            for (int copy = insert.firstNewPoint; copy < next.firstNewPoint; ++copy) {
                to[old + copy] = points[insert.point];
                normals[old + copy] = {};
            }
            ml::vec3f& own = normals[insert.point];
            // Sums up all triangles around the point; those that move to a copy are taken off
            // again below, which leaves partition 0. Points without a record keep the normal
            // copied from the mesh.
            own = {};
            for (const int t : around[insert.point]) own += faces[t];
            for (int c = insert.firstChange; c < next.firstChange; ++c) {
                const ToChange& change = index.changes[c];
                // A triangle can change at several points at the same time, but each is another one of its ids.
                const auto& before = triangles[change.polygon];
                // Looks the corner up in the input's ids, since other threads may be writing to
                // other corners of the same triangle in split.
                const int corner = before[0] == change.point ? 0 : before[1] == change.point ? 1 : 2;
                split[change.polygon][corner] = old + change.newPoint;
                normals[old + change.newPoint] += faces[change.polygon];
                own -= faces[change.polygon];
            }
            for (int copy = insert.firstNewPoint; copy < next.firstNewPoint; ++copy)
                normals[old + copy] = normalized(normals[old + copy]);
            own = normalized(own);
        },
        256);
}

}  // namespace xml::splitter

namespace xml {

xPolyDataPtr ComputeSplitMesh(xPolyData* mesh, float angleDegrees) {
    if (!mesh->HasNormals() || !mesh->HasPointsPolys()) return nullptr;
    const auto around = mesh->point_poly_connectivity();
    // std::cos takes radians. A larger angle has a smaller cosine, so it lowers the threshold and
    // splits less.
    const float threshold = std::cos(angleDegrees * 0.017453292f);
    splitter::Index index;
    splitter::BuildIndex(mesh->Triangles(), *around, splitter::JoinByAngle(mesh->GetPolyNormalsPointer(), threshold), 0,
                         around->size(), index);
    xPolyDataPtr split = MakePolyData();
    splitter::ConstructSplitMesh(mesh, *around, index, split.get());
    return split;
}

}  // namespace xml
