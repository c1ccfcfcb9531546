/*
 * Shows a scan as a volume in a 3-D view, drawn by VTK's ray caster on the graphics card or by
 * RayCastMapper on the processor, whichever CreateRenderWindow settles on. Changes of the look go
 * into m_look and through ApplyLook, which tells followers and then fills the mapper's tables; the
 * crop box goes through ApplyBox in the same way. The opacity function that ApplyLook fills also
 * answers Pick and CalculateVisibleVolume, so what is found and measured follows the look.
 * CreateRenderWindow has to run before MakeTwin.
 */
#include "VexelView/views/xVolumeVTK.h"

#include <vtkCamera.h>
#include <vtkColorTransferFunction.h>
#include <vtkGPUVolumeRayCastMapper.h>
#include <vtkPiecewiseFunction.h>
#include <vtkPlane.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkShaderProperty.h>
#include <vtkUniforms.h>
#include <vtkVolume.h>
#include <vtkVolumeProperty.h>

#include <QFileInfo>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/RayCastMapper.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

// The VTK property holds these same two objects, so ApplyLook changes the picture by refilling
// them in place.
struct xVolumeVTK::Functions {
    vtkNew<vtkColorTransferFunction> Color;
    vtkNew<vtkPiecewiseFunction> Opacity;
};

xVolumeVTK::xVolumeVTK(xViewWidgetBase& view, TRawData& volume)
    : m_view(view), m_data(volume), m_functions(std::make_unique<Functions>()) {
    ReadSettings();
    InitializeCropPlanes();
}

void xVolumeVTK::ReadSettings() {
    // No rate falls below 0.1, so a setting of 0 counts as 0.1. A plain 0 would tell RayCastMapper
    // to draw well instead of fast, see SetInteractive.
    const auto rate = [](const char* key, double fallback) {
        return std::max(0.1, ReadFloatSetting("Volume", key, fallback));
    };
    m_lowRate = rate("LowRenderQuality", 30);
    m_highRate = rate("HighRenderQuality", 1);
    m_flyRate = rate("FlyRenderQuality", 10);
}

xVolumeVTK::~xVolumeVTK() {
    // Without CreateRenderWindow there is nothing to take out. The view is held by reference and
    // has to outlive this object.
    if (m_volume) m_view.RemoveActor(m_volume);
}

vtkVolume* xVolumeVTK::GetVolume() const {
    return m_volume;
}

// The property is copied deeply, transfer functions included, so later calls of ApplyLook don't
// reach the twin. Whichever mapper is in use here decides the kind of the twin's mapper.
vtkSmartPointer<vtkVolume> xVolumeVTK::MakeTwin() const {
    auto twin = vtkSmartPointer<vtkVolume>::New();
    twin->GetProperty()->DeepCopy(m_volume->GetProperty());
    if (m_caster) {
        vtkNew<RayCastMapper> mapper;
        mapper->SetInputData(m_caster->GetInput());
        mapper->ShareGrid(*m_caster);
        twin->SetMapper(mapper);
        return twin;
    }
    vtkNew<vtkGPUVolumeRayCastMapper> mapper;
    mapper->SetInputData(m_card->GetInput());
    mapper->SetMaxMemoryFraction(m_card->GetMaxMemoryFraction());
    mapper->SetMinimumImageSampleDistance(m_card->GetMinimumImageSampleDistance());
    mapper->SetMaximumImageSampleDistance(m_card->GetMaximumImageSampleDistance());
    mapper->SetBlendMode(m_card->GetBlendMode());
    mapper->SetCropping(m_card->GetCropping());
    mapper->SetCroppingRegionPlanes(m_card->GetCroppingRegionPlanes());
    mapper->SetCroppingRegionFlags(m_card->GetCroppingRegionFlags());
    twin->SetMapper(mapper);
    // The opacity belongs to a length of the volume.
    twin->GetProperty()->SetScalarOpacityUnitDistance(m_data.GetDataSpacing());
    return twin;
}

