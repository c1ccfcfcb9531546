/*
 * Finds triangles of one mesh that pass through each other. EachCrossing lays the triangles out in
 * the tree's order, searches the tree with the box of each leaf, and puts the pairs it finds
 * through ever costlier tests: boxes, common corners, sides of a plane, and last the exact
 * contacts. One caller stops at the first hit, the other collects every triangle involved. Hits
 * are reported from several threads, so both callers guard what they store.
 */
#include "VexelCAD/library/boolean/SelfIntersection.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "VexelCAD/library/boolean/contact.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/overlaps.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

using namespace ml::csg::exact;
using ml::vec3d, ml::vec3f;

/// An edge of one triangle passes through the other one. With a common corner that can only be the edge opposite.
bool Pierce(const contact& c) {
    // Triangles that merely lie on each other in one plane don't pierce.
    if (c.in_plane) return false;
    for (int i = 0; i < c.count; ++i)
        for (const unsigned edges : c.ends[i].edges)
            if (__builtin_popcount(edges) == 1) return true;
    return false;
}

/// The triangles as the tree orders them, so that what lies together is read together.
struct placed {
    ml::box3f box;
    std::array<vec3f, 3> at;
    std::array<int, 3> ids;
    vec3d normal;
    // How far from the plane, in the units of has_aside(), a point must be before its side counts
    // as certain.
    double doubt = 0;

    void set_plane(double slack) {
        const vec3d a(at[0]);
        // Not brought to length 1, so dot products with it are distances times this length. The
        // doubt is scaled alike: with a slack of 0.001 and a normal of length 2 it is 0.016, which
        // stands for a distance of 0.008. A triangle without area gets 0 for both, is unable to
        // rule anything out, and leaves the decision to the exact test.
        normal = cross(vec3d(at[1]) - a, vec3d(at[2]) - a);
        doubt = 8 * slack * length(normal);
    }
    /// Whether all corners of the other lie clearly on one side of this one's plane. Corners of both don't count.
    bool has_aside(const placed& other) const {
        const vec3d a(at[0]);
        int sides = 0;
        for (int k = 0; k < 3; ++k) {
            const int id = other.ids[k];
            // A common corner lies in this plane and would make every such pair look undecided.
            if (id == ids[0] || id == ids[1] || id == ids[2]) continue;
            const double away = dot(normal, vec3d(other.at[k]) - a);
            // Bit 1 stands for above and bit 2 for below; a corner within the doubt sets both.
            // Corners above and below give 1 | 2 = 3, as does a single doubtful one, and then
            // nothing is ruled out.
            sides |= away > doubt ? 1 : away < -doubt ? 2 : 3;
        }
        return sides != 3;
    }
    /// Whether two triangles whose boxes overlap lie in one plane across an axis, as those of flat faces do.
    bool is_level_with(const placed& other) const {
        // Boxes that overlap and are both flat along an axis are flat at the same place, so the
        // triangles share a plane. Pierce() would refuse such contacts anyway; this saves finding
        // them.
        for (int k = 0; k < 3; ++k)
            if (box.min[k] == box.max[k] && other.box.min[k] == other.box.max[k]) return true;
        return false;
    }
    // Compares point numbers, not places: two points at the same place count as different corners.
    int common(const placed& other) const {
        return static_cast<int>(std::count_if(
            ids.begin(), ids.end(), [&](int id) { return std::ranges::find(other.ids, id) != other.ids.end(); }));
    }
};

