/*
 * Smooths or sharpens the voxels by running a VTK image filter on m_image. The public methods set
 * up the kernel and hand Filter a callback; Filter runs the filter, checks the outcome and only
 * then lets the callback overwrite m_voxels. VTK writes into a buffer of its own, so until that
 * moment the volume is unchanged.
 */
#include <vtkCommand.h>
#include <vtkImageData.h>
#include <vtkImageGaussianSmooth.h>
#include <vtkImageMedian3D.h>
#include <vtkNew.h>

#include <algorithm>
#include <limits>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VtkMessages.h"

namespace {

/// Passes a filter's progress on, and the wish to stop to the filter.
class JobObserver : public vtkCommand {
public:
    static JobObserver* New() { return new JobObserver; }
    void Execute(vtkObject* caller, unsigned long, void* progress) override {
        Watched->Report(*static_cast<double*>(progress));
        // The cast holds because Filter attaches this observer to image algorithms only.
        if (Watched->IsCancelled()) static_cast<vtkAlgorithm*>(caller)->SetAbortExecute(1);
    }
    Job* Watched = nullptr;
};

}  // namespace

Status TRawData::Filter(vtkImageAlgorithm& filter, Job& job, const std::function<void(const short*)>& store) {
    vtkNew<JobObserver> observer;
    observer->Watched = &job;
    filter.AddObserver(vtkCommand::ProgressEvent, observer);
    filter.SetInputData(m_image);
    VtkGuard guard;
    bool memory = true;
    try {
        filter.Update();
    } catch (const std::bad_alloc&) {
        memory = false;
    }
    // An aborted filter returns from Update like a finished one, perhaps with output of the right
    // size but incomplete values, so this comes before the size check.
    if (job.IsCancelled()) return Cancelled();
    const vtkImageData* output = filter.GetOutput();
    if (!memory || guard.Failed() ||
        const_cast<vtkImageData*>(output)->GetNumberOfPoints() != vtkIdType(VoxelCount())) {
        return Fail(Failure::Kind::Internal, "Not enough memory for filtering.");
    }
    store(static_cast<const short*>(filter.GetOutput()->GetScalarPointer()));
    // The callback wrote straight into m_voxels, which VTK can't notice by itself.
    m_image->Modified();
    emit VoxelsChanged();
    return {};
}

Status TRawData::MedianFilter(int kernel, Job& job) {
    vtkNew<vtkImageMedian3D> filter;
    filter->SetKernelSize(kernel, kernel, kernel);
    return Filter(*filter, job, [&](const short* median) { std::copy_n(median, VoxelCount(), m_voxels.get()); });
}

Status TRawData::SharpenFilter(double amount, Job& job) {
    vtkNew<vtkImageMedian3D> filter;
    filter->SetKernelSize(3, 3, 3);
    return Filter(*filter, job, [&](const short* median) {
        for (std::size_t i = 0; i < VoxelCount(); ++i) {
            // Moves a voxel away from its local median: 1000 over a median of 900 with amount 0.5
            // becomes 1050. The clamp below keeps strong edges from leaving the range of a short.
            const double value = m_voxels[i] + amount * (m_voxels[i] - median[i]);
            m_voxels[i] = static_cast<short>(std::clamp(value, -32768.0, 32767.0));
        }
    });
}

Status TRawData::NoiseReduction(double sigma, Job& job) {
    vtkNew<vtkImageGaussianSmooth> filter;
    filter->SetStandardDeviations(sigma, sigma, sigma);
    return Filter(*filter, job, [&](const short* smooth) { std::copy_n(smooth, VoxelCount(), m_voxels.get()); });
}