/// The graphics card's program knows neither the opacity of the whole volume, which lets the plan shine through where
/// something solid was drawn, nor the least opacity that counts.
static void FadeBeforeGeometry(vtkShaderProperty& program) {
    // The uniform needs a value from the start, because the text added below reads it. ApplyLook
    // puts the real opacity in its place.
    program.GetFragmentCustomUniforms()->SetUniformf("in_volumeOpacity", 1);
    const auto replace = [&](const char* what, const char* by) {
        // The `false` makes the replacement run after VTK's own, on the finished program, and the
        // `true` covers each occurrence. Text that isn't found is left as it is without an error,
        // so these strings must match VTK's shader to the letter.
        program.AddFragmentShaderReplacement(what, false, by, true);
    };
    replace("if (g_srcColor.a > 0.0)", "if (g_srcColor.a > 0.0001)");
    // A depth below 1 means that solid geometry was drawn at this pixel. Colour and alpha are
    // scaled together: with a volume opacity of 0.4 an alpha of 0.9 becomes 0.36. Over the empty
    // background the volume keeps its full strength.
    replace(
        "gl_FragData[0] = g_fragColor;",
        "if (texture2D(in_depthSampler, (gl_FragCoord.xy - in_windowLowerLeftCorner) * in_inverseWindowSize).x < 1.0)\n"
        "    g_fragColor *= in_volumeOpacity;\n"
        "  gl_FragData[0] = g_fragColor;");
}

void xVolumeVTK::CreateRenderWindow(bool softwareGraphics) {
    const int gpu = ReadIntegerSetting("Volume", "USE_GPU", 1);
    m_volume = vtkSmartPointer<vtkVolume>::New();
    vtkVolumeProperty* const property = m_volume->GetProperty();
    property->SetInterpolationTypeToLinear();
    property->SetColor(m_functions->Color);
    property->SetScalarOpacity(m_functions->Opacity);
    // USE_GPU values other than 1 and 3 lead to the processor, as does softwareGraphics.
    if (!softwareGraphics && (gpu == 1 || gpu == 3)) {
        m_card = vtkSmartPointer<vtkGPUVolumeRayCastMapper>::New();
        m_card->SetMaxMemoryFraction(1);
        m_card->SetMinimumImageSampleDistance(0.1f);
        m_card->SetMaximumImageSampleDistance(3);
        m_card->SetInputData(m_data.Image());
        // The test needs the window's graphics context and the property with its functions, so it
        // comes after both are set up.
        if (m_card->IsRenderSupported(m_view.renderWindow(), property)) {
            m_volume->SetMapper(m_card);
            FadeBeforeGeometry(*m_volume->GetShaderProperty());
        } else {
            // The other methods choose their way by which of m_card and m_caster is set, so a card
            // that can't draw this must not stay.
            m_card = nullptr;
        }
    }
    if (!m_card) {
        m_caster = vtkSmartPointer<RayCastMapper>::New();
        m_volume->SetMapper(m_caster);
    }
    ResetVolume();
    if (m_data.HasImages()) m_view.AddActor(m_volume, 0);
    // A user's "Bones" file that exists but can't be loaded makes the first call fail; the
    // built-in look then steps in, so the volume doesn't start without one.
    if (!SetVolumeTemplate("Bones")) m_look = VolumeTemplate::Standard("Bones"), ApplyLook();
}

void xVolumeVTK::ResetVolume() {
    if (m_card) m_card->SetInputData(m_data.Image());
    if (m_caster) {
        const auto spacing = m_data.GetRawSpacing();
        const double unit = m_data.GetDataSpacing();
        m_caster->SetInputData(m_data.Image());
        // The caster gets a bare pointer to the voxels, so ResetVolume has to run again when their
        // array is replaced. Spacing is given in volume units: 0.5 mm between slices with a data
        // spacing of 0.25 mm makes 2.
        m_caster->SetGrid({m_data.GetMainImageArray().data(), m_data.GetRawDims()},
                          {spacing[0] / unit, spacing[1] / unit, spacing[2] / unit});
    }
    // The look depends on the scan's range and the box on its size, so both are worked out again
    // for the new voxels.
    ApplyLook();
    ApplyBox();
}

// Look.

std::vector<TVolumeOptionsPoint> xVolumeVTK::FullPoints() const {
    // The outer looks go on to the ends of the scan's range.
    std::vector<TVolumeOptionsPoint> points = m_look.Points;
    if (points.empty()) return points;
    const auto range = m_data.ScalarRange();
    // The end points are repeated with their colour and alpha. Points from 200 to 1500 on a scan
    // from -1000 to 3000 get neighbours at -1000 and 3001.
    if (range[0] < points.front().Intensity) {
        points.insert(points.begin(), points.front());
        points.front().Intensity = range[0];
    }
    if (range[1] > points.back().Intensity) {
        points.push_back(points.back());
        points.back().Intensity = range[1] + 1;
    }
    // In a maximum projection the brightest value is shown whatever its alpha, so each point
    // becomes opaque here, while m_look keeps the alphas for when MIP is switched off.
    if (m_look.MIP) {
        for (TVolumeOptionsPoint& point : points) point.Alpha = 1;
    }
    return points;
}

