/*
 * Bends a mesh so that its longest border runs along a target line and its surroundings follow
 * softly. A coarse cage is built around the mesh, its inner rings are moved towards the target,
 * and the mesh follows by mean value coordinates, weighted by the distance from the border. This
 * brings the border only near the target, so its points are then set onto the line and the surface
 * beside them is smoothed. Lines must be aligned before each pairing, as points are matched by
 * index.
 */
#include <vtkNew.h>
#include <vtkPoints.h>

#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/ControlMesh.h"
#include "VexelCAD/library/deform/PointsDeformation.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/loops.h"
#include "VexelCAD/library/deform/xMeanValueMeshDeform.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

// Fits the direction and the start of the follower to the leader, so that points with the same
// index belong together.
void Align(vtkPoints* leader, vtkPoints* follower, const float* axis) {
    CheckPointsOrientationAndTangentShift({leader, follower}, nullptr, axis, true, true, false, true);
}

/// Smooths values at points, but not those of the seeds.
void SmoothValues(std::vector<float>& values, const ml::topology::id_lists& direct,
                  const std::vector<long long>& seeds) {
    constexpr int Passes = 5;
    for (int pass = 0; pass < Passes; ++pass) {
        // Each pass reads the values of the pass before. Points without neighbours keep theirs.
        const std::vector<float> from = values;
        ml::alg::parallel_for(static_cast<long>(values.size()), [&](long i) {
            const auto around = direct[static_cast<int>(i)];
            float sum = 0;
            for (const int j : around) sum += from[j];
            if (!around.empty()) values[i] = sum / static_cast<float>(around.size());
        });
        // Puts the seeds back after each pass, so the border keeps its distance of 0 while others
        // are averaged with it.
        for (const long long seed : seeds) values[seed] = from[seed];
    }
}

/// Spreads the inner rings evenly between the target and the first ring that stays.
std::vector<ml::vec3f> CageMoves(xPolyData* cage, vtkPoints* target, const TCage& shape) {
    const auto corners = cage->Points();
    const auto to = ml::vtk::range::points(target);
    // The number of corners in a column, which has to match how ControlMesh laid out the cage.
    const int height = shape.reduced ? shape.innerRings + 2 : shape.rings;
    std::vector<ml::vec3f> moves(corners.size());
    // Corner 0 moves to the target's middle, so that it stays centred within the first ring.
    PointsCenter(target, moves[0].data());
    moves[0] -= corners[0];
    for (int column = 0; column < shape.columns; ++column) {
        // Two corners come before the columns: with a height of 6, column 3 starts at 2 + 18 = 20.
        const int first = 2 + column * height;
        const ml::vec3f still = corners[first + shape.innerRings];
        for (int ring = 0; ring < shape.innerRings; ++ring) {
            // Ring 0 lands on the target. With 4 inner rings the next ones keep 0.75, 0.5 and 0.25
            // of the way from the ring that stays. All other corners have a move of 0.
            const float share = 1 - static_cast<float>(ring) / static_cast<float>(shape.innerRings);
            moves[first + ring] = still + (to[column] - still) * share - corners[first + ring];
        }
    }
    return moves;
}

}  // namespace

void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const TCage& shape,
                                   float fallOff, float steepness) {
    if (!mesh || !mesh->HasPointsPolys() || !target || target->GetNumberOfPoints() < 3) return;
    auto border = LongestBorder(mesh);
    if (!border) return;
    vtkNew<vtkPoints> samples, wanted, steering;
    // A copy, because aligning reorders the points and the caller's target has to stay as it is.
    CopyPoints(target, wanted);
    Align(border, wanted, axis);
    // One sample more than columns: on a closed line the last one repeats the first and is
    // dropped, which leaves one for each column.
    SamplePolyLine(border, shape.columns + 1, samples, true);
    RemoveLastPointIfDuplicated(samples);
    CopyPoints(wanted, steering);
    // Gives the target as many points as there are samples, so that CageMoves finds one for each
    // column.
    PointsClosedEquallyResampled(samples, steering);
    Align(samples, steering, axis);

    double bounds[6];
    mesh->GetBounds(bounds);
    if (shape.flip) std::swap(bounds[4], bounds[5]);
    const xPolyDataPtr cage = MakePolyData();
    if (!ControlMesh(bounds, samples, axis, shape.columns, shape.divisions, shape.rings, shape.innerRings,
                     shape.reduced, cage.get()))
        return;

    std::vector<long long> seeds;
    PointOnMeshIds(mesh, border, seeds);
    std::vector<float> weights;
    // Measured two longest edges beyond the fall-off, so that the smoothing at its end averages
    // real distances and not capped ones, which would draw the weights outwards.
    ComputeDistanceFieldFromPoints(mesh, seeds, weights, fallOff + 2 * MaxMeshEdgeLength(mesh));
    SmoothValues(weights, *mesh->point_point_connectivity(), seeds);
    for (float& w : weights) {
        // 1 at the border and 0 at the fall-off: with a fall-off of 4, 1 mm away gives 0.75.
        // Farther points get a weight of 0.
        const float near = 1 - w / fallOff;
        w = near >= 0 ? 0.5f * xMathLibrary::NormalizedSigmoid(2 * near - 1, steepness) + 0.5f : 0;
    }
    xMeanValueMeshDeform(mesh->GetPoints(), cage.get(), weights)
        .TransformControlMesh(CageMoves(cage.get(), steering, shape));

    // The deformation has moved the border, so it is taken again, and the target gets one point
    // for each of its points.
    border = LongestBorder(mesh);
    Align(border, wanted, axis);
    PointsClosedEquallyResampled(border, wanted);
    PointOnMeshIds(mesh, border, seeds);
    const auto points = mesh->Points();
    const auto to = ml::vtk::range::points(wanted);
    for (std::size_t i = 0; i < seeds.size(); ++i) points[seeds[i]] = to[i];
    // Now the values rise from the border outwards. The border's own points are then set to 1 like
    // those beyond the fall-off, so they are treated as fixed and the smoothing works between the
    // two.
    for (float& w : weights) w = 1 - w;
    for (const long long seed : seeds) weights[seed] = 1;
    SmoothMeshPoints(mesh, weights.data(), 1, 1);
}

}  // namespace xMeshLibrary
