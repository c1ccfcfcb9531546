#pragma once

#include <vtkLinearTransform.h>
#include <vtkPolyData.h>

#include <memory>
#include <vector>

#include "VexelCAD/library/curves/registration/xLandmarkTransform.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

/// Moves one surface onto another by pairing points of the source with the nearest ones of the target, again and again.
/// It is computed by Update(), or when somebody asks for the matrix. Look at GetStatus() before using it: after a
/// failure the matrix is that of before, and the errors are the largest number. Which transforms it may choose is
/// set on GetLandmarkTransform(): similarity, unless told otherwise.
class xIterativeClosestPointTransform : public vtkLinearTransform {
public:
    static xIterativeClosestPointTransform* New();
    vtkTypeMacro(xIterativeClosestPointTransform, vtkLinearTransform);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    /// Both need float points. They get point normals when they have none.
    void SetSource(vtkPolyData* source);
    void SetTarget(vtkPolyData* target);
    virtual vtkPolyData* GetSource() { return Source; }
    virtual vtkPolyData* GetTarget() { return Target; }
    void ReleaseSource() { Source = nullptr; }
    void ReleaseTarget() { Target = nullptr; }
    /// One for each point; otherwise all are 1. Call Modified() after a change.
    void SetSourceWeights(std::vector<float> weights) { SourceWeights = std::move(weights); }
    void SetTargetWeights(std::vector<float> weights) { TargetWeights = std::move(weights); }
    void ClearWeights();

    vtkSetMacro(MaximumNumberOfIterations, int);
    vtkGetMacro(MaximumNumberOfIterations, int);
    /// Above 1: of that many nearest points the one whose normal agrees best is taken.
    virtual void SetNumberOfKdTreeResults(int count);
    virtual int GetNumberOfKdTreeResults() { return NumberOfKdTreeResults; }
    /// Whether to stop as soon as the landmarks move less than MaximumMeanDistance.
    vtkSetMacro(CheckMeanDistance, int);
    vtkGetMacro(CheckMeanDistance, int);
    vtkBooleanMacro(CheckMeanDistance, int);
    vtkSetMacro(MaximumMeanDistance, float);
    vtkGetMacro(MaximumMeanDistance, float);
    /// 0: root of the mean square, 1: mean of the distances.
    vtkSetClampMacro(MeanDistanceMode, int, 0, 1);
    vtkGetMacro(MeanDistanceMode, int);
    const char* GetMeanDistanceModeAsString() const { return MeanDistanceMode == 0 ? "RMS" : "AbsoluteValue"; }
    /// Whether each iteration looks at other points.
    vtkSetMacro(RandomizeLandmarks, int);
    vtkGetMacro(RandomizeLandmarks, int);
    vtkBooleanMacro(RandomizeLandmarks, int);
    vtkSetMacro(StartByMatchingCentroids, int);
    vtkGetMacro(StartByMatchingCentroids, int);
    vtkBooleanMacro(StartByMatchingCentroids, int);
    /// How many of the source's points are looked at; up to twice as many, evenly spread.
    vtkSetMacro(MaximumNumberOfLandmarks, int);
    vtkGetMacro(MaximumNumberOfLandmarks, int);
    vtkSetMacro(MaximumNumberOfLandmarksForErrorComputation, int);
    vtkGetMacro(MaximumNumberOfLandmarksForErrorComputation, int);
    /// What a pair counts. 0: all alike, 1: by distance, 2: the nearest most, 3: by how the normals agree.
    vtkSetClampMacro(WeightComputationMode, int, 0, 3);
    vtkGetMacro(WeightComputationMode, int);
    /// The part of the pairs, from 0 to 1, that is left out as the worst.
    vtkSetMacro(PercentageOfOutliers, float);
    vtkGetMacro(PercentageOfOutliers, float);
    /// Pairs farther apart hardly count.
    vtkSetMacro(DistanceLimit, float);
    vtkGetMacro(DistanceLimit, float);
    /// What GetFinalError() tells. 0: root of the mean square distance, 1: mean distance, 2: mean of distance and
    /// angle between the normals, by the weights.
    vtkSetClampMacro(ErrorComputationMode, int, 0, 2);
    vtkGetMacro(ErrorComputationMode, int);
    vtkSetMacro(PercentageOfOutliersForErrorComputation, float);
    vtkGetMacro(PercentageOfOutliersForErrorComputation, float);
    virtual xLandmarkTransform* GetLandmarkTransform() { return LandmarkTransform; }

    /// Results of the last update; the errors are -1 before the first one.
    const Status& GetStatus() const { return m_status; }
    vtkGetMacro(NumberOfIterations, int);
    vtkGetMacro(MeanDistance, float);
    vtkGetMacro(FinalError, float);
    vtkGetMacro(FinalDistanceError, float);

    /// Gives a mesh point normals as floats; whether it had none.
    static bool ComputeNormals(vtkPolyData* mesh);

    vtkMTimeType GetMTime() override;
    void Inverse() override;
    vtkAbstractTransform* MakeTransform() override { return New(); }

protected:
    xIterativeClosestPointTransform() = default;
    ~xIterativeClosestPointTransform() override = default;
    void InternalUpdate() override;
    void InternalDeepCopy(vtkAbstractTransform* source) override;

private:
    class Iteration;

    Status Register();
    void ComputeError();
    void PrepareTarget();
    static std::span<const ml::vec3f> PointsOf(vtkPolyData* mesh);
    static std::span<const ml::vec3f> NormalsOf(vtkPolyData* mesh);

    vtkSmartPointer<vtkPolyData> Source, Target;
    std::vector<float> SourceWeights, TargetWeights;
    vtkNew<xLandmarkTransform> LandmarkTransform;
    vtkSmartPointer<xPolyData> m_mesh;  // the target, or a view of it as it was at m_meshTime
    vtkMTimeType m_meshTime = 0;
    std::shared_ptr<const ml::rtree::points> m_tree;
    Status m_status;

    int MaximumNumberOfIterations = 50, NumberOfIterations = 0, NumberOfKdTreeResults = 1;
    int CheckMeanDistance = 0, MeanDistanceMode = 0, ErrorComputationMode = 1, WeightComputationMode = 0;
    int MaximumNumberOfLandmarks = 2000, MaximumNumberOfLandmarksForErrorComputation = 2000;
    int StartByMatchingCentroids = 0, RandomizeLandmarks = 0;
    float MaximumMeanDistance = 0.01f, MeanDistance = std::numeric_limits<float>::max();
    float FinalError = -1, FinalDistanceError = -1;
    float PercentageOfOutliers = 0, PercentageOfOutliersForErrorComputation = 0;
    float DistanceLimit = std::numeric_limits<float>::max();
};
