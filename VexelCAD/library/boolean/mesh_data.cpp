/*
 * Checks one mesh and gathers what a boolean needs of it alone. prepare first refuses broken
 * numbers, because later steps index points by corner without looking. It then tests whether the
 * edges cancel out, by point ids and, where that fails, by equal places; a mesh still open is
 * split into connected parts. The search tree follows, and a closed mesh uses it to list triangles
 * of different parts that touch. So `part` is filled for open meshes and `touching` for closed
 * ones.
 */
#include "VexelCAD/library/boolean/mesh_data.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/boolean/contact.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/weld.h"

namespace ml::csg::exact {
namespace {

// Corners for which `id` gives the same number count as one point. The sums wrap around and don't
// depend on order, so any split into ranges gives the same result.
template <class Id>
edge_balance Balance(std::span<const triangle_ids> triangles, Id&& id) {
    return alg::parallel_reduce(
        static_cast<long>(triangles.size()), edge_balance(),
        [&](long begin, long end, edge_balance sum) {
            for (long i = begin; i < end; ++i) sum.add(id(triangles[i][0]), id(triangles[i][1]), id(triangles[i][2]));
            return sum;
        },
        [](edge_balance a, const edge_balance& b) {
            a.add(b);
            return a;
        });
}

// Corners are joined through `same`, so triangles that share just one place are one part. A point
// that no triangle reaches through `same` becomes a part of its own with an empty balance; it
// counts as closed, but no triangle refers to it.
void FindParts(const surface& mesh, const buffer<int>& same, mesh_data& data) {
    const long count = static_cast<long>(mesh.triangles.size());
    graph::detail::disjoint_sets sets(mesh.points.size());
    alg::parallel_for(count, [&](long i) {
        const auto& [a, b, c] = mesh.triangles[i];
        sets.unite(same[a], same[b]);
        sets.unite(same[b], same[c]);
    });
    buffer<int> label(mesh.points.size());
    const int parts = graph::detail::number_components(sets, label.data());
    data.part.resize(count);
    std::vector<edge_balance> balances(parts);
    for (long i = 0; i < count; ++i) {
        const auto& [a, b, c] = mesh.triangles[i];
        data.part[i] = label[same[a]];
        balances[data.part[i]].add(same[a], same[b], same[c]);
    }
    data.closed_parts.resize(parts);
    for (int i = 0; i < parts; ++i) data.closed_parts[i] = balances[i].closed();
}

/// Triangles of different parts of a closed mesh that touch. Most meshes have one part, and most others parts that lie
/// apart.
rtree::id_pairs TouchingParts(const surface& mesh, const rtree::triangles& tree) {
    const long count = static_cast<long>(mesh.triangles.size());
    // Joined by ids alone, unlike in FindParts: triangles with equal places under different ids
    // can fall into different parts.
    graph::detail::disjoint_sets sets(mesh.points.size());
    alg::parallel_for(count, [&](long i) {
        sets.unite(static_cast<int>(mesh.triangles[i][0]), static_cast<int>(mesh.triangles[i][1]));
        sets.unite(static_cast<int>(mesh.triangles[i][1]), static_cast<int>(mesh.triangles[i][2]));
    });
    buffer<int> label(mesh.points.size());
    if (graph::detail::number_components(sets, label.data()) < 2) return {};

    const auto part = [&](int triangle) { return label[mesh.triangles[triangle][0]]; };
    std::vector<int> size;
    for (int i = 0; i < count; ++i) {
        size.resize(std::max<std::size_t>(size.size(), part(i) + 1));
        ++size[part(i)];
    }
    // Of two parts the smaller one looks for the other.
    const auto looks = [&](int a, int b) { return std::pair(size[a], a) < std::pair(size[b], b); };
    // The search from the back finds the last of equally large parts, the one for which `looks` is
    // never true: sizes 5, 2, 5 give 2. Its triangles needn't search at all.
    const int largest = static_cast<int>(size.rend() - std::max_element(size.rbegin(), size.rend())) - 1;
    const space in(mesh, {});
    std::atomic<bool> touch = false;
    const auto found = alg::parallel_collect<std::pair<int, int>>(
        count,
        [&](long i, rtree::id_pairs& out) {
            const int id = static_cast<int>(i);
            if (part(id) == largest) return;
            box3f box;
            for (const long long corner : mesh.triangles[i]) box.add(vec3f(mesh.points[corner]));
            box.grow(static_cast<float>(in.slack()));
            std::vector<contact> contacts;
            tree.tree().search([&](const box3f& b) { return b.overlaps(box); },
                               [&](int first, int number) {
                                   for (int k = first; k < first + number; ++k) {
                                       const int other = tree.tree().items()[k];
                                       if (part(other) == part(id) || !looks(part(id), part(other))) continue;
                                       contacts.clear();
                                       find_contacts(face_view(in, id), face_view(in, other), contacts);
                                       if (contacts.empty()) continue;
                                       out.emplace_back(id, other);
                                       // One pair whose first contact has a positive count is
                                       // enough to keep all pairs; without one, the whole list is
                                       // dropped below.
                                       if (contacts[0].count > 0) touch.store(true, std::memory_order_relaxed);
                                   }
                               });
        },
        256);
    return touch ? rtree::id_pairs(found.begin(), found.end()) : rtree::id_pairs();
}

constexpr double Farthest = 1e6;  // mm; beyond it lie only broken numbers

bool AllNear(const coordinates& points) {
    return alg::parallel_reduce(
        points.size(), true,
        [&](long begin, long end, bool fine) {
            for (long i = begin; i < end; ++i) {
                const vec3d p = points[i];
                // Written so that a coordinate that isn't a number fails, since comparisons with
                // it are false. Testing for `>=` instead would let it pass.
                fine = fine && std::abs(p.x) < Farthest && std::abs(p.y) < Farthest && std::abs(p.z) < Farthest;
            }
            return fine;
        },
        [](bool a, bool b) { return a && b; });
}

bool AllNamed(const surface& mesh) {
    const auto points = static_cast<unsigned long long>(mesh.points.size());
    return alg::parallel_reduce(
        static_cast<long>(mesh.triangles.size()), true,
        [&](long begin, long end, bool fine) {
            // A negative id turns into a huge unsigned number, -1 into 2^64 - 1, so one comparison
            // refuses both ends.
            for (long i = begin; i < end; ++i)
                for (const long long id : mesh.triangles[i])
                    fine = fine && static_cast<unsigned long long>(id) < points;
            return fine;
        },
        [](bool a, bool b) { return a && b; });
}

std::shared_ptr<const rtree::triangles> MakeTree(const surface& mesh) {
    if (mesh.points.twice.empty()) return std::make_shared<const rtree::triangles>(mesh.points.single, mesh.triangles);
    buffer<vec3f> rounded(mesh.points.size());
    alg::parallel_for(mesh.points.size(), [&](long i) { rounded[i] = vec3f(mesh.points[i]); });
    return std::make_shared<const rtree::triangles>(rounded, mesh.triangles);
}

}  // namespace

Status check_numbers(const surface& mesh) {
    if (!AllNear(mesh.points))
        return Fail(Failure::Kind::BadInput, "A mesh is damaged: some of its points have no valid place.");
    if (!AllNamed(mesh))
        return Fail(Failure::Kind::BadInput, "A mesh is damaged: some of its triangles name points that don't exist.");
    return {};
}

edge_balance balance_of(std::span<const triangle_ids> triangles) {
    return Balance(triangles, [](long long id) { return id; });
}

Result<mesh_data> prepare(const surface& mesh, const std::function<std::shared_ptr<const rtree::triangles>()>& tree) {
    if (const Status sound = check_numbers(mesh); !sound) return tl::unexpected(sound.error());
    mesh_data data;
    data.closed = balance_of(mesh.triangles).closed();
    if (!data.closed) {  // points may be there once for each triangle, or along seams
        const buffer<int> same = mesh.points.twice.empty() ? equal_points(mesh.points.single) : buffer<int>();
        // With double points `same` stays empty and ids stand for themselves, so the second
        // balance equals the first.
        const auto id = [&](long long i) { return same.empty() ? i : same[i]; };
        const edge_balance welded = Balance(mesh.triangles, id);
        data.closed = welded.closed();
        // A tetrahedron with one face turned round has three edges used twice in one direction:
        // they don't cancel, but all uses are even. An edge used once makes this false, and the
        // mesh goes on as open.
        if (!data.closed && welded.paired())
            return Fail(Failure::Kind::BadInput, "The triangles of a closed mesh don't all face the same way.");
        if (!data.closed) {
            buffer<int> ids = same;
            if (ids.empty()) {
                ids.resize(mesh.points.size());
                for (int i = 0; i < mesh.points.size(); ++i) ids[i] = i;
            }
            FindParts(mesh, ids, data);
        }
    }
    // Asked for only now, so a mesh that is refused above never has its tree built here.
    data.tree = tree ? tree() : MakeTree(mesh);
    if (data.closed) data.touching = TouchingParts(mesh, *data.tree);
    return data;
}

}  // namespace ml::csg::exact
