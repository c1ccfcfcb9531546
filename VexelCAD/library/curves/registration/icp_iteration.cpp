/*
 * Registers one surface onto another by repeating three steps: pair each landmark with a place on
 * the target, weigh the pairs, and fit a transform to them. Fit multiplies its step into the whole
 * matrix at once, while the landmarks follow only in Move or when they are placed anew from the
 * source. After the loop, Polish refines a rigid result by point-to-plane steps and keeps the best
 * matrix it has measured. Register drives this order and copies the matrix out only on success.
 */
#include "VexelCAD/library/curves/registration/icp_iteration.h"

#include <vtkMath.h>

#include <numeric>

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/curves/registration/move.h"

using ml::vec3d;
using ml::vec3f;
using ml::registration::MoveNormal;
using ml::registration::MovePoint;

namespace {

constexpr long Grain = 256;
/// For work so light that waiting for other threads would cost more.
constexpr long LightGrain = 32768;
constexpr float Unlimited = std::numeric_limits<float>::max();

}  // namespace

// Reads the normals, the search tree and the target's mesh from the settings, so Register computes
// the normals and prepares the target before it makes a run. The source must not be empty.
xIterativeClosestPointTransform::Iteration::Iteration(xIterativeClosestPointTransform& settings)
    : m_self(settings),
      m_source(PointsOf(settings.Source)),
      m_target(PointsOf(settings.Target)),
      m_sourceNormals(NormalsOf(settings.Source)),
      m_targetNormals(NormalsOf(settings.Target)),
      m_around(settings.m_mesh->point_poly_connectivity()),
      m_triangles(settings.m_mesh->Triangles()) {
    const std::size_t most = static_cast<std::size_t>(std::max(1, m_self.MaximumNumberOfLandmarks));
    const std::size_t stride = std::max<std::size_t>(1, m_source.size() / most);
    m_count = (m_source.size() + stride - 1) / stride;
    const auto& bounds = m_self.m_tree->bounds();
    // For points spread over a surface: 10000 of them on a diagonal of 100 give a spacing of 100 /
    // 100 = 1.
    m_spacing = distance(bounds.min, bounds.max) / std::sqrt(static_cast<float>(m_target.size()));
    m_ids.resize(m_count);
    for (std::size_t i = 0; i < m_count; ++i) m_ids[i] = static_cast<int>(i * stride);
    for (const int id : m_ids) {
        m_points.push_back(m_source[id]);
        m_normals.push_back(m_sourceNormals[id]);
    }
    m_goals.resize(m_count);
    // The -1 means no partner yet and makes Nearest search without a limit the first time.
    m_pairs.resize(m_count, -1);
    m_known.resize(m_count);
    m_searches.resize(m_count);
    if (CanPolish()) m_tolerance = 0.3f * m_spacing;  // that makes up for it
    m_distances.resize(m_count);
    m_weights.resize(m_count);
    m_badness.resize(m_count);
    m_isFar.resize(m_count);
}

// Writes the shift into the last column of the row-major matrix, entries 3, 7 and 11. It replaces
// what is there, so it belongs before the first fit. Normals stay, as a shift doesn't turn them.
void xIterativeClosestPointTransform::Iteration::MatchCentroids() {
    const auto center = [](std::span<const vec3f> all) {
        return ml::alg::sum_of<vec3d>(static_cast<long>(all.size()), [&](long i) { return vec3d(all[i]); }) /
               static_cast<double>(all.size());
    };
    const vec3d way = center(m_target) - center(m_source);
    for (int axis = 0; axis < 3; ++axis) m_matrix[4 * axis + 3] = way[axis];
    for (vec3f& p : m_points) p = MovePoint(m_matrix, p);
}

void xIterativeClosestPointTransform::Iteration::DrawLandmarks() {
    if (m_order.empty()) {
        m_order.resize(m_source.size());
        std::iota(m_order.begin(), m_order.end(), 0);
    }
    // A shuffle that stops after m_count swaps. The order remains a permutation from call to call,
    // so no source point is drawn twice in one round.
    for (std::size_t i = 0; i < m_count; ++i)
        std::swap(m_order[i], m_order[std::uniform_int_distribution<std::size_t>(i, m_order.size() - 1)(m_random)]);
    std::copy_n(m_order.begin(), m_count, m_ids.begin());
    PlaceLandmarks();
}

// Starts from the source points each time, so the rounding of the single steps in Move doesn't add
// up here.
void xIterativeClosestPointTransform::Iteration::PlaceLandmarks() {
    ml::alg::parallel_for(
        static_cast<long>(m_count),
        [&](long i) {
            m_points[i] = MovePoint(m_matrix, m_source[m_ids[i]]);
            m_normals[i] = MoveNormal(m_matrix, m_sourceNormals[m_ids[i]]);
        },
        LightGrain);
}