// Gives ambient, diffuse, specular and power. The mode None also lands in the default, which does
// no harm because ApplyLook switches the shading off for it.
std::array<double, 4> xVolumeVTK::Lighting() const {
    switch (m_look.Shading) {
        case TShadingModeX::Dark:
            return {0, 1, 0, 0};
        case TShadingModeX::Shining:
            return {0, 1, 0.5, 100};
        case TShadingModeX::Custom:
            return m_custom;
        default:
            return {0, 1, 0.3, 10};
    }
}

// Taking a look ends in ApplyLook, which emits LookChanged again, so followers can be chained. Two
// volumes must not follow each other: the signals would never end. Qt drops the connection when
// either object goes.
void xVolumeVTK::FollowLook(const xVolumeVTK& other) {
    const auto take = [this, &other] {
        m_look = other.m_look;
        m_custom = other.m_custom;
        ApplyLook();
    };
    connect(&other, &xVolumeVTK::LookChanged, this, take);
    take();
}

void xVolumeVTK::ApplyLook() {
    // Followers copy m_look and m_custom during this signal, so both must be set before ApplyLook
    // is called. It comes before the early return so that a volume not yet shown can still be
    // followed.
    emit LookChanged();
    const auto points = FullPoints();
    if (points.empty() || !m_volume) return;
    m_functions->Color->RemoveAllPoints();
    m_functions->Opacity->RemoveAllPoints();
    for (const auto& point : points) {
        m_functions->Color->AddRGBPoint(point.Intensity, point.Red, point.Green, point.Blue);
        m_functions->Opacity->AddPoint(point.Intensity, point.Alpha);
    }
    const auto light = Lighting();
    vtkVolumeProperty* const property = m_volume->GetProperty();
    property->SetShade(m_look.Shading != TShadingModeX::None);
    property->SetAmbient(light[0]);
    property->SetDiffuse(light[1]);
    property->SetSpecular(light[2]);
    property->SetSpecularPower(light[3]);
    // The card's program has these two by what FadeBeforeGeometry adds to it.
    if (m_card)
        m_volume->GetShaderProperty()->GetFragmentCustomUniforms()->SetUniformf("in_volumeOpacity",
                                                                                float(m_look.Opacity));
    if (m_card)
        m_card->SetBlendMode(m_look.MIP ? vtkVolumeMapper::MAXIMUM_INTENSITY_BLEND : vtkVolumeMapper::COMPOSITE_BLEND);
    if (!m_caster) return;

    RayLook look;
    // Fills one colour for each 16-bit value. `next` is the first point above v and only moves
    // forward, which needs points in rising order. Of several points at one intensity the last one
    // counts from there on, which gives a sharp step.
    std::size_t next = 0;
    for (int v = -32768; v < 32768; ++v) {
        while (next < points.size() && points[next].Intensity <= v) ++next;
        // Before the first point and after the last, a and b are the same point, so the span is 0
        // and its colour holds. Between points at 100 with alpha 0 and 300 with alpha 0.8, the
        // value 150 has f = 0.25 and alpha 0.2, stored at index 32918.
        const auto &a = points[next > 0 ? next - 1 : 0], &b = points[std::min(next, points.size() - 1)];
        const double span = b.Intensity - a.Intensity, f = span > 0 ? (v - a.Intensity) / span : 0;
        const auto mix = [f](double from, double to) { return float(from + f * (to - from)); };
        look.Colors[v + 32768] = {mix(a.Red, b.Red), mix(a.Green, b.Green), mix(a.Blue, b.Blue), mix(a.Alpha, b.Alpha)};
    }
    look.Maximum = m_look.MIP;
    look.Shade = m_look.Shading != TShadingModeX::None;
    look.Ambient = float(light[0]), look.Diffuse = float(light[1]);
    look.Specular = float(light[2]), look.Power = float(light[3]);
    look.Opacity = float(m_look.Opacity);
    m_caster->SetLook(std::move(look));
}

