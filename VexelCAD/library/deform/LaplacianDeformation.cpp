/*
 * Drags mesh points to targets by sorting the points around them into three groups by distance
 * along the surface: handles with targets, a band held at its present place, and inner points that
 * follow. `drag` collects these groups, hands them to the solver in one list and writes the result
 * back. The zone variants may then smooth the seam and the surroundings of the handles, using the
 * distances measured before the move. The variants with an axis pair up the curves first and end
 * in the basic one, whereas LaplacianMerge does its own sorting and smooths nothing.
 */
#include "VexelCAD/library/deform/LaplacianDeformation.h"

#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/loops.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

namespace {

/// The points of a region and what becomes of them.
struct drag {
    // Entries correspond by position: targets and weights to handles, bandWeights to band. A point
    // belongs in one list only, as the three are joined into one region.
    std::vector<int> handles, band, inner;
    std::vector<ml::vec3f> targets;
    std::vector<double> weights, bandWeights;

    /// Of source points that share a mesh point the first counts.
    void add(std::span<const long long> seeds, std::span<const ml::vec3f> to, double weight, auto&& takesPart) {
        // Seeds 7, 7, 9 give the handles 7 and 9 with the first and third target. The record lasts
        // for one call, so a second call wouldn't notice repeats from the first.
        std::vector<bool> used;
        for (std::size_t i = 0; i < seeds.size(); ++i) {
            const auto id = static_cast<std::size_t>(seeds[i]);
            if (id >= used.size()) used.resize(id + 1);
            if (used[id] || !takesPart(seeds[i])) continue;
            used[id] = true;
            handles.push_back(static_cast<int>(id));
            targets.push_back(to[i]);
            weights.push_back(weight);
        }
    }

    /// Nothing has moved after a failure.
    Status run(xPolyData* mesh) const {
        if (handles.empty()) return {};
        // The order matters: weights and targets cover the handles and then the band, and the
        // inner points at the end have neither, which leaves them free.
        std::vector<int> region = handles;
        region.insert(region.end(), band.begin(), band.end());
        region.insert(region.end(), inner.begin(), inner.end());
        std::vector<double> all = weights;
        all.insert(all.end(), bandWeights.begin(), bandWeights.end());
        std::vector<ml::vec3d> to(targets.begin(), targets.end());
        const auto points = mesh->Points();
        // The band's targets are its present places, so its weights hold it back.
        for (const int id : band) to.emplace_back(points[id]);

        xLaplacianDeformation deformation(mesh);
        if (!deformation.InitializeDeformation(region, all) || !deformation.ExecuteDeformation(to))
            return Fail(Failure::Kind::NoResult, "The surface can't follow the points that are dragged.");
        // The mesh is first written here, after both solver steps have succeeded. Points outside
        // the region aren't touched.
        for (const int id : region) points[id] = ml::vec3f(deformation.Points()[id]);
        // Handles end up exactly on their targets, whatever the solver made of them.
        for (std::size_t h = 0; h < handles.size(); ++h) points[handles[h]] = targets[h];
        mesh->PointsModified();
        return {};
    }
};

/// 0 at the middle of a bell and 1 from `reach` on.
float OutsideBell(float distance, float reach) {
    if (distance > reach) return 1;
    // The reach spans three sigmas: a third of it gives 1 - exp(-0.5), about 0.39, and the full
    // reach about 0.99. With a reach of 0, a distance of 0 still gives 0.
    const float sigmas = reach > 0 ? 3 * distance / reach : 0;
    return 1 - std::exp(-0.5f * sigmas * sigmas);
}

void Smooth(xPolyData* mesh, std::vector<float> weights, const std::vector<int>& held, unsigned iterations) {
    // A weight of 1 keeps a point in place. The weights are a copy, so the caller's array keeps
    // its values for these points.
    for (const int id : held) weights[id] = 1;
    SmoothMeshPoints(mesh, weights.data(), iterations, 1);
}

}  // namespace

