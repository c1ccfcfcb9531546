#include "VexelCAD/library/curves/registration/icp_iteration.h"

#include <vtkMath.h>

#include <numeric>

#include "VexelCAD/library/curves/points/best.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr long Grain = 256;
constexpr float Unlimited = std::numeric_limits<float>::max();
/// What a pair counts that can hardly be right.
constexpr float Suspect = 0.01f;

vec3f MovePoint(const std::array<double, 16>& m, const vec3f& p) {
    return vec3f(vec3d(m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3], m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
                       m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11]));
}

/// Normals turn with the inverse transpose, which the cofactors are but for a factor.
vec3f MoveNormal(const std::array<double, 16>& m, const vec3f& n) {
    const vec3d x(m[0], m[1], m[2]), y(m[4], m[5], m[6]), z(m[8], m[9], m[10]);
    const vec3d yz = cross(y, z), zx = cross(z, x), xy = cross(x, y), v(n);
    const double side = dot(x, yz) < 0 ? -1 : 1;
    return vec3f(normalized(vec3d(dot(yz, v), dot(zx, v), dot(xy, v)) * side));
}

}  // namespace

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
    m_spacing = distance(bounds.min, bounds.max) / std::sqrt(static_cast<float>(m_target.size()));
    m_ids.resize(m_count);
    for (std::size_t i = 0; i < m_count; ++i) m_ids[i] = static_cast<int>(i * stride);
    for (const int id : m_ids) {
        m_points.push_back(m_source[id]);
        m_normals.push_back(m_sourceNormals[id]);
    }
    m_goals.resize(m_count);
    m_pairs.resize(m_count, -1);
    m_distances.resize(m_count);
    m_weights.resize(m_count);
    m_badness.resize(m_count);
    m_isFar.resize(m_count);
}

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
    for (std::size_t i = 0; i < m_count; ++i)
        std::swap(m_order[i], m_order[std::uniform_int_distribution<std::size_t>(i, m_order.size() - 1)(m_random)]);
    ml::alg::parallel_for(static_cast<long>(m_count), [&](long i) {
        m_ids[i] = m_order[i];
        m_points[i] = MovePoint(m_matrix, m_source[m_ids[i]]);
        m_normals[i] = MoveNormal(m_matrix, m_sourceNormals[m_ids[i]]);
    });
}

int xIterativeClosestPointTransform::Iteration::BestOfNearest(const vec3f& point, const vec3f& normal) const {
    const auto& tree = *m_self.m_tree;
    const auto nearest = tree.closest(point);
    const std::size_t wanted = std::min<std::size_t>(m_self.NumberOfKdTreeResults, m_target.size());
    if (!nearest) return -1;
    std::vector<int> ids;
    for (float radius = std::sqrt(nearest.distance2) + m_spacing; ids.size() < wanted && radius < Unlimited / 2;
         radius *= 2)
        ids = tree.within(point, radius);
    if (ids.size() < wanted) return nearest.id;
    const auto isNearer = [&](int a, int b) { return distance2(m_target[a], point) < distance2(m_target[b], point); };
    std::partial_sort(ids.begin(), ids.begin() + static_cast<long>(wanted), ids.end(), isNearer);
    return *std::max_element(ids.begin(), ids.begin() + static_cast<long>(wanted), [&](int a, int b) {
        return dot(m_targetNormals[a], normal) < dot(m_targetNormals[b], normal);
    });
}

/// The point of the last time tells how far to look at most.
int xIterativeClosestPointTransform::Iteration::Nearest(const vec3f& point, int last) const {
    if (last < 0 || !std::isfinite(length2(point))) return m_self.m_tree->closest(point).id;
    const auto nearer = m_self.m_tree->closest(point, distance2(point, m_target[last]));
    return nearer ? nearer.id : last;
}

/// The nearest place on the triangles around a target point: between points of two scans that never coincide.
vec3f xIterativeClosestPointTransform::Iteration::OnSurface(const vec3f& point, int nearest) const {
    vec3f best = m_target[nearest];
    if (m_triangles.empty()) return best;
    for (const int triangle : (*m_around)[nearest]) {
        const auto& [a, b, c] = m_triangles[triangle];
        const vec3f place = ml::geom::closest_point_on_triangle(point, m_target[a], m_target[b], m_target[c]).point;
        if (distance2(place, point) < distance2(best, point)) best = place;
    }
    return best;
}

void xIterativeClosestPointTransform::Iteration::FindPairs() {
    ml::alg::parallel_for(
        static_cast<long>(m_count),
        [&](long i) {
            m_pairs[i] = m_self.NumberOfKdTreeResults > 1 ? BestOfNearest(m_points[i], m_normals[i])
                                                          : Nearest(m_points[i], m_pairs[i]);
            // A point without defined coordinates has no partner.
            m_goals[i] = m_pairs[i] < 0 ? m_points[i] : OnSurface(m_points[i], m_pairs[i]);
            m_distances[i] = m_pairs[i] < 0 ? Unlimited : distance(m_points[i], m_goals[i]);
        },
        Grain);
}

