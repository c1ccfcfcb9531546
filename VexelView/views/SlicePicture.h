#pragma once

#include <cstdint>
#include <vector>

#include "VexelView/views/SliceSampler.h"

class QImage;
class vtkRenderWindow;

/// The grey picture behind everything else in a slice view, sampled straight from the volume for each pixel of
/// the screen. It keeps the values, so that window and level change without a new cut.
class SlicePicture {
public:
    /// Samples what changed since the last call.
    void Update(const VoxelGrid& grid, const SliceFrame& frame, const GreyWindow& window);
    /// The voxels have new values: cut again next time.
    void Invalidate() { m_frame.Width = 0; }
    /// Lays the picture into the frame that has just begun. The renderer mustn't clear it away.
    void Draw(vtkRenderWindow* window);
    /// Fills a frame without VTK. False when nothing was sampled for its size.
    bool Paint(QImage& frame) const;

private:
    SliceFrame m_frame;
    GreyWindow m_window;
    std::vector<short> m_values;
    std::vector<std::uint32_t> m_pixels;  ///< for Draw, from the lowest row up
};
