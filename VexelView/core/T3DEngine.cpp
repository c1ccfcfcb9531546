/*
 * Renders slabs of a volume in an off-screen VTK window, searches the line of sight under a pixel
 * for the brightest value and counts a histogram. CreateOffRenderer builds the scene on first use.
 * SetOffRendererColor then sets projection and transfer functions, and GetOffRenderedImage adds
 * camera, clipping planes and blend mode before it renders. OffRendererPick works with the camera
 * and window size that the last image left behind. When the graphics card's render reports an
 * error, the scene gets the processor's mapper and the image is rendered again.
 */
#include "VexelView/core/T3DEngine.h"

#include <vtkAutoInit.h>
#include <vtkCamera.h>
#include <vtkColorTransferFunction.h>
#include <vtkFixedPointVolumeRayCastMapper.h>
#include <vtkGPUVolumeRayCastMapper.h>
#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkPiecewiseFunction.h>
#include <vtkPlane.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkSmartPointer.h>
#include <vtkUnsignedCharArray.h>
#include <vtkVolume.h>
#include <vtkVolumeProperty.h>

#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/core/VtkMessages.h"
#include "foundation/settings/xIni.h"

// Registers the OpenGL classes with VTK's object factories. Without them the render window and the
// GPU mapper have no implementation to create.
VTK_MODULE_INIT(vtkRenderingOpenGL2);
VTK_MODULE_INIT(vtkRenderingVolumeOpenGL2);

struct T3DEngine::OffScreen {
    vtkNew<vtkRenderWindow> Window;
    vtkNew<vtkRenderer> Renderer;
    vtkNew<vtkVolume> Volume;
    vtkNew<vtkColorTransferFunction> Color;
    vtkNew<vtkPiecewiseFunction> Opacity;
    vtkNew<vtkVolumeProperty> Property;
    vtkNew<vtkPlane> Front, Back;
    vtkSmartPointer<vtkVolumeMapper> Mapper;
    QMetaObject::Connection ImageWatch;
    SlabProjection Projection = SlabProjection::Maximum;
    std::array<int, 2> Range{};
    int Low = 0, High = 1;
    double Rate = 1;

    // The connected lambda holds the engine's address, and the volume outlives the engine: a later
    // ImageChanged would reach a destroyed object.
    ~OffScreen() { QObject::disconnect(ImageWatch); }
};

GpuSettings GpuSettings::Read() {
    return {ReadIntegerSetting("Volume", "USE_GPU", 1), ReadIntegerSetting("Volume", "USE_GPU_FOR_2D", 0)};
}

T3DEngine::T3DEngine(TRawData& volume, GpuSettings settings)
    : UseGPU(settings.UseGPU),
      UseGPUFor2D(settings.UseGPUFor2D),
      ScalarRange3D(volume.ScalarRange()),
      m_volume(volume) {}

T3DEngine::~T3DEngine() = default;

// Renders a tiny volume with the values 0 to 7 for real, because only a render shows whether the
// driver copes with it. A message caught by the guard or a mapper without support gives 0.
std::int64_t T3DEngine::IsGPURenderingSupported() {
    vtkNew<vtkImageData> cube;
    cube->SetDimensions(2, 2, 2);
    cube->AllocateScalars(VTK_SHORT, 1);
    for (short i = 0; i < 8; ++i) static_cast<short*>(cube->GetScalarPointer())[i] = i;
    vtkNew<vtkGPUVolumeRayCastMapper> mapper;
    mapper->SetInputData(cube);
    mapper->SetMaxMemoryFraction(1.0);
    vtkNew<vtkVolumeProperty> property;
    property->SetInterpolationTypeToLinear();
    vtkNew<vtkVolume> volume;
    volume->SetMapper(mapper);
    volume->SetProperty(property);
    vtkNew<vtkRenderer> renderer;
    renderer->AddVolume(volume);
    vtkNew<vtkRenderWindow> window;
    window->SetOffScreenRendering(1);
    window->SetSize(100, 100);
    window->AddRenderer(renderer);
    // Has to exist before the render, to catch what VTK reports during it.
    const VtkGuard guard;
    window->Render();
    return !guard.Failed() && mapper->IsRenderSupported(window, property) ? std::int64_t(mapper->GetMaxMemoryInBytes())
                                                                          : 0;
}