double xIterativeClosestPointTransform::Iteration::PartBelow(float distance) const {
    return static_cast<double>(
               std::count_if(m_distances.begin(), m_distances.end(), [&](float d) { return d < distance; })) /
           static_cast<double>(m_count);
}

float xIterativeClosestPointTransform::Iteration::WeightByNormals(std::size_t i, float relative, bool mostAreNear) {
    constexpr float Least = 0.05f, Nearly1 = 0.9999999f;
    const float agreement = std::clamp(dot(m_targetNormals[m_pairs[i]], m_normals[i]), -Nearly1, Nearly1);
    float weight = std::max(Least, 1 - std::acos(agreement) / static_cast<float>(M_PI));
    const int done = m_self.NumberOfIterations;
    if (m_distances[i] > m_self.DistanceLimit) {
        if (mostAreNear) {
            weight *= Suspect;
            m_isFar[i] = true;
        } else if (done <= 9 && done < 0.2 * m_self.MaximumNumberOfIterations &&
                   m_self.MeanDistance > 2 * m_self.MaximumMeanDistance) {
            // At first, distant pairs are what pulls the surfaces together.
            weight = std::min(weight + 0.5f, 1.f);
            m_isFar[i] = true;
        }
    }
    relative = std::max(relative, Least);
    m_badness[i] = 1 - std::min(weight + relative, 1 - relative);
    return relative * weight;
}

void xIterativeClosestPointTransform::Iteration::WeighPairs() {
    float farthest = 0;
    for (std::size_t i = 0; i < m_count; ++i)
        if (m_pairs[i] >= 0) farthest = std::max(farthest, m_distances[i]);
    const bool mostAreNear = PartBelow(m_self.DistanceLimit) > 0.5;
    std::fill(m_isFar.begin(), m_isFar.end(), 0);
    for (std::size_t i = 0; i < m_count; ++i) {
        m_weights[i] = 0;
        m_badness[i] = Unlimited;
        if (m_pairs[i] < 0) continue;
        const float relative = farthest > 0 ? m_distances[i] / farthest : 0;
        m_badness[i] = relative;
        float weight = 1;
        // When all pairs have met, distances tell nothing.
        if (farthest > 0) switch (m_self.WeightComputationMode) {
                case 1:
                    weight = relative;
                    break;
                case 2:
                    weight = 1 - relative;
                    break;
                case 3:
                    weight = WeightByNormals(i, relative, mostAreNear);
                    break;
                default:
                    break;
            }
        m_weights[i] = weight * m_self.SourceWeights[m_ids[i]] * m_self.TargetWeights[m_pairs[i]];
    }
    DropOutliers();
}

void xIterativeClosestPointTransform::Iteration::DropOutliers() {
    const std::size_t worst = std::min(
        m_count, static_cast<std::size_t>(std::ceil(std::max(0.f, m_self.PercentageOfOutliers) * float(m_count))));
    if (worst > 0) {
        std::vector<int> order(m_count);
        std::iota(order.begin(), order.end(), 0);
        const auto isWorse = [&](int a, int b) {
            return m_badness[a] != m_badness[b] ? m_badness[a] > m_badness[b] : a < b;
        };
        std::nth_element(order.begin(), order.begin() + static_cast<long>(worst) - 1, order.end(), isWorse);
        for (std::size_t i = 0; i < worst; ++i) m_weights[order[i]] = 0;
    }
    const auto doubt = [&](float limit) {
        for (std::size_t i = 0; i < m_count; ++i) {
            if (m_isFar[i] || !(m_distances[i] > limit)) continue;
            m_weights[i] *= Suspect;
            m_isFar[i] = true;
        }
    };
    if (m_self.DistanceLimit < Unlimited) doubt(m_self.DistanceLimit);
    const bool isLate = 2 * m_self.MaximumMeanDistance >= m_self.MeanDistance ||
                        m_self.NumberOfIterations > 0.9 * m_self.MaximumNumberOfIterations;
    if (!isLate) return;
    for (const float limit : {0.5f, 1.f, 2.f, 3.f})
        if (PartBelow(limit) > 0.5) return doubt(limit);
}

bool xIterativeClosestPointTransform::Iteration::Apply(const std::optional<std::array<double, 16>>& step) {
    if (!step) return false;
    m_step = *step;
    const auto before = m_matrix;
    vtkMatrix4x4::Multiply4x4(m_step.data(), before.data(), m_matrix.data());
    // Not all points may have gone to one place.
    const auto& m = m_matrix;
    const double volume = vtkMath::Determinant3x3(m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]);
    return std::abs(volume) > 1e-9 && std::isfinite(volume);
}

bool xIterativeClosestPointTransform::Iteration::Fit() {
    xLandmarkTransform* const fit = m_self.LandmarkTransform;
    return Apply(
        ml::registration::fit_landmarks(m_points, m_goals, m_weights, fit->GetFreedom(), fit->GetUseJacobiSVD() == 1));
}

