/*
 * Builds and combines per-point byte masks for a mesh. The filling methods size the mask to the
 * mesh, then mark points found through border edges, a lookup or a nearest search, partly in
 * parallel. The others count, invert, merge or grow a finished mask. Any value other than 0 counts
 * as protected.
 */
#include "VexelCAD/library/curves/meshes/Protections.h"

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

bool Prepare(xPolyData* mesh, TProtection& mask) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    // Added bytes are 0, thus free, and values already there survive. The mask is cut if it was
    // longer.
    mask.resize(mesh->GetNumberOfPoints());
    return true;
}

/// Many threads may set the same point.
void Set(unsigned char& element, unsigned char value) {
    // Relaxed order is enough, as the threads don't read each other's marks while filling.
    std::atomic_ref(element).store(value, std::memory_order_relaxed);
}

}  // namespace

int CountProtected(const TProtection& mask) {
    return static_cast<int>(mask.size() - std::count(mask.begin(), mask.end(), 0));
}

void InvertProtection(TProtection& mask) {
    // Values above 1 are lost: a 2 becomes 0, and inverting again gives 1.
    for (unsigned char& element : mask) element = element == 0;
}

void UnionProtections(const std::vector<TProtection>& masks, TProtection& result) {
    if (masks.empty()) return;
    // The sizes are compared after this copy, so on a mismatch the result is the first mask alone.
    // A later mask passed as the result would be overwritten here before it is merged.
    if (&result != &masks[0]) result = masks[0];
    if (std::any_of(masks.begin(), masks.end(), [&](const auto& mask) { return mask.size() != result.size(); })) return;
    for (std::size_t m = 1; m < masks.size(); ++m)
        std::transform(result.begin(), result.end(), masks[m].begin(), result.begin(),
                       [](unsigned char a, unsigned char b) { return std::max(a, b); });
}

void ExpandProtection(xPolyData* mesh, TProtection& mask, int rings) {
    if (!mesh || !mesh->HasPointsPolys() || static_cast<vtkIdType>(mask.size()) != mesh->GetNumberOfPoints()) return;
    const auto around = mesh->point_point_connectivity();
    std::vector<int> front, next;
    for (std::size_t i = 0; i < mask.size(); ++i)
        if (mask[i]) front.push_back(static_cast<int>(i));
    for (int ring = 0; ring < std::max(rings, 1) && !front.empty(); ++ring) {
        next.clear();
        // The exchange returns the old value, so a point enters the next front just once, when it
        // was free. With points 0-1-2-3 in a row, 0 protected and two rings, the first marks 1,
        // the second 2, and 3 stays free. Existing values above 1 are kept.
        for (const int point : front)
            for (const int neighbour : (*around)[point])
                if (!std::exchange(mask[neighbour], std::max<unsigned char>(mask[neighbour], 1)))
                    next.push_back(neighbour);
        front.swap(next);
    }
}

void FillBorderProtection(xPolyData* mesh, TProtection& mask) {
    if (!Prepare(mesh, mask)) return;
    std::vector<std::pair<int, int>> edges;
    BoundaryEdges(mesh, edges);
    for (const auto& [a, b] : edges) mask[a] = mask[b] = 1;
}

void FillBorderProtection(xPolyData* mesh, TProtection& mask,
                          const std::function<long long(float, float, float)>& lookup) {
    const xPolyDataPtr border = MakePolyData();
    BoundaryEdges(mesh, border.get());
    mask.resize(mesh->GetNumberOfPoints());
    const auto places = border->Points();
    ml::alg::parallel_for(
        static_cast<long>(places.size()),
        [&](long i) {
            const long long id = lookup(places[i].x, places[i].y, places[i].z);
            // The lookup may answer with a negative or too large id for a place it doesn't know;
            // such answers are skipped.
            if (id >= 0 && id < static_cast<long long>(mask.size())) Set(mask[id], 1);
        },
        64);
}

void FillMeshProtection(xPolyData* mesh, xPolyData* other, TProtection& mask, std::optional<double> distance) {
    if (!Prepare(mesh, mask) || !other || !other->HasPointsPolys()) return;
    const auto tree = other->polygon_tree();
    const auto points = mesh->Points();
    const double limit = distance.value_or(0.0001f);
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            // The search takes a squared limit. Each index writes its own byte, so a plain store
            // will do here, unlike where several places can lead to one point.
            if (tree->closest(points[i], static_cast<float>(limit * limit))) mask[i] = 1;
        },
        256);
}

void FillPointsProtection(xPolyData* mesh, vtkPoints* points, TProtection& mask, bool clear) {
    if (!Prepare(mesh, mask)) return;
    const auto places = ml::vtk::range::points(points);
    const auto tree = mesh->point_tree();
    ml::alg::parallel_for(
        static_cast<long>(places.size()),
        [&](long i) {
            // Several places can share a nearest mesh point, hence the atomic store.
            if (const auto nearest = tree->closest(places[i])) Set(mask[nearest.id], !clear);
        },
        256);
}

}  // namespace xMeshLibrary