int xIterativeClosestPointTransform::Iteration::BestOfNearest(const vec3f& point, const vec3f& normal) const {
    const auto& tree = *m_self.m_tree;
    const auto nearest = tree.closest(point);
    const std::size_t wanted = std::min<std::size_t>(m_self.NumberOfKdTreeResults, m_target.size());
    if (!nearest) return -1;
    std::vector<int> ids;
    // The radius doubles until enough points lie within it, and stops before the float range would
    // overflow. If there are still too few, the nearest one is taken.
    for (float radius = std::sqrt(nearest.distance2) + m_spacing; ids.size() < wanted && radius < Unlimited / 2;
         radius *= 2)
        ids = tree.within(point, radius);
    if (ids.size() < wanted) return nearest.id;
    const auto isNearer = [&](int a, int b) { return distance2(m_target[a], point) < distance2(m_target[b], point); };
    // Puts the wanted nearest points in front; among these the normal that agrees best decides,
    // not the distance.
    std::partial_sort(ids.begin(), ids.begin() + static_cast<long>(wanted), ids.end(), isNearer);
    return *std::max_element(ids.begin(), ids.begin() + static_cast<long>(wanted), [&](int a, int b) {
        return dot(m_targetNormals[a], normal) < dot(m_targetNormals[b], normal);
    });
}

/// The partner of the last time tells how far to look at most, and whether it is worth while: since then no other point
/// can have come nearer by more than the landmark has moved.
int xIterativeClosestPointTransform::Iteration::Nearest(std::size_t i) {
    const vec3f& point = m_points[i];
    search& before = m_searches[i];
    int partner = m_pairs[i];
    if (partner < 0 || !std::isfinite(length2(point))) {
        partner = m_self.m_tree->closest(point).id;
    } else {
        const float now = distance(point, m_target[partner]);
        // If the partner was 5 away and the landmark has since moved by 1, other points are still
        // at least 4 away, so a partner now at 4 stays. This holds for any two places, so also
        // when DrawLandmarks has put another source point here. The early return leaves `before`
        // alone, since the bound counts from the last real search.
        if (now + distance(point, before.place) <= before.distance + m_tolerance) return partner;
        if (const auto nearer = m_self.m_tree->closest(point, now * now)) partner = nearer.id;
    }
    before = {point, partner < 0 ? Unlimited : distance(point, m_target[partner])};
    return partner;
}

/// The nearest place on the triangles around a target point: between points of two scans that never coincide.
vec3f xIterativeClosestPointTransform::Iteration::OnSurface(const vec3f& point, int nearest,
                                                            surroundings& known) const {
    vec3f best = m_target[nearest];
    if (m_triangles.empty()) return best;
    // The corners are collected again only for a new partner, three in a row for each triangle;
    // the target doesn't move during a run.
    if (known.center != nearest) {
        known.center = nearest;
        known.corners.clear();
        for (const int triangle : (*m_around)[nearest])
            for (const long long id : m_triangles[triangle]) known.corners.push_back(m_target[id]);
    }
    for (std::size_t i = 0; i < known.corners.size(); i += 3) {
        const vec3f* const c = &known.corners[i];
        const vec3f place = ml::geom::closest_point_on_triangle(point, c[0], c[1], c[2]).point;
        if (distance2(place, point) < distance2(best, point)) best = place;
    }
    return best;
}

void xIterativeClosestPointTransform::Iteration::FindPairs() {
    ml::alg::parallel_for(
        static_cast<long>(m_count),
        [&](long i) {
            m_pairs[i] = m_self.NumberOfKdTreeResults > 1 ? BestOfNearest(m_points[i], m_normals[i]) : Nearest(i);
            // A point without defined coordinates has no partner.
            m_goals[i] = m_pairs[i] < 0 ? m_points[i] : OnSurface(m_points[i], m_pairs[i], m_known[i]);
            m_distances[i] = m_pairs[i] < 0 ? Unlimited : distance(m_points[i], m_goals[i]);
        },
        Grain);
}

// The new step goes on the left, so it acts after everything before it. The matrix has already
// changed when the check fails: Register then gives up, and Polish goes back to its best one.
bool xIterativeClosestPointTransform::Iteration::Apply(const std::optional<std::array<double, 16>>& step) {
    if (!step) return false;
    m_step = *step;
    const auto before = m_matrix;
    vtkMatrix4x4::Multiply4x4(m_step.data(), before.data(), m_matrix.data());
    // Not all points may have gone to one place.
    const auto& m = m_matrix;
    const double volume = vtkMath::Determinant3x3(m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]);
    // The determinant is the factor by which volumes grow. A uniform scale of 0.01 gives 1e-6 and
    // passes, one of 0.0001 gives 1e-12 and fails.
    return std::abs(volume) > 1e-9 && std::isfinite(volume);
}

