#pragma once

#include <vtkImageData.h>
#include <vtkNew.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/sheet.h"

namespace crowns {

/// What a crown leaves free around its stump, as voxels: below 0 where the crown isn't. In a frame with z along the
/// direction in which it comes off.
class room {
public:
    static constexpr double Spacing = 0.04;

    /// `stump` lies in that frame and has one border. `away`: how far each point is from it along the surface.
    static Result<room> Make(const sheet& stump, const loop& margin, std::span<const float> away,
                             const TMilledBottomParams& params, double spacing, Job& job);

    /// The value between the voxels.
    float At(const ml::vec3f& p) const;
    sheet Surface() const;

private:
    room() = default;  // filled by Make
    Status Measure(sheet& stump, const loop& brim, std::span<const float> gap, float reach, Job& job);
    /// Frees what the stump would pass through when the crown comes off.
    void Clear(float tolerance);
    Status Mill(const sheet& stump, const loop& margin, std::span<const float> away, const TMilledBottomParams& params,
                Job& job);

    vtkSmartPointer<vtkImageData> m_voxels;
};

}  // namespace crowns
