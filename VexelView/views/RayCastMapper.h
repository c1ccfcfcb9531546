#pragma once

#include <vtkVolumeMapper.h>

#include <chrono>
#include <memory>

#include "VexelView/views/RayCaster.h"
#include "VexelView/views/ViewPlane.h"

class vtkRayCastImageDisplayHelper;

/// Draws a volume by RayCaster, for computers whose graphics run on the processor anyway: no copy of the voxels
/// in textures, and several times faster.
class RayCastMapper : public vtkVolumeMapper {
public:
    static RayCastMapper* New();
    vtkTypeMacro(RayCastMapper, vtkVolumeMapper);

    void SetGrid(const VoxelGrid& grid, const std::array<double, 3>& unitsPerVoxel);
    RayCaster* Caster() const { return m_caster.get(); }
    /// Shows what another one does, also when its look changes. That one draws into another window.
    void ShareGrid(const RayCastMapper& other);
    /// The look changed, or the camera will: what was cast can't be shown again.
    void SetLook(RayLook look);

    /// Frames a second to keep while drawing fast. 0: draw well, however long it takes.
    void SetRate(double framesPerSecond) { m_rate = framesPerSecond; }

    void SetBox(const std::array<double, 3>& low, const std::array<double, 3>& high);
    /// The volume's opacity lets plan objects shine through, but not what lies on these planes.
    void SetSolidPlanes(std::vector<ViewPlane> planes) { m_solid = std::move(planes); }
    /// The rays of a renderer's picture, without those pixels that geometry hides.
    RayView View(vtkRenderer* renderer, int width, int height) const;

    void Render(vtkRenderer* renderer, vtkVolume* volume) override;
    void ReleaseGraphicsResources(vtkWindow* window) override;

protected:
    RayCastMapper();
    ~RayCastMapper() override;

private:
    /// Views may measure the world in other units: their volume's matrix tells where it lies there.
    void FindPlace(vtkVolume& volume);
    bool ReadDepth(vtkRenderer* renderer, const RayView& view, int width, int height);
    /// The whole picture at its best. While the camera rests, only what geometry newly hides or sets free is cast.
    /// False when fast frames are wanted and too much changed for that.
    bool CastStill(vtkRenderer* renderer, int width, int height);
    void CastFast(vtkRenderer* renderer, int width, int height);

    std::shared_ptr<RayCaster> m_caster;
    vtkRayCastImageDisplayHelper* m_display;
    std::array<double, 3> m_low{}, m_high{};
    std::vector<ViewPlane> m_solid;
    double m_scale = 1;  ///< of the world's units in one of the volume's
    VolumeVector m_shift{{0, 0, 0}};
    double m_rate = 0;
    double m_costPerPixel = 2e-7;  // seconds, of the last fast frames
    RayView m_view;
    std::vector<std::uint32_t> m_pixels;
    std::vector<float> m_depth;

    struct Still {
        std::uint64_t Revision = 0;  ///< of the look; 0: there is no picture
        RayView View;
        std::vector<std::uint32_t> Pixels;
        std::vector<float> Depth;  ///< that each pixel was cast with
    } m_still;
    std::vector<char> m_kept;
};