/// Calls found(i, k) for triangles that pass through each other, from several threads, while go_on(). `among`, unless
/// it is empty, marks those of which one has to be in each pair.
template <class Found, class GoOn>
void EachCrossing(const surface& own, const ml::bvh& tree, std::span<const unsigned char> among, Found&& found,
                  GoOn&& go_on) {
    if (!go_on()) return;
    const space in(own, {});
    // Two numberings meet here. `faces` and `boxes` go by place in the tree, `among` and found()
    // by triangle number, and `items` leads from the first to the second.
    const std::span<const int> items = tree.items();
    ml::buffer<placed> faces(items.size());
    ml::alg::parallel_for(static_cast<long>(items.size()), [&](long i) {
        placed& face = faces[i];
        face.box = {};
        for (int k = 0; k < 3; ++k) {
            face.ids[k] = static_cast<int>(own.triangles[items[i]][k]);
            face.at[k] = own.points.single[face.ids[k]];
            face.box.add(face.at[k]);
        }
        face.set_plane(in.slack());
    });
    // Relies on the tree filling its leaves completely, so that the number of items is a multiple
    // of LeafSize. With leaves of four, item 10 goes to leaf 2, slot 2.
    ml::buffer<ml::four_boxes> boxes(items.size() / ml::bvh::LeafSize);
    for (std::size_t i = 0; i < items.size(); ++i)
        boxes[i / ml::bvh::LeafSize].set(static_cast<int>(i % ml::bvh::LeafSize), faces[i].box);
    if (!go_on()) return;
    constexpr int Leaf = ml::bvh::LeafSize;
    ml::alg::parallel_blocks(static_cast<long>(items.size()) / Leaf, 64, [&](long begin, long end) {
        // One list for each block, so threads don't share it and its memory is used again from
        // pair to pair.
        std::vector<contact> contacts;
        const auto pierce = [&](int i, int k) {
            const placed &a = faces[i], &b = faces[k];
            // An item can meet its own triangle. Triangles with two common corners are neighbours
            // along an edge and touch there by design, so they are left out too.
            if (items[i] == items[k] || a.common(b) > 1 || a.is_level_with(b)) return false;
            if (a.has_aside(b) || b.has_aside(a)) return false;
            contacts.clear();
            // With `among`, a pair can come up from either side. The lower number goes first, so
            // the exact test gets the same question both times.
            const auto [low, high] = std::minmax(items[i], items[k]);
            find_contacts(face_view(in, low), face_view(in, high), contacts);
            return std::any_of(contacts.begin(), contacts.end(), Pierce);
        };
        for (long leaf = begin; leaf < end && go_on(); ++leaf) {
            const int start = static_cast<int>(leaf) * Leaf;
            const auto looks = [&](int i) { return among.empty() || among[items[i]]; };
            ml::box3f box;
            // Covers only the triangles that have to look for partners. A leaf without any leaves
            // the box empty and is skipped.
            for (int i = start; i < start + Leaf; ++i)
                if (looks(i)) box.add(faces[i].box);
            if (box.empty()) continue;
            ml::search_overlaps(tree, box, [&](int first, int count) {
                // Without marks, both leaves of a pair would find it, so each looks only at itself
                // and later ones. With marks, the partner may be unmarked and not look itself, so
                // all leaves count, and a pair of marked triangles can be reported twice.
                if (among.empty() && first < start) return;
                const ml::four_boxes& theirs = boxes[first / Leaf];
                for (int i = start; i < start + Leaf; ++i) {
                    if (!looks(i)) continue;
                    const ml::bvh::int4 meets = theirs.overlap(faces[i].box);
                    // Within its own leaf a triangle meets only those after it: in the leaf that
                    // starts at 8, item 9 begins with 10. In later leaves `first` is the larger
                    // number already.
                    for (int k = among.empty() ? std::max(first, i + 1) : first; k < first + count; ++k)
                        if (meets[k - first] && pierce(i, k)) found(items[i], items[k]);
                }
            });
        }
    });
}

}  // namespace

bool IsSelfIntersecting(xPolyData* mesh, const ml::rtree::triangles& tree, Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    // Several threads may set this at once. Relaxed reads are enough for stopping, as a thread
    // that sees the hit late merely searches another leaf.
    std::atomic<bool> found = false;
    EachCrossing(
        {{mesh->Points(), {}}, mesh->Triangles()}, tree.tree(), {}, [&](int, int) { found = true; },
        [&] { return !found.load(std::memory_order_relaxed) && !job.IsCancelled(); });
    // After a cancellation, false only means that no crossing had turned up so far.
    return found;
}

std::vector<int> FindCrossingTriangles(std::span<const vec3f> points, std::span<const ml::triangle_ids> triangles,
                                       const ml::rtree::triangles& tree, std::span<const unsigned char> among,
                                       Job& job) {
    std::vector<int> crossing;
    std::mutex mutex;
    EachCrossing(
        {{points, {}}, triangles}, tree.tree(), among,
        [&](int i, int k) {
            // Hits come from several threads, and a vector can't grow under two of them at once.
            const std::lock_guard lock(mutex);
            crossing.insert(crossing.end(), {i, k});
        },
        [&] { return !job.IsCancelled(); });
    // Gives triangles, not pairs: hits (3, 7) and (7, 9) become 3, 7, 9. Sorting brings repeats
    // together for unique() and makes the result independent of the threads' order.
    std::ranges::sort(crossing);
    crossing.erase(std::unique(crossing.begin(), crossing.end()), crossing.end());
    return crossing;
}

bool IsSelfIntersecting(xPolyData* mesh, Job& job) {
    // The tests come first because the tree is fetched through the pointer.
    return mesh && mesh->HasPointsPolys() && IsSelfIntersecting(mesh, *mesh->polygon_tree(), job);
}

}  // namespace xMeshLibrary