void xVolumeVTK::SetVolumeOptions(const std::vector<TVolumeOptionsPoint>& points) {
    if (!points.empty()) {
        m_look.Points = points;
        ApplyLook();
    }
    // Sent for an empty list too, though the look is then unchanged.
    emit AfterVolumeOptionsChangeEvent();
}

void xVolumeVTK::SetVolumeWindowLevel(int window, int level) {
    auto points = m_look.Points;
    if (points.size() < 4) return;
    const int first = points[1].Intensity, span = points[points.size() - 2].Intensity - first;
    if (window <= 0 || span <= 0) return;
    // The first and last points stay; the inner ones keep their proportions. Inner points 200, 400
    // and 1000 with window 400 and level 600 go to 400, 500 and 800.
    for (std::size_t i = 1; i + 1 < points.size(); ++i) {
        points[i].Intensity =
            int(std::ceil((points[i].Intensity - first) * double(window) / span + level - window / 2.0));
    }
    SetVolumeOptions(points);
}

// Reads the window back from the inner points; both results are 0 with fewer than four points. The
// level is a whole number: inner points at 400 and 801 give window 401 and level 600.
void xVolumeVTK::GetVolumeWindowLevel(int& window, int& level) const {
    window = level = 0;
    const auto& points = m_look.Points;
    if (points.size() < 4) return;
    window = points[points.size() - 2].Intensity - points[1].Intensity;
    level = (points[points.size() - 2].Intensity + points[1].Intensity) / 2;
}

// Interpolates in the function as ApplyLook last filled it. The opacity of the whole volume isn't
// part of it, and with MIP on the answer is 1.
double xVolumeVTK::GetOpacityForIntensity(int value) const {
    return m_functions->Opacity->GetValue(value);
}

void xVolumeVTK::SetMIP(bool on) {
    m_look.MIP = on;
    ApplyLook();
}

void xVolumeVTK::SetShade(TShadingModeX mode, const std::array<double, 4>& custom) {
    m_look.Shading = mode;
    m_custom = custom;
    ApplyLook();
}

void xVolumeVTK::SetVolumeOpacity(double opacity) {
    m_look.Opacity = std::clamp(opacity, 0.0, 1.0);
    ApplyLook();
}

void xVolumeVTK::SetVolumeVisibility(bool visible) {
    if (m_volume) m_volume->SetVisibility(visible);
}
bool xVolumeVTK::GetVolumeVisibility() const {
    return m_volume && m_volume->GetVisibility();
}

void xVolumeVTK::SetSlices(std::vector<ViewPlane> planes) {
    // Only the processor's caster takes the planes. Without one, on the card or before
    // CreateRenderWindow, the call changes nothing and the planes aren't kept.
    if (m_caster) m_caster->SetSolidPlanes(std::move(planes));
}

// Templates.

Status xVolumeVTK::SetVolumeTemplate(const QString& name) {
    const QString path = VolumeTemplate::StandardPath(name);
    // A file of the user's goes before the built-in look of the same name.
    if (QFileInfo::exists(path)) return LoadVolumeSettingsFromFile(path);
    const VolumeTemplate standard = VolumeTemplate::Standard(name);
    if (standard.Points.empty())
        return Fail(Failure::Kind::NotFound, "Can not find template path:" + path.toStdString());
    m_look = standard;
    // The path is remembered although no file is there yet. m_loadedPath stays, so
    // GetTemplateGroupFolder still names the folder of the last file that was loaded.
    m_templatePath = path;
    ApplyLook();
    emit AfterVolumeOptionsChangeEvent();
    return {};
}

Status xVolumeVTK::LoadVolumeSettingsFromFile(const QString& path) {
    // The file is read into a copy, so a failed load leaves the look in use as it was.
    VolumeTemplate look = m_look;
    if (const Status loaded = look.Load(path); !loaded) return loaded;
    const auto range = m_data.ScalarRange();
    if (look.Points.empty()) look.Points = m_look.Points;
    // End points at exactly -1024 and 3071 move to the ends of this scan; others stay. On a scan
    // from -2000 to 4000 such a template then runs from -2000 to 4000.
    if (look.Points.front().Intensity == -1024) look.Points.front().Intensity = range[0];
    if (look.Points.back().Intensity == 3071) look.Points.back().Intensity = range[1];
    m_look = std::move(look);
    m_templatePath = m_loadedPath = path;
    ApplyLook();
    emit AfterVolumeOptionsChangeEvent();
    return {};
}

