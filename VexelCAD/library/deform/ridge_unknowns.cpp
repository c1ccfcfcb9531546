/*
 * Picks out the points of a patch that a solver has to place. FindRidgeUnknowns checks the roles,
 * gathers the active points that neither move nor are fixed, takes or builds the weighted
 * connectivity and hands both to KeepWhatIsHeld. That search splits the candidates into connected
 * parts and keeps those that touch a moving point as well as one that stays. A failed step returns
 * early with its reason in `problem`.
 */
#include "VexelCAD/library/deform/ridge_unknowns.h"

#include <algorithm>

#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

namespace {

// The range test comes before the lookup, so a negative or too large id is refused without reading
// the mask.
bool Fits(const std::vector<int>& ids, const std::vector<unsigned char>& mask) {
    return std::ranges::all_of(ids,
                               [&](int id) { return id >= 0 && id < static_cast<int>(mask.size()) && mask[id] != 0; });
}

/// Drops the points of parts that nothing moves or nothing holds.
std::vector<int> KeepWhatIsHeld(const std::vector<int>& unknowns, const TRidgeRoles& roles,
                                const TWeightedPointConnectivity& connectivity) {
    // Points outside `unknowns` remain `known`, inactive ones included, and end the search where
    // it meets them.
    enum : unsigned char { known, open, met };
    std::vector<unsigned char> state(roles.activeMask.size(), known);
    for (const int id : unknowns) state[id] = open;
    std::vector<int> kept, part;
    for (const int start : unknowns) {
        if (state[start] != open) continue;
        bool moves = false, stays = false;
        part.assign(1, start);
        state[start] = met;
        // `part` is both the result and the queue. It grows inside the loop, so it is walked by
        // index: push_back may move its storage.
        for (std::size_t i = 0; i < part.size(); ++i)
            for (int k = connectivity.Offsets[part[i]]; k < connectivity.Offsets[part[i] + 1]; ++k) {
                const auto& [next, weight] = connectivity.Neighbors[k];
                if (weight <= ml::sparse::NoWeight || state[next] == met) continue;
                if (state[next] == open) {
                    state[next] = met;
                    part.push_back(next);
                } else {
                    (roles.movingMask[next] ? moves : stays) = true;
                }
            }
        if (moves && stays) kept.insert(kept.end(), part.begin(), part.end());
    }
    return kept;
}

}  // namespace

ridge_unknowns FindRidgeUnknowns(xPolyData* mesh, const TRidgeRoles& roles, int maxUnknowns, const double* matrix,
                                 const TWeightedPointConnectivity* connectivity) {
    ridge_unknowns result;
    const auto fail = [&](TRidgeFallback problem) {
        result.problem = problem;
        return std::move(result);
    };
    if (!mesh || !mesh->HasPointsPolys()) return fail(TRidgeFallback::InvalidInput);
    const std::size_t count = mesh->Points().size();
    for (const auto* mask : {&roles.activeMask, &roles.movingMask, &roles.fixedMask})
        if (mask->size() != count) return fail(TRidgeFallback::InvalidInput);
    if (!Fits(roles.activeVertices, roles.activeMask) || !Fits(roles.movingVertices, roles.movingMask) ||
        !Fits(roles.fixedVertices, roles.fixedMask))
        return fail(TRidgeFallback::InvalidInput);
    // The size and id checks above make this lookup in the other mask valid.
    if (std::ranges::any_of(roles.movingVertices, [&](int id) { return roles.fixedMask[id] != 0; }))
        return fail(TRidgeFallback::NothingToSolve);

    std::vector<int> unknowns;
    for (const int id : roles.activeVertices)
        if (!roles.movingMask[id] && !roles.fixedMask[id]) unknowns.push_back(id);
    // Set before the checks that follow, so that a failure there still reports the number of
    // candidates.
    result.count = static_cast<int>(unknowns.size());
    if (roles.movingVertices.empty() || roles.fixedVertices.empty() || unknowns.empty())
        return fail(TRidgeFallback::NothingToSolve);
    // Just the pointer is kept: a given connectivity has to outlive the result.
    result.given = connectivity;
    if (!connectivity)
        result.made = BuildCotangentPointConnectivity(mesh, roles.activeVertices, roles.activeMask, matrix);
    // The search reads `Offsets` by point id, so there must be one entry per mesh point.
    if (result.connectivity().Size() != static_cast<int>(count)) return fail(TRidgeFallback::InvalidInput);

    result.points = KeepWhatIsHeld(unknowns, roles, result.connectivity());
    result.count = static_cast<int>(result.points.size());
    if (result.points.empty()) return fail(TRidgeFallback::NothingToSolve);
    // A limit of zero or less means no limit.
    if (maxUnknowns > 0 && result.count > maxUnknowns) return fail(TRidgeFallback::TooManyUnknowns);
    return result;
}

}  // namespace xMeshLibrary
