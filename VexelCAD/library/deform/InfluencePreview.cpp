/*
 * Previews a deformation without solving a system: one rigid motion is fitted to the moving
 * points, and active points follow a share of it given by their weight, with an optional push
 * along smoothed normals. InitializeInfluencePreview has to succeed first, since the weights are
 * refused without it. SetInfluenceWeights sorts the points into active ones and ones that must
 * return to rest, and DeformWithInfluencePreview consumes both lists. Because a later preview
 * rewrites just those points, the caller should pass the same output again.
 */
#include <Eigen/Geometry>
#include <algorithm>

#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/nearest_rotation.h"
#include "VexelCAD/library/deform/rings.h"
#include "VexelCAD/library/deform/xLocalizedMeshDeformation.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using Eigen::Matrix3d;
using Eigen::Quaterniond;
using Eigen::Vector3d;
using ml::vec3d;

namespace {

constexpr double Nothing = 1e-12;

// An empty list divides by zero and gives coordinates that aren't finite.
vec3d Mean(const std::vector<vec3d>& points) {
    vec3d sum;
    for (const vec3d& p : points) sum += p;
    return sum / static_cast<double>(points.size());
}

/// A rigid motion as a dual quaternion, which blends without shrinking what it moves.
struct rigid_motion {
    Quaterniond real = Quaterniond::Identity();
    Eigen::Vector4d dual = Eigen::Vector4d::Zero();  ///< x, y, z, w

    /// The motion that carries the points `from` best onto `to`; only a shift when they don't tell how to turn.
    static rigid_motion fit(const std::vector<vec3d>& from, const std::vector<vec3d>& to) {
        // The rotation comes from the products of both point sets about their means, so the shift
        // has no say in it. `to` needs a point for each one in `from`.
        const vec3d a = Mean(from), b = Mean(to);
        Matrix3d spread = Matrix3d::Zero();
        for (std::size_t k = 0; k < from.size(); ++k)
            spread += ml::to_vector(to[k] - b) * ml::to_vector(from[k] - a).transpose();
        rigid_motion motion;
        const Vector3d sizes = Eigen::JacobiSVD<Matrix3d>(spread).singularValues();
        // The singular values come in falling order. Points on one line leave the second near
        // zero, and the turn about that line is then unknown, so the rotation stays the identity.
        // Dividing by the largest makes the size of the model irrelevant.
        if (sizes[0] > Nothing && sizes[1] > 1e-8 * sizes[0])
            motion.real = Quaterniond(ml::geom::nearest_rotation(spread / sizes[0])).normalized();
        const Vector3d shift = ml::to_vector(b) - motion.real * ml::to_vector(a);
        // The constructor takes w first, while coeffs() gives x, y, z, w, the order in which
        // `dual` is stored.
        motion.dual = 0.5 * (Quaterniond(0, shift.x(), shift.y(), shift.z()) * motion.real).coeffs();
        // A quaternion and its negative are the same rotation. With w not negative, the blend with
        // the identity in part() takes the shorter way and can't cancel out. Both halves must
        // change sign together.
        if (motion.real.w() < 0) {
            motion.real.coeffs() *= -1;
            motion.dual *= -1;
        }
        return motion;
    }

    /// The share `weight` of the motion.
    rigid_motion part(double weight) const {
        rigid_motion result;
        // The identity has a zero dual part, so only `weight * dual` remains of that blend. Half
        // of a quarter turn about z: w is 0.5 + 0.354 = 0.854 and z is 0.354, which normalized is
        // a turn by 45 degrees.
        const Eigen::Vector4d blend = (1 - weight) * Quaterniond::Identity().coeffs() + weight * real.coeffs();
        const double size = blend.norm();
        if (size <= Nothing) return result;
        result.real.coeffs() = blend / size;
        result.dual = weight * dual / size;
        return result;
    }

    // Taking the vector part drops the scalar that blending can leave when the real and dual parts
    // are no longer orthogonal.
    Vector3d operator()(const Vector3d& p) const { return real * p + 2 * (Quaterniond(dual) * real.conjugate()).vec(); }
};

}  // namespace

bool xLocalizedMeshDeformation::InitializeInfluencePreview(xPolyData* mesh, const Mask& movingMask,
                                                           const Mask& fixedMask,
                                                           const std::vector<double>& influenceWeights) {
    if (!InitializeInternal(mesh, movingMask, fixedMask)) return false;
    ReadNormals(mesh);
    // SetInfluenceWeights refuses to work unless this is set, so it is set ahead and then replaced
    // by the result: a wrong number of weights leaves the object uninitialized.
    m_initialized = true;
    return m_initialized = SetInfluenceWeights(influenceWeights);
}