Status xVolumeVTK::SaveVolumeSettingsToFile(const QString& path) {
    if (path.isEmpty()) return Fail(Failure::Kind::BadInput, "Can not save template file:");
    VolumeTemplate look = m_look;
    // Saving over the template in use keeps its picture.
    if (path != m_templatePath || look.Thumbnail.isNull()) {
        look.Thumbnail = m_view.CaptureImage().scaledToWidth(300, Qt::SmoothTransformation);
    }
    if (const Status saved = look.Save(path); !saved) return saved;
    // The picture is taken over only once the file is written. m_templatePath doesn't change, so
    // saving to another path doesn't make that file the template in use.
    m_look.Thumbnail = look.Thumbnail;
    return {};
}

QString xVolumeVTK::GetTemplateGroupFolder() const {
    return QFileInfo(m_loadedPath).path();
}

// Cropping.

void xVolumeVTK::InitializeCropPlanes() {
    // Opens the box to the whole volume but leaves m_cropping as it is. In the constructor there
    // is no mapper yet, and ApplyBox then passes nothing on.
    m_low = {};
    m_high = VolumePoint::From(m_data.Get3DDims().data());
    ApplyBox();
}

// A corner that is null keeps its last place, so cropping can be switched off and on again with
// the same box.
void xVolumeVTK::SetClippingPlanes(bool on, const VolumePoint* low, const VolumePoint* high) {
    m_cropping = on;
    if (low) m_low = *low;
    if (high) m_high = *high;
    ApplyBox();
}

void xVolumeVTK::ApplyBox() {
    const auto dims = m_data.Get3DDims();
    if (m_caster) {
        // The caster has no switch for cropping; the full size of the volume stands for "off".
        m_caster->SetBox(m_cropping ? std::array{m_low.v[0], m_low.v[1], m_low.v[2]} : std::array{0.0, 0.0, 0.0},
                         m_cropping ? std::array{m_high.v[0], m_high.v[1], m_high.v[2]} : dims);
    }
    if (m_card) {
        m_card->SetCropping(m_cropping);
        // VTK wants the planes in pairs, low and high for each axis in turn. The sub-volume flags
        // keep only the region between all six.
        m_card->SetCroppingRegionPlanes(m_low.v[0], m_high.v[0], m_low.v[1], m_high.v[1], m_low.v[2], m_high.v[2]);
        m_card->SetCroppingRegionFlagsToSubVolume();
    }
}

// Compares the box with the whole volume and doesn't ask m_cropping, so a smaller box counts even
// while cropping is off.
bool xVolumeVTK::IsVolumeClipped() const {
    const auto dims = m_data.Get3DDims();
    for (int a = 0; a < 3; ++a) {
        if (std::abs(m_low.v[a]) > 1e-6 || std::abs(m_high.v[a] - dims[a]) > 1e-6) return true;
    }
    return false;
}

void xVolumeVTK::SetThinSlab(bool on, const VolumePoint* centre, const VolumeVector* normal, double halfThickness) {
    m_slab = on;
    if (halfThickness > 1e-6) m_slabHalf = halfThickness;
    vtkAbstractMapper* const mapper = m_volume ? m_volume->GetMapper() : nullptr;
    if (!mapper) return;
    // Planes from the last call have to go first, or each turn of the camera would add two more
    // and cut the slab down.
    mapper->RemoveAllClippingPlanes();
    if (!on) return;
    vtkCamera* const camera = m_view.GetCamera();
    const VolumePoint middle = centre ? *centre : VolumePoint::From(camera->GetFocalPoint());
    const VolumeVector across = views::Unit(normal ? *normal : VolumeVector::From(camera->GetViewPlaneNormal()));
    // VTK keeps the side that a plane's normal points to, so both normals point inwards. Around z
    // = 100 with half thickness 20, the planes at 80 and 120 leave what lies between.
    for (const double side : {-1.0, 1.0}) {
        vtkNew<vtkPlane> plane;
        plane->SetOrigin((middle + across * (side * m_slabHalf)).v);
        plane->SetNormal((across * -side).v);
        mapper->AddClippingPlane(plane);
    }
}

void xVolumeVTK::UpdateThislabFromCamera() {
    // Called without centre and normal, so a slab that was placed by hand moves to the camera's
    // focal point; its thickness stays.
    if (m_slab) SetThinSlab(true);
}

