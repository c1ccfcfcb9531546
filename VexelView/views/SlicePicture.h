#pragma once

#include <vtkSmartPointer.h>

#include <cstdint>
#include <vector>

#include "VexelView/views/SliceSampler.h"

class vtkActor2D;
class vtkImageData;
class vtkPoints;

/// The grey picture behind everything else in a slice view, sampled straight from the volume for each pixel of
/// the screen. It keeps the values, so that window and level change without a new cut.
class SlicePicture {
public:
    SlicePicture();
    ~SlicePicture();

    vtkActor2D* Actor() const;

    /// Samples and paints what changed since the last call. False when nothing did.
    bool Update(const VoxelGrid& grid, const SliceFrame& frame, const GreyWindow& window);
    /// The voxels have new values: cut again next time.
    void Invalidate() { m_frame.Width = 0; }

private:
    vtkSmartPointer<vtkActor2D> m_actor;
    vtkSmartPointer<vtkPoints> m_corners;
    vtkSmartPointer<vtkImageData> m_image;
    SliceFrame m_frame;
    GreyWindow m_window;
    std::vector<short> m_values;
    std::vector<std::uint32_t> m_pixels;
};
