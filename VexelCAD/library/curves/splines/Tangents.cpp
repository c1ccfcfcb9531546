/*
 * Finds directions as normalised differences of nearby positions, on parametric splines and on
 * point sets. For splines both routes end in Between: one first searches for the parameter nearest
 * to a control point, the other is given its parameter. The functions for closed curves use Along,
 * which joins the last point to the first. The limiter at the end takes tangents that already
 * exist and shortens them in place.
 */
#include "VexelCAD/library/curves/splines/Tangents.h"

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using ml::vtk::range::points;

vec3d At(xParametricSpline* spline, double u) {
    vec3d p;
    spline->Evaluate(&u, p.data(), nullptr);
    return p;
}

// The result points from the second place back to the first. Callers pass the smaller parameter
// first, which is why tangents run towards the spline's start.
vec3d Between(xParametricSpline* spline, double from, double to) {
    return normalized(At(spline, from) - At(spline, to));
}

/// False when there is none.
bool TangentNear(xParametricSpline* spline, long long point, long long samples, vec3d& tangent) {
    constexpr double Step = 0.01;
    vtkPoints* const set = spline->GetPoints();
    if (!set || set->GetNumberOfPoints() < 2 || point < 0 || point >= set->GetNumberOfPoints()) return false;
    vec3d p;
    set->GetPoint(point, p.data());
    double u = 0, nearest = std::numeric_limits<double>::max();
    // With one sample or none the loop is skipped, which also avoids a division by 0, and u stays
    // at the start. With 101 samples the places are 0, 0.01, 0.02 and so on up to 1.
    for (long long i = 0; i < samples && samples > 1; ++i) {
        const double place = static_cast<double>(i) / static_cast<double>(samples - 1);
        const double d = distance2(At(spline, place), p);
        // Of equally near places the first one stays.
        if (d >= nearest) continue;
        nearest = d;
        u = place;
    }
    // At the start the difference is one-sided, from 0 to 0.01, and in the last hundredth it is
    // taken from 0.99 to 1. A place of 0.5 compares 0.49 with 0.51.
    tangent = u == 0          ? Between(spline, 0, Step)
              : u >= 1 - Step ? Between(spline, 1 - Step, 1)
                              : Between(spline, u - Step, u + Step);
    return true;
}

/// The direction at a point of a closed curve.
vec3f Along(std::span<const vec3f> curve, long i) {
    const long count = static_cast<long>(curve.size());
    // Adding count before the modulo keeps the index from going negative: for point 0 of 4 the
    // neighbours are 1 and 3. The point itself cancels out of the sum, so the direction is that
    // from the previous to the next point.
    return normalized((curve[(i + 1) % count] - curve[i]) + (curve[i] - curve[(i + count - 1) % count]));
}

}  // namespace

void TangentAtPoint(xParametricSpline* spline, long long point, float* tangent, long long samples) {
    vec3d t;
    if (TangentNear(spline, point, samples, t)) std::copy_n(vec3f(t).data(), 3, tangent);
}

void TangentAtPoint(xParametricSpline* spline, long long point, double* tangent, long long samples) {
    vec3d t;
    if (TangentNear(spline, point, samples, t)) std::copy_n(t.data(), 3, tangent);
}

void GetSplineTangentAtParamCoor(xParametricSpline* spline, double u, double* tangent, double step) {
    // Written as a negation so that NaN is replaced too.
    if (!(u >= 0 && u <= 1)) u = 0;
    if (!(step > 0 && step < 1)) step = 0.01;
    const vec3d t = Between(spline, u == 0 ? 0 : u - step, u == 1 ? 1 : u + step);
    std::copy_n(t.data(), 3, tangent);
}

long long FindTangentInAxisPlane(vtkPoints* curve, const float* axis, float* tangent) {
    const auto all = points(curve);
    const auto best = ml::alg::lowest_score<float>(static_cast<long>(all.size()), [&](long i) {
        const vec3f t = Along(all, i);
        // The score is the distance from a right angle in radians, so 80 and 100 degrees both
        // score about 0.17 and the curve's sense doesn't matter.
        return static_cast<float>(std::abs(M_PI_2 - xMathLibrary::AngleBetweenVectors(axis, t.data())));
    });
    if (best.id >= 0) std::copy_n(Along(all, best.id).data(), 3, tangent);
    return best.id;
}

void ComputeTangentsAndNormalsAlongAxis(vtkPoints* curve, vtkPoints* tangents, vtkPoints* normals, const float* axis) {
    const auto all = points(curve), along = points(tangents), across = points(normals);
    // With two points the previous and the next are the same one, and the difference in Along
    // would vanish.
    if (all.size() < 3 || along.size() != all.size() || across.size() != all.size()) return;
    const vec3f up(axis);
    ml::alg::parallel_for(static_cast<long>(all.size()), [&](long i) {
        const vec3f t = Along(all, i);
        // Takes away the part of t along the axis, which is right only for an axis of unit length.
        // For the axis (0, 0, 1) and t = (0.6, 0, 0.8) this leaves (1, 0, 0) after normalising,
        // and the normal becomes (0, 1, 0).
        along[i] = normalized(t - up * dot(t, up));
        across[i] = normalized(cross(up, along[i]));
    });
    // Writing through the views doesn't touch the modification time, so it is raised by hand.
    tangents->Modified();
    normals->Modified();
}

void LimitHermiteTangentsToNeighborSpacing(vtkPoints* set, vtkPoints* tangents) {
    constexpr float Least = 1e-6f;
    const auto all = points(set), along = points(tangents);
    if (all.empty() || along.size() != all.size()) return;
    for (std::size_t i = 0; i < all.size(); ++i) {
        // A single point has no neighbour to measure, so its limit is 0 and its tangent is cleared
        // below.
        float limit = all.size() > 1 ? std::numeric_limits<float>::max() : 0;
        if (i > 0) limit = std::min(limit, distance(all[i], all[i - 1]));
        if (i + 1 < all.size()) limit = std::min(limit, distance(all[i], all[i + 1]));
        const float size = length(along[i]);
        // Neighbours that practically coincide leave no room for a tangent. Otherwise, with
        // neighbours at 2 and 0.5, a tangent of length 3 is scaled by 0.5 / 3 to length 0.5, and
        // one of length 0.4 stays.
        if (limit <= Least)
            along[i] = {};
        else if (size > limit)
            along[i] *= limit / size;
    }
    tangents->Modified();
}

}  // namespace xMeshLibrary