void xVolumeVTK::SetInteractive(bool fast) {
    // Parallel projection uses the ordinary fast rate, perspective the one for flying. A higher
    // rate leaves less time for a frame, which the card's mapper meets with coarser sampling,
    // within the distances set in CreateRenderWindow.
    const double rate = m_view.GetCamera()->GetParallelProjection() ? m_lowRate : m_flyRate;
    if (m_caster) m_caster->SetRate(fast ? rate : 0);
    m_view.renderWindow()->SetDesiredUpdateRate(fast ? rate : m_highRate);
}

// Questions.

std::optional<VolumePoint> xVolumeVTK::Pick(int x, int y) const {
    if (!GetVolumeVisibility()) return {};
    VolumePoint start;
    VolumeVector direction;
    m_view.GetWorldPointRay(x, y, VolumePoint::From(m_view.GetCamera()->GetFocalPoint()), start, direction);
    return Pick(start, direction);
}

// Walks along the ray in steps of one volume unit, which is why the direction must have length 1.
// The box includes its low faces and excludes its high ones. Unlike the pixel version, this one
// doesn't ask whether the volume is visible.
std::optional<VolumePoint> xVolumeVTK::Pick(const VolumePoint& start, const VolumeVector& direction) const {
    const auto dims = m_data.Get3DDims();
    const VolumePoint low = m_cropping ? m_low : VolumePoint{},
                      high = m_cropping ? m_high : VolumePoint::From(dims.data());
    const auto inside = [&](const VolumePoint& p) {
        return p.v[0] >= low.v[0] && p.v[1] >= low.v[1] && p.v[2] >= low.v[2] && p.v[0] < high.v[0] &&
               p.v[1] < high.v[1] && p.v[2] < high.v[2];
    };
    // No voxel lies farther than the far corner of the box around the ray's start and the volume.
    const double reach = views::Length(VolumeVector::From(dims.data())) + views::Length(start - VolumePoint{});
    std::optional<VolumePoint> found;
    // Lies below each 16-bit value, so the first voxel met is taken. Of equally bright voxels the
    // nearest one stays, because only a brighter one replaces it.
    int best = -32769;
    // A volume of 200 x 200 x 100 has a diagonal of 300; with a start 500 units from the origin
    // the walk ends after 800 steps.
    for (double t = 0; t < reach; ++t) {
        const VolumePoint p = start + direction * t;
        if (!inside(p)) continue;
        const auto value = m_data.GetRawIntensityValue(p);
        if (!value) continue;
        if (!m_look.MIP && GetOpacityForIntensity(*value) > 0.001) return p;
        if (m_look.MIP && *value > best) best = *value, found = p;
    }
    return found;
}

xVolumeVTK::VisibleVolume xVolumeVTK::CalculateVisibleVolume() const {
    std::array<int, 3> low{}, high = m_data.GetRawDims();
    if (m_cropping) {
        const VoxelPoint a = m_data.Convert3D_Raw(m_low), b = m_data.Convert3D_Raw(m_high);
        for (int i = 0; i < 3; ++i) {
            // high still holds the grid's size here, so low has to be clamped before the next line
            // overwrites it.
            low[i] = std::clamp(int(a.v[i]), 0, high[i]);
            high[i] = std::clamp(int(b.v[i]), 0, high[i]);
        }
    }
    // Opacity is looked up once for each value of the scan instead of once for each voxel. The
    // shift by 32768 makes an index of a negative value.
    std::vector<bool> visible(65536);
    for (int v = m_data.ScalarRange()[0]; v <= m_data.ScalarRange()[1]; ++v) {
        visible[v + 32768] = GetOpacityForIntensity(v) > 0.001;
    }
    double sum = 0, count = 0;
    for (int z = low[2]; z < high[2]; ++z) {
        for (int y = low[1]; y < high[1]; ++y) {
            for (int x = low[0]; x < high[0]; ++x) {
                const int value = m_data.GetPixelValue(x, y, z);
                if (visible[value + 32768]) sum += value, ++count;
            }
        }
    }
    const auto spacing = m_data.GetRawSpacing();
    // 1000 visible voxels of 0.5 x 0.5 x 1 mm make 250 cubic mm. An empty box or no visible voxel
    // gives 0 for both.
    return {count * spacing[0] * spacing[1] * spacing[2], count > 0 ? sum / count : 0};
}
