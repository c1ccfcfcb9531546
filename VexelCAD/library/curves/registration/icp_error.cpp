/*
 * Measures how well the finished matrix fits, on evenly spaced source points. Each sample is moved
 * by the matrix and paired with its nearest target point in parallel, writing only its own entry.
 * The samples are then sorted by distance, the farthest are dropped, and the rest are averaged
 * into FinalError and FinalDistanceError.
 */
#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::registration::MoveNormal;
using ml::registration::MovePoint;

void xIterativeClosestPointTransform::ComputeError() {
    const auto source = PointsOf(Source), target = PointsOf(Target);
    const auto sourceNormals = NormalsOf(Source), targetNormals = NormalsOf(Target);
    const long most = std::max(1, MaximumNumberOfLandmarksForErrorComputation);
    const long stride = std::max(1L, static_cast<long>(source.size()) / most);
    std::array<double, 16> matrix;
    std::copy_n(Matrix->GetData(), 16, matrix.begin());
    constexpr float Unlimited = std::numeric_limits<float>::max();
    struct Sample {
        // A sample that finds no partner keeps this distance and so sorts to the far end, where
        // outliers are cut.
        float distance = Unlimited, error = 0, weight = 1;
    };
    // Rounded up to count the last, partial stride: 1000 points with a stride of 3 give 334
    // samples, the last at point 999.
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
            // Rounding can push the product of two unit normals just past 1, where acos is
            // undefined.
            const float angle = std::acos(std::clamp(agreement, -0.9999999f, 0.9999999f));
            s.error = (s.distance + angle / static_cast<float>(M_PI)) / 2;
            s.weight = SourceWeights[i * stride] * TargetWeights[nearest.id];
        },
        256);
    std::sort(samples.begin(), samples.end(), [](const Sample& a, const Sample& b) { return a.distance < b.distance; });
    // The farthest one never counts, unless there is no other.
    const double outliers = std::ceil(PercentageOfOutliersForErrorComputation * static_cast<float>(samples.size())) + 1;
    // With 10 samples and a part of 0.25, ceil(2.5) + 1 = 4 are dropped and 6 stay. At least one
    // stays, so the mean distance never divides by 0.
    samples.resize(static_cast<std::size_t>(std::max(1., static_cast<double>(samples.size()) - outliers)));
    double errors = 0, weights = 0, distances = 0;
    for (const Sample& s : samples) {
        errors += s.error * s.weight;
        weights += s.weight;
        distances += s.distance;
    }
    const double mean = weights > 0 ? errors / weights : Unlimited;
    // Mode 0 summed squared distances, so it takes the root: 3 and 4 give about 3.54, where mode 1
    // gives 3.5.
    FinalError = static_cast<float>(ErrorComputationMode == 0 ? std::sqrt(mean) : mean);
    FinalDistanceError = static_cast<float>(distances / static_cast<double>(samples.size()));
}