void T3DEngine::CreateOffRenderer() {
    // The mapper is chosen once, below. A later change of UseGPUFor2D alone doesn't replace it.
    if (m_off) return;
    m_off = std::make_unique<OffScreen>();
    m_off->Window->SetOffScreenRendering(1);
    m_off->Window->AddRenderer(m_off->Renderer);
    m_off->Property->SetInterpolationTypeToLinear();
    m_off->Volume->SetProperty(m_off->Property);
    m_off->Renderer->AddVolume(m_off->Volume);
    if (UseGPUFor2D) {
        vtkNew<vtkGPUVolumeRayCastMapper> mapper;
        mapper->SetMaxMemoryFraction(1.0);
        if (UseGPUFor2D == 3) mapper->AutoAdjustSampleDistancesOff();
        UseMapper(mapper);
    } else {
        UseMapper(vtkNew<vtkFixedPointVolumeRayCastMapper>());
    }
    // The volume makes a new image object in UpdateImage, and the mapper would go on showing the
    // old one. The lambda looks up Mapper when it is called, so it also serves one that UseMapper
    // put in later.
    m_off->ImageWatch =
        QObject::connect(&m_volume, &TRawData::ImageChanged, [this] { m_off->Mapper->SetInputData(m_volume.Image()); });
}

void T3DEngine::UseMapper(vtkVolumeMapper* mapper) {
    m_off->Mapper = mapper;
    mapper->SetInputData(m_volume.Image());
    m_off->Volume->SetMapper(mapper);
}

void T3DEngine::SetOffRendererColor(const std::array<int, 2>& window, SlabProjection projection, double opacity,
                                    double rate) {
    CreateOffRenderer();
    OffScreen& off = *m_off;
    off.Projection = projection;
    off.Low = window[0];
    off.High = window[1];
    // Widened to hold the window, so that the points below stay in ascending order. With the
    // window -500 to 1500 and values from -1000 to 3000, it is black from -1000 to -500, rises to
    // white at 1500 and stays white to 3000.
    off.Range = {std::min(window[0], ScalarRange3D[0]), std::max(window[1], ScalarRange3D[1])};
    const bool ramp = projection == SlabProjection::Ramp;
    const double upper = ramp ? opacity : projection == SlabProjection::Flat ? 0.1 : 1;
    SetOpacity(ramp ? 0 : upper, upper);
    off.Color->RemoveAllPoints();
    for (const int dark : {off.Range[0], off.Low}) off.Color->AddRGBPoint(dark, 0, 0, 0);
    for (const int light : {off.High, off.Range[1]}) off.Color->AddRGBPoint(light, 1, 1, 1);
    off.Property->SetColor(off.Color);
    off.Property->SetScalarOpacity(off.Opacity);
    off.Rate = rate;
    off.Window->SetDesiredUpdateRate(rate);
    if (auto* mapper = vtkGPUVolumeRayCastMapper::SafeDownCast(off.Mapper); mapper && UseGPUFor2D == 3) {
        mapper->SetSampleDistance(static_cast<float>(rate));
    }
}

// Constant outside the window and linear within it. It reads Range, Low and High, so these have to
// be set before.
void T3DEngine::SetOpacity(double lower, double upper) {
    m_off->Opacity->RemoveAllPoints();
    for (const int low : {m_off->Range[0], m_off->Low}) m_off->Opacity->AddPoint(low, lower);
    for (const int high : {m_off->High, m_off->Range[1]}) m_off->Opacity->AddPoint(high, upper);
}