double xIterativeClosestPointTransform::Iteration::MeanGap2() const {
    double sum = 0, weight = 0;
    for (std::size_t i = 0; i < m_count; ++i) {
        if (m_weights[i] == 0) continue;
        sum += m_weights[i] * static_cast<double>(m_distances[i]) * m_distances[i];
        weight += m_weights[i];
    }
    return weight > 0 ? sum / weight : std::numeric_limits<double>::max();
}

void xIterativeClosestPointTransform::Iteration::Polish() {
    constexpr int Steps = 30;
    constexpr double Enough = 1e-4;
    if (m_triangles.empty() || m_self.LandmarkTransform->GetFreedom() != ml::registration::freedom::rigid) return;
    auto best = m_matrix;
    double least = std::numeric_limits<double>::max();
    std::vector<vec3f> normals(m_count);
    for (int step = 0; step < Steps; ++step) {
        Move();
        FindPairs();
        WeighPairs();
        const double gap = MeanGap2(), gain = least - gap;
        if (!(gain > 0)) break;
        least = gap;
        best = m_matrix;
        if (gain < Enough * gap) break;
        for (std::size_t i = 0; i < m_count; ++i) normals[i] = m_pairs[i] < 0 ? vec3f() : m_targetNormals[m_pairs[i]];
        if (!Apply(ml::registration::fit_planes(m_points, m_goals, normals, m_weights))) break;
    }
    m_matrix = best;
}

float xIterativeClosestPointTransform::Iteration::Move() {
    const bool squares = m_self.MeanDistanceMode == 0;
    const double sum = ml::alg::sum_of<double>(static_cast<long>(m_count), [&](long i) {
        const vec3f before = m_points[i];
        m_points[i] = MovePoint(m_step, before);
        m_normals[i] = MoveNormal(m_step, m_normals[i]);
        const double d2 = m_pairs[i] < 0 ? 0 : distance2(before, m_points[i]);
        return squares ? d2 : std::sqrt(d2);
    });
    const double mean = sum / static_cast<double>(m_count);
    return static_cast<float>(squares ? std::sqrt(mean) : mean);
}

Status xIterativeClosestPointTransform::Register() {
    const std::size_t sources = PointsOf(Source).size(), targets = PointsOf(Target).size();
    if (sources == 0) return Fail(Failure::Kind::BadInput, "Can't execute with NULL or empty input");
    if (targets == 0) return Fail(Failure::Kind::BadInput, "Can't execute with NULL or empty target");
    ComputeNormals(Source);
    ComputeNormals(Target);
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
        if (++NumberOfIterations >= MaximumNumberOfIterations) break;
        const float moved = run.Move();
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

void xIterativeClosestPointTransform::ComputeError() {
    const auto source = PointsOf(Source), target = PointsOf(Target);
    const auto sourceNormals = NormalsOf(Source), targetNormals = NormalsOf(Target);
    const long most = std::max(1, MaximumNumberOfLandmarksForErrorComputation);
    const long stride = std::max(1L, static_cast<long>(source.size()) / most);
    std::array<double, 16> matrix;
    std::copy_n(Matrix->GetData(), 16, matrix.begin());
    struct Sample {
        float distance = Unlimited, error = 0, weight = 1;
    };
    std::vector<Sample> samples((source.size() + stride - 1) / stride);
    ml::alg::parallel_for(
        static_cast<long>(samples.size()),
        [&](long i) {
            const auto nearest = m_tree->closest(MovePoint(matrix, source[i * stride]));
            if (!nearest) return;
            Sample& s = samples[i];
            s.distance = std::sqrt(nearest.distance2);
            s.error = ErrorComputationMode == 0 ? nearest.distance2 : s.distance;
            if (ErrorComputationMode != 2) return;
            const float agreement = dot(targetNormals[nearest.id], MoveNormal(matrix, sourceNormals[i * stride]));
            const float angle = std::acos(std::clamp(agreement, -0.9999999f, 0.9999999f));
            s.error = (s.distance + angle / static_cast<float>(M_PI)) / 2;
            s.weight = SourceWeights[i * stride] * TargetWeights[nearest.id];
        },
        Grain);
    std::sort(samples.begin(), samples.end(), [](const Sample& a, const Sample& b) { return a.distance < b.distance; });
    // The farthest one never counts, unless there is no other.
    const double outliers = std::ceil(PercentageOfOutliersForErrorComputation * static_cast<float>(samples.size())) + 1;
    samples.resize(static_cast<std::size_t>(std::max(1., static_cast<double>(samples.size()) - outliers)));
    double errors = 0, weights = 0, distances = 0;
    for (const Sample& s : samples) {
        errors += s.error * s.weight;
        weights += s.weight;
        distances += s.distance;
    }
    const double mean = weights > 0 ? errors / weights : Unlimited;
    FinalError = static_cast<float>(ErrorComputationMode == 0 ? std::sqrt(mean) : mean);
    FinalDistanceError = static_cast<float>(distances / static_cast<double>(samples.size()));
}
