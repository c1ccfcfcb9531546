#pragma once

#include <vtkImplicitModeller.h>

#include <functional>
#include <optional>

#include "foundation/Result.h"

class Job;
class xPolyData;

/// Makes a volume of distances to a mesh of triangles. Voxels without a triangle nearer than the maximum distance hold
/// the cap value. Signed distances are negative inside; an open mesh then counts as closed by flat lids. Takes the
/// size and place of the volume from the settings of its base, or fills a volume that the caller has laid out.
class xDistanceMap : public vtkImplicitModeller {
public:
    /// Gives a voxel its new value. Arguments: the areas that belong to the three corners of the nearest triangle and
    /// their sum, the triangle's point ids, the voxel's value, and the voxel's weight to set. Called from many threads.
    using WeightFunction = std::function<double(float, float, float, float, long long*, double, float&)>;
    /// Hears the distances before the weights change them.
    using StartFunction = std::function<void(vtkImageData*)>;

    static xDistanceMap* New();
    vtkTypeMacro(xDistanceMap, vtkImplicitModeller);

    /// Fills this image, which keeps its size and type, in place of the output. It must outlive the update.
    void SetAllocatedOutput(vtkImageData* image, double maximumDistance);
    /// Of the output's size: only voxels from 129 up get distances.
    void SetMaskImage(vtkImageData* mask) { m_mask = mask; }
    virtual void SetUseSignedDistance(int use);
    virtual void SetUseProgress(int use);
    /// Hears the progress and can cancel, besides the filter's own events and AbortExecute.
    void SetJob(Job* job) { m_job = job; }

    /// How the last update ended. A cancelled one leaves only the cap value behind; Modified() lets it run again.
    const Status& GetStatus() const { return m_status; }

    WeightFunction m_weightFunction;
    StartFunction m_startFunction;

    /// Tells inside from outside by the mesh's normals, not by what the mesh encloses.
    static bool sSignedByEvaluatingNormals;
    /// Measures only the voxels on both sides of the border of what the mesh encloses, in place of the mask image.
    static bool sDilateErodeMask;

    /// Makes the voxels behind the mesh's normals negative and all others positive. `closest` names the triangle
    /// nearest to each voxel, or -1; `increments` are the steps of that table along the axes.
    static void EvaluateNormals(xPolyData* mesh, vtkImageData* volume, const int* closest, const int* increments);
    /// Varies the distances along the surface: by the function, or by the mesh's float point data "Weights", one for
    /// each point, then the offset and the shape of its transition. Smooths the change; without `start` it is the
    /// function that sets how much.
    static void EvaluateWeights(xPolyData* mesh, vtkImageData* volume, const int* closest, const int* increments,
                                const WeightFunction& function, const StartFunction& start);

protected:
    xDistanceMap() = default;
    ~xDistanceMap() override = default;
    int RequestData(vtkInformation* request, vtkInformationVector** input, vtkInformationVector* output) override;

private:
    void Append(vtkDataSet* input);
    bool Measure(xPolyData* mesh, vtkImageData* target, double reach, int* closest);
    bool GoOn(double fraction);

    int m_useSignedDistance = 0;
    int m_useProgress = 0;
    std::optional<double> m_allocatedMaximum;
    vtkImageData* m_allocated = nullptr;
    vtkImageData* m_mask = nullptr;
    Job* m_job = nullptr;
    Status m_status;
};