Result<std::vector<unsigned char>> T3DEngine::GetOffRenderedImage(int width, int height, const SlabCamera& slab) {
    if (width < 1 || height < 1) return Fail(Failure::Kind::BadInput, "A picture needs a size.");
    // A picture asked for before any colours were set shows the full range of values as a maximum
    // projection.
    if (!m_off) SetOffRendererColor(ScalarRange3D, SlabProjection::Maximum);
    OffScreen& off = *m_off;
    const bool composite = off.Projection == SlabProjection::Flat || off.Projection == SlabProjection::Ramp;
    // Thicker slabs get a lower upper end, since opacity adds up along the ray: a HalfThickness of
    // 7 gives 0.5, and one of 3.5 or less gives 1.
    if (composite) SetOpacity(0, std::min(1.0, 7 / (2 * slab.HalfThickness)));
    off.Window->SetSize(width, height);

    vtkCamera* camera = off.Renderer->GetActiveCamera();
    camera->ParallelProjectionOn();
    camera->SetParallelScale(slab.ParallelScale);
    camera->SetFocalPoint(slab.FocalPoint.v);
    camera->SetViewUp(slab.ViewUp.v);
    camera->SetPosition(slab.Position.v);
    VolumeVector ahead = slab.FocalPoint - slab.Position;
    planner::Normalize(ahead);
    // VTK keeps the side to which a clipping plane's normal points, so both normals point into the
    // slab. With the focal point at z = 50, a view along +z and a HalfThickness of 3, what lies
    // from 47 to 53 remains.
    off.Front->SetNormal(ahead.v);
    off.Front->SetOrigin((slab.FocalPoint - ahead * slab.HalfThickness).v);
    off.Back->SetNormal((-ahead).v);
    off.Back->SetOrigin((slab.FocalPoint + ahead * slab.HalfThickness).v);
    off.Mapper->RemoveAllClippingPlanes();
    off.Mapper->AddClippingPlane(off.Front);
    off.Mapper->AddClippingPlane(off.Back);
    off.Mapper->SetBlendMode(composite                                   ? vtkVolumeMapper::COMPOSITE_BLEND
                             : off.Projection == SlabProjection::Minimum ? vtkVolumeMapper::MINIMUM_INTENSITY_BLEND
                                                                         : vtkVolumeMapper::MAXIMUM_INTENSITY_BLEND);
    // The near and far planes still fit the previous camera and could cut off the new slab.
    off.Renderer->ResetCameraClippingRange();

    std::string error;
    {
        const VtkGuard guard;
        off.Window->Render();
        error = guard.Text();
    }
    if (!error.empty()) {
        // The retry below sets UseGPUFor2D to 0 first, so a second error ends here and the
        // recursion goes one level deep at most.
        if (!UseGPUFor2D) return Fail(Failure::Kind::Internal, error);
        UseGPU = UseGPUFor2D = 0;
        UseMapper(vtkNew<vtkFixedPointVolumeRayCastMapper>());
        return GetOffRenderedImage(width, height, slab);
    }
    vtkNew<vtkUnsignedCharArray> pixels;
    // The corners are inclusive, hence the -1; there are three bytes to a pixel.
    off.Window->GetPixelData(0, 0, width - 1, height - 1, 0, pixels);
    const std::size_t bytes = std::size_t(3) * width * height;
    if (std::size_t(pixels->GetNumberOfValues()) != bytes) {
        return Fail(Failure::Kind::Internal, "The picture couldn't be read back.");
    }
    return std::vector<unsigned char>(pixels->GetPointer(0), pixels->GetPointer(0) + bytes);
}

std::optional<VolumePoint> T3DEngine::OffRendererPick(int x, int y) const {
    if (!m_off) return std::nullopt;
    // Depth 0 lies on the camera's near plane, so the walk below starts in front of what is seen.
    m_off->Renderer->SetDisplayPoint(x, y, 0);
    m_off->Renderer->DisplayToWorld();
    double world[4];
    m_off->Renderer->GetWorldPoint(world);
    // A homogeneous coordinate of 0 stands for no finite point, and the division needs another
    // value.
    if (world[3] == 0) return std::nullopt;
    VolumePoint p{{world[0] / world[3], world[1] / world[3], world[2] / world[3]}};
    VolumeVector ahead = VolumeVector::From(m_off->Renderer->GetActiveCamera()->GetDirectionOfProjection());
    planner::Normalize(ahead);

    const auto extent = m_volume.Get3DDims();
    // Bounds the walk even when the ray misses the volume. The distance from the origin is
    // included because the start may lie far outside.
    const int reach = int(2 * (extent[0] + extent[1] + extent[2] + planner::Norm(p)));
    std::optional<VolumePoint> brightest;
    int best = 0;
    // Steps are one volume unit long, the smallest voxel spacing. Points before the volume are
    // skipped, and the first one behind it ends the search. Among equal values the nearest wins,
    // as only a greater one replaces it.
    for (int step = 0; step < reach; ++step, p = p + ahead) {
        const auto value = m_volume.GetRawIntensityValue(p);
        if (!value && brightest) break;
        if (value && (!brightest || *value > best)) brightest = p, best = *value;
    }
    return brightest;
}

const std::array<int, 64>& T3DEngine::GetHistogram() {
    if (m_histogram) return *m_histogram;
    m_histogram.emplace();
    const auto [low, high] = ScalarRange3D;
    const auto voxels = std::as_const(m_volume).GetMainImageArray();
    // Every eighth voxel is enough for the shape of the distribution and saves time.
    for (std::size_t i = 0; i < voxels.size(); i += 8) {
        const int value = voxels[i];
        // Values at or beyond the ends are left out, which also keeps a range of zero width from
        // dividing by zero. From -1000 to 3000, the value 1000 falls into bin 2000 * 63 / 4000 =
        // 31. The product is taken in 64 bits.
        if (value > low && value < high) ++(*m_histogram)[std::int64_t(value - low) * 63 / (high - low)];
    }
    return *m_histogram;
}

int T3DEngine::GetMaxHistogramValue() {
    const auto& bins = GetHistogram();
    return *std::max_element(bins.begin() + 1, bins.end());
}
