#include "VexelCAD/library/boolean/SelfIntersection.h"

#include <atomic>

#include "VexelCAD/library/boolean/contact.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

using namespace ml::csg::exact;

/// An edge of one triangle passes through the other one. With a common corner that can only be the edge opposite.
bool Pierce(const contact& c) {
    if (c.in_plane) return false;
    for (int i = 0; i < c.count; ++i)
        for (const unsigned edges : c.ends[i].edges)
            if (__builtin_popcount(edges) == 1) return true;
    return false;
}

}  // namespace

bool IsSelfIntersecting(xPolyData* mesh, const ml::rtree::triangles& tree) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    const surface own{{mesh->Points(), {}}, mesh->Triangles()};
    const space in(own, {});
    std::atomic<bool> found = false;
    ml::alg::parallel_blocks(static_cast<long>(own.triangles.size()), 256, [&](long begin, long end) {
        std::vector<contact> contacts;
        for (long i = begin; i < end && !found.load(std::memory_order_relaxed); ++i) {
            const int id = static_cast<int>(i);
            const face_view face(in, id);
            ml::box3f box;
            for (const long long corner : own.triangles[i]) box.add(own.points.single[corner]);
            contacts.clear();
            tree.tree().search([&](const ml::box3f& b) { return b.overlaps(box); },
                               [&](int first, int count) {
                                   for (int k = first; k < first + count; ++k)
                                       if (const int other = tree.tree().items()[k]; other > id)
                                           find_contacts(face, face_view(in, other), contacts);
                               });
            if (std::any_of(contacts.begin(), contacts.end(), Pierce)) found.store(true, std::memory_order_relaxed);
        }
    });
    return found;
}

bool IsSelfIntersecting(xPolyData* mesh) {
    return mesh && mesh->HasPointsPolys() && IsSelfIntersecting(mesh, *mesh->polygon_tree());
}

}  // namespace xMeshLibrary