bool xIterativeClosestPointTransform::Iteration::Fit() {
    xLandmarkTransform* const fit = m_self.LandmarkTransform;
    return Apply(
        ml::registration::fit_landmarks(m_points, m_goals, m_weights, fit->GetFreedom(), fit->GetUseJacobiSVD() == 1));
}

// The steps by planes are rigid, so they can't continue a fit that may also scale.
bool xIterativeClosestPointTransform::Iteration::CanPolish() const {
    return !m_triangles.empty() && m_self.LandmarkTransform->GetFreedom() == ml::registration::freedom::rigid;
}

void xIterativeClosestPointTransform::Iteration::Polish() {
    const int steps = std::min(30, m_self.NumberOfIterations - 1);  // one iteration is one step
    constexpr double Enough = 1e-4;
    if (!CanPolish()) return;
    auto best = m_matrix;
    double least = std::numeric_limits<double>::max();
    std::vector<vec3f> normals(m_count);
    // The gaps are compared from step to step, so from here on partners must be the nearest ones.
    m_tolerance = 0;
    for (int step = 0; step < steps; ++step) {
        PlaceLandmarks();
        FindPairs();
        WeighPairs();
        const double gap = MeanGap2(), gain = least - gap;
        // Each pass first measures the matrix of the pass before. The first one always has a gain
        // over the largest double unless the gap is undefined or as large; a later one that brings
        // the surfaces no closer ends the loop.
        if (!(gain > 0)) break;
        least = gap;
        best = m_matrix;
        if (gain < Enough * gap) break;
        // A zero normal makes a landmark without a partner add nothing to the equations.
        for (std::size_t i = 0; i < m_count; ++i) normals[i] = m_pairs[i] < 0 ? vec3f() : m_targetNormals[m_pairs[i]];
        if (!Apply(ml::registration::fit_planes(m_points, m_goals, normals, m_weights))) break;
    }
    // Drops a last step that made things worse or was made but never measured.
    m_matrix = best;
}

float xIterativeClosestPointTransform::Iteration::Move() {
    const bool squares = m_self.MeanDistanceMode == 0;
    double sum = 0;
    for (std::size_t i = 0; i < m_count; ++i) {
        const vec3f before = m_points[i];
        m_points[i] = MovePoint(m_step, before);
        m_normals[i] = MoveNormal(m_step, m_normals[i]);
        // A landmark without a partner counts as unmoved but still counts in the mean.
        const double d2 = m_pairs[i] < 0 ? 0 : distance2(before, m_points[i]);
        sum += squares ? d2 : std::sqrt(d2);
    }
    const double mean = sum / static_cast<double>(m_count);
    return static_cast<float>(squares ? std::sqrt(mean) : mean);
}

Status xIterativeClosestPointTransform::Register() {
    const std::size_t sources = PointsOf(Source).size(), targets = PointsOf(Target).size();
    if (sources == 0) return Fail(Failure::Kind::BadInput, "Can't execute with NULL or empty input");
    if (targets == 0) return Fail(Failure::Kind::BadInput, "Can't execute with NULL or empty target");
    ComputeNormals(Source);
    ComputeNormals(Target);
    // Weights that don't match the number of points are replaced by equal ones.
    if (SourceWeights.size() != sources) SourceWeights.assign(sources, 1);
    if (TargetWeights.size() != targets) TargetWeights.assign(targets, 1);
    PrepareTarget();

    Iteration run(*this);
    if (StartByMatchingCentroids) run.MatchCentroids();
    MeanDistance = Unlimited;
    for (NumberOfIterations = 0;;) {
        if (RandomizeLandmarks == 1) run.DrawLandmarks();
        run.FindPairs();
        run.WeighPairs();
        if (!run.Fit()) return Fail(Failure::Kind::NoResult, "The surfaces can't be registered");
        // Tested after the fit, so at least one fit is made even for a limit of 0. On leaving here
        // the landmarks lag one step behind the matrix, and Polish places them anew.
        if (++NumberOfIterations >= MaximumNumberOfIterations) break;
        const float moved = run.Move();
        // Without this check the loop runs to its maximum and MeanDistance stays unlimited.
        if (!CheckMeanDistance) continue;
        MeanDistance = moved;
        if (MaximumMeanDistance >= MeanDistance) break;
    }
    run.Polish();
    if (DistanceLimit < Unlimited && run.PartBelow(DistanceLimit) == 0)
        return Fail(Failure::Kind::NoResult, "The surfaces don't come near each other");
    Matrix->DeepCopy(run.Matrix().data());
    return {};
}
