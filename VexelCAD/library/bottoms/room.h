#pragma once

#include <vtkImageData.h>
#include <vtkSmartPointer.h>

#include "VexelCAD/library/bottoms/cement_gap.h"
#include "VexelCAD/library/ml/buffer.h"

namespace crowns {

/// What a crown leaves free around its stump, as voxels: below 0 where the crown isn't. In a frame with z along the
/// direction in which it comes off.
class room {
public:
    static constexpr double Spacing = 0.04;

    /// `stump` lies in that frame and has one border, the margin.
    static Result<room> Make(const sheet& stump, const loop& margin, const cement_gap& gap,
                             const TMilledBottomParams& params, double spacing, Seat seat, Job& job);

    /// The crown's inside, facing the crown.
    sheet Surface() const;

private:
    room() = default;  // filled by Make
    /// Fills the voxels with distances to the stump, and `gaps` with the gap that its nearest place has.
    Status Measure(sheet& stump, const loop& brim, std::span<const float> gap, float reach,
                   ml::buffer<unsigned char>& gaps, Job& job);
    /// Frees what the stump would pass through when the crown comes off. With `before`, only what is new since then is
    /// in its way.
    void Clear(float tolerance, const float* before = nullptr);
    Status Mill(const sheet& stump, const loop& margin, std::span<const unsigned char> open,
                const TMilledBottomParams& params, Job& job);

    /// Evens out what was freed for the tool alone, which can only widen it.
    void Smooth(sheet& surface) const;

    vtkSmartPointer<vtkImageData> m_voxels;
    vtkSmartPointer<vtkDataArray> m_unmilled;  ///< the voxels before the tool
    int m_smoothing = 0;
};

}  // namespace crowns