void xLocalizedMeshDeformation::ReadNormals(xPolyData* mesh) {
    constexpr int SmoothingPasses = 8;
    const auto triangles = mesh->Triangles();
    const auto distinct = ml::topology::distinct_triangles(triangles, *mesh->point_poly_connectivity());
    m_normals.assign(m_rest.size(), {});
    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const auto [a, b, c] = triangles[t];
        if (!distinct[t]) continue;
        // The cross product is as long as twice the area, so large triangles count for more in the
        // sum.
        const vec3d normal = cross(m_rest[b] - m_rest[a], m_rest[c] - m_rest[a]);
        for (const long long id : triangles[t]) m_normals[id] += normal;
    }
    for (vec3d& normal : m_normals) normal = normalized(normal);
    // A pass reads m_normals and writes `next`, so the order of the parallel work doesn't matter.
    // The swap after a pass leaves the newest result in m_normals.
    Points next(m_normals.size());
    for (int pass = 0; pass < SmoothingPasses; ++pass, m_normals.swap(next))
        ml::alg::parallel_for(static_cast<long>(m_normals.size()), [&](long i) {
            vec3d sum = m_normals[i];
            for (int k = m_connectivity.Offsets[i]; k < m_connectivity.Offsets[i + 1]; ++k)
                sum += m_normals[m_connectivity.Neighbors[k].Id];
            // Normals that cancel out become zero, and such a point isn't pushed by the bulge.
            next[i] = length(sum) > Nothing ? normalized(sum) : vec3d();
        });
}

bool xLocalizedMeshDeformation::SetInfluenceWeights(const std::vector<double>& weights) {
    constexpr double Least = 1e-6;
    if (!m_initialized || m_solver || weights.size() != m_rest.size()) return false;
    m_influence.resize(weights.size());
    std::vector<int> active;
    for (int i = 0; i < static_cast<int>(weights.size()); ++i) {
        // Moving points have full influence whatever their weight. A weight that is NaN fails the
        // comparison and counts as 0.
        m_influence[i] = m_moving[i] ? 1 : m_elastic[i] && weights[i] > 0 ? std::min(weights[i], 1.) : 0;
        if (m_influence[i] > Least) active.push_back(i);
    }
    // What an earlier call put aside and nobody has put back yet is still due.
    std::vector<int> before, left;
    // The set operations need sorted lists, which `active` is because i rises. With 2, 5, 7 active
    // before and 5, 8 now, 2 and 7 are left to be put back.
    std::set_union(m_activeIds.begin(), m_activeIds.end(), m_deactivatedIds.begin(), m_deactivatedIds.end(),
                   std::back_inserter(before));
    std::set_difference(before.begin(), before.end(), active.begin(), active.end(), std::back_inserter(left));
    m_deactivatedIds.swap(left);
    m_activeIds.swap(active);
    return true;
}

void xLocalizedMeshDeformation::SetCompressionBulge(double amount, double scale) {
    // Either factor at 0 turns the bulge off. A negative amount pushes against the normals.
    m_bulgeAmount = std::isfinite(amount) ? amount : 0;
    m_bulgeScale = std::isfinite(scale) && scale > 0 ? scale : 0;
}

double xLocalizedMeshDeformation::ComputeVolumetricOffsetLimit() const {
    const double limit = 1.5 * m_meanEdgeLength;
    // The limit must stay positive, since it serves as both bounds of a clamp, once negated. A
    // mean edge of 2 gives 3.
    return std::isfinite(limit) && limit > Nothing ? limit : 1e-6;
}

bool xLocalizedMeshDeformation::DeformWithInfluencePreview(const Points& targets, Points& output) {
    // `targets` must have one entry for each of m_movingIds, in that order.
    Points moving;
    for (const int id : m_movingIds) moving.push_back(m_rest[id]);
    const rigid_motion motion = rigid_motion::fit(moving, targets);
    if (!m_previewPrimed || output.size() != m_rest.size()) output = m_rest;
    m_previewPrimed = true;
    for (const int id : m_deactivatedIds) output[id] = m_current[id] = m_rest[id];
    m_deactivatedIds.clear();

    const double limit = ComputeVolumetricOffsetLimit(), bulge = m_bulgeAmount * m_bulgeScale;
    ml::alg::parallel_for(static_cast<long>(m_activeIds.size()), [&](long k) {
        const int id = m_activeIds[k];
        // The fade is 0 at weights 0 and 1 and peaks at 0.5 in the middle. Squared that is 0.25,
        // so a bulge of 4 pushes such a point by 1, if the limit allows it.
        const double weight = m_influence[id], fade = 2 * weight * (1 - weight);
        const rigid_motion part = motion.part(weight);
        Vector3d p = part(ml::to_vector(m_rest[id]));
        if (!p.allFinite()) p = ml::to_vector(m_rest[id]);
        const Vector3d pushed =
            p + std::clamp(fade * fade * bulge, -limit, limit) * (part.real * ml::to_vector(m_normals[id]));
        output[id] = m_current[id] = ml::to_point(pushed.allFinite() ? pushed : p);
    });
    // The rigid fit meets the targets only as well as it can, so the moving points are set onto
    // them exactly at the end.
    for (std::size_t k = 0; k < targets.size(); ++k) output[m_movingIds[k]] = m_current[m_movingIds[k]] = targets[k];
    return true;
}