Status LaplacianDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, const TLaplacianZone& zone) {
    if (!mesh || !mesh->HasPointsPolys() || !source || !target || source->GetNumberOfPoints() == 0 ||
        source->GetNumberOfPoints() != target->GetNumberOfPoints())
        return {};
    const float outer = zone.radius + zone.bandWidth;
    std::vector<long long> seeds;
    PointOnMeshIds(mesh, source, seeds);
    // Far enough that what lies beyond isn't taken for a part of the seam.
    const float seam = 1.5f * zone.bandWidth, edge = MeanEdgeLength(mesh, false);
    std::vector<float> distances;
    // With radius 4, band 2 and edges of 0.5, the seam reaches from 6 out to 9 and distances are
    // measured to 9.5.
    ComputeDistanceFieldFromPoints(mesh, seeds, distances, outer + std::max(2 * edge, seam + edge));

    constexpr double MostWeight = 0.5;
    drag all;
    all.add(seeds, ml::vtk::range::points(target), MostWeight, [](long long) { return true; });
    for (int i = 0; i < static_cast<int>(distances.size()); ++i) {
        const float d = distances[i];
        // Points at distance 0 are left out because the seeds among them are handles already.
        if (d > 0 && d <= zone.radius) {
            all.inner.push_back(i);
        } else if (d > 0 && d <= outer) {
            all.band.push_back(i);
            // The hold grows from 0 at the radius to MostWeight at the outer end: with radius 4
            // and band 2, a distance of 5 gives 0.25. Without a band this branch isn't reached, so
            // the divisor can't be 0.
            all.bandWeights.push_back(MostWeight * (d - zone.radius) / (outer - zone.radius));
        }
    }
    if (Status moved = all.run(mesh); !moved) return moved;

    std::vector<float> weights(distances.size());
    if (zone.seamIterations > 0) {
        // The bell is centered on the outer end of the band, so smoothing is strongest there and
        // fades both inwards and outwards.
        for (std::size_t i = 0; i < weights.size(); ++i) weights[i] = OutsideBell(std::abs(distances[i] - outer), seam);
        Smooth(mesh, weights, all.handles, zone.seamIterations);
    }
    if (zone.innerIterations > 0) {
        for (std::size_t i = 0; i < weights.size(); ++i) {
            // `near` runs from 1 at the handles to 0 at the radius; 2 * near - 1 stretches that to
            // the range from 1 to -1 for the sigmoid, and the result is brought back to 0 to 1.
            // Points beyond the radius get weight 1 and stay.
            const float near = 1 - std::min(distances[i], zone.radius) / zone.radius;
            const float free = 0.5f * xMathLibrary::NormalizedSigmoid(2 * near - 1, zone.steepness) + 0.5f;
            weights[i] = distances[i] <= zone.radius ? 1 - free : 1;
        }
        Smooth(mesh, weights, all.handles, zone.innerIterations);
    }
    return {};
}

Status LaplacianDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, const float* axis,
                            const TLaplacianZone& zone) {
    if (!mesh || !mesh->HasPointsPolys() || !source || !target || source->GetNumberOfPoints() == 0 ||
        target->GetNumberOfPoints() == 0)
        return {};
    // The counts may differ up to here; the overload called next insists on equal ones.
    MatchLoops(source, target, axis);
    return LaplacianDeformation(mesh, source, target, zone);
}

Status LaplacianDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const TLaplacianZone& zone) {
    if (!mesh || !mesh->HasPointsPolys()) return {};
    const auto border = LongestBorder(mesh);
    // A mesh without a border is no failure: nothing moves.
    return border ? LaplacianDeformation(mesh, border, target, axis, zone) : Status();
}

Status LaplacianMerge(xPolyData* mesh, const std::vector<xPolyData*>& sources, const std::vector<xPolyData*>& targets,
                      const std::vector<xPolyData*>& anchors, const TLaplacianMergeZone& zone,
                      const std::vector<float>& mask) {
    if (!mesh || !mesh->HasPointsPolys() || sources.empty() || sources.size() != targets.size()) return {};
    if (!mask.empty() && static_cast<long long>(mask.size()) != mesh->GetNumberOfPoints()) return {};
    // Ids are joined in the order of the curves, so that seeds[i] goes with places[i]. Missing
    // curves add nothing.
    const auto nearestIds = [&](const std::vector<xPolyData*>& curves) {
        std::vector<long long> all, ids;
        for (xPolyData* curve : curves) {
            if (!curve || !curve->HasPoints()) continue;
            PointOnMeshIds(mesh, curve->GetPoints(), ids);
            all.insert(all.end(), ids.begin(), ids.end());
        }
        return all;
    };
    std::vector<ml::vec3f> places;
    for (std::size_t i = 0; i < sources.size(); ++i) {
        const auto to = targets[i] ? targets[i]->Points() : std::span<ml::vec3f>();
        // A missing source is accepted only with a missing or empty target; otherwise the
        // numbering of seeds and places would drift apart.
        if (to.size() != (sources[i] ? sources[i]->Points().size() : 0)) return {};
        places.insert(places.end(), to.begin(), to.end());
    }
    const std::vector<long long> seeds = nearestIds(sources), held = nearestIds(anchors);
    std::vector<float> distances, fromAnchors;
    ComputeDistanceFieldFromPoints(mesh, seeds, distances, zone.limit);
    if (distances.empty()) return {};
    if (!held.empty()) {
        const float reach = 2 * MeanEdgeLength(mesh, true);
        ComputeDistanceFieldFromPoints(mesh, held, fromAnchors, reach);
        for (std::size_t i = 0; i < distances.size(); ++i)
            distances[i] = std::lerp(zone.outerRadius, distances[i], fromAnchors[i] / reach);
    }

    drag all;
    const auto takesPart = [&](long long id) { return mask.empty() || mask[id] > 0; };
    // A seed close to an anchor has lost its zero distance above and doesn't become a handle.
    all.add(seeds, places, zone.handleWeight, [&](long long id) { return distances[id] == 0 && takesPart(id); });
    for (int i = 0; i < static_cast<int>(distances.size()); ++i) {
        const float d = distances[i];
        if (!takesPart(i) || !(d > 0)) continue;
        // A point with mask 0.3 inside innerRadius fails here and goes to the band, even if
        // outerRadius is the smaller one. With mask 0 it was skipped before and stays out of the
        // region.
        if (d <= zone.innerRadius && (mask.empty() || mask[i] >= 0.5f)) {
            all.inner.push_back(i);
        } else if (d <= zone.innerRadius || d <= zone.outerRadius) {
            all.band.push_back(i);
            all.bandWeights.push_back(zone.bandWeight);
        }
    }
    return all.run(mesh);
}

}  // namespace xMeshLibrary
