#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "foundation/Result.h"

class TRawData;
class vtkVolumeMapper;

/// How the graphics card may be used.
struct GpuSettings {
    int UseGPU = 1;       ///< of the 3-D view: 0 never, 1 yes, 3 with fixed sample distance
    int UseGPUFor2D = 0;  ///< of slab images, with the same values

    static GpuSettings Read();
};

/// Projections of a slab.
enum class SlabProjection { Maximum = 1, Minimum = 2, Flat = 3, Ramp = 4 };

struct SlabCamera {
    VolumePoint Position, FocalPoint;
    VolumeVector ViewUp;
    double ParallelScale = 1;
    double HalfThickness = 1;  ///< volume units to each side of the focal point
};

/// Renders slabs of the volume off screen, falls back from the graphics card to the processor when a
/// render reports an error, and counts the volume's values.
class T3DEngine {
public:
    /// `volume` must outlive the engine.
    explicit T3DEngine(TRawData& volume, GpuSettings settings = {});
    ~T3DEngine();
    T3DEngine(const T3DEngine&) = delete;

    int UseGPU;
    int UseGPUFor2D;
    /// Lowest and highest value for transfer functions and the histogram.
    std::array<int, 2> ScalarRange3D;

    /// Bytes of graphics memory with which volumes can be rendered, 0 when they can't.
    static std::int64_t IsGPURenderingSupported();

    /// `window`: the lowest and highest shown value. `opacity` (0 to 1) is the upper end of a Ramp.
    void SetOffRendererColor(const std::array<int, 2>& window, SlabProjection projection, double opacity = 1,
                             double rate = 1);
    /// The slab as width * height RGB bytes, from the bottom row up.
    Result<std::vector<unsigned char>> GetOffRenderedImage(int width, int height, const SlabCamera& camera);
    /// The brightest voxel under a pixel of the last image.
    std::optional<VolumePoint> OffRendererPick(int x, int y) const;

    /// 64 bins over ScalarRange3D; counted once.
    const std::array<int, 64>& GetHistogram();
    /// The fullest bin but the first, which holds the air.
    int GetMaxHistogramValue();

private:
    struct OffScreen;
    void CreateOffRenderer();
    void UseMapper(vtkVolumeMapper* mapper);
    void SetOpacity(double lower, double upper);

    TRawData& m_volume;
    std::unique_ptr<OffScreen> m_off;
    std::optional<std::array<int, 64>> m_histogram;
};
