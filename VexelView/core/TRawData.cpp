/*
 * Holds the voxels of a study and converts points between voxel indices, volume units and patient
 * millimetres. Create is the way in: it checks the source, takes over or arranges its voxels,
 * wraps them as a VTK image and chooses the first window. The conversions rest on the spacing, the
 * origin and the smallest spacing, which is the volume unit; the clipping and the lookup of values
 * build on them.
 */
#include "VexelView/core/TRawData.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/VolumeArranger.h"

// Runs before anything reads the voxels, so that the dimensions can be relied on afterwards. Three
// factors of at most 65535 stay below 2^48, so the product can't overflow. Positions are needed
// for arranging and may be absent otherwise, but if there are some, there must be three finite
// numbers for each slice.
static Status Check(const VolumeSource& source) {
    const auto bad = [](const char* why) {
        return Fail(Failure::Kind::BadFile, std::string("The volume is damaged: ") + why);
    };
    std::uint64_t count = 1;
    for (int a = 0; a < 3; ++a) {
        if (source.Dims[a] < 1 || source.Dims[a] > 65535) return bad("its dimensions make no sense.");
        if (!std::isfinite(source.Spacing[a]) || source.Spacing[a] <= 0) return bad("its spacing makes no sense.");
        count *= std::uint64_t(source.Dims[a]);
    }
    if (!source.Voxels || count > source.Count) return bad("there are fewer voxels than its dimensions say.");
    if (source.Arrange || !source.Positions.empty()) {
        if (source.Positions.size() != 3 * std::size_t(source.Dims[2])) return bad("slices have no position.");
        for (const double p : source.Positions) {
            if (!std::isfinite(p)) return bad("a slice has no position.");
        }
    }
    return {};
}

Result<std::unique_ptr<TRawData>> TRawData::Create(VolumeSource source, const VolumeSettings& settings) {
    if (const auto checked = Check(source); !checked) return tl::unexpected(checked.error());
    std::unique_ptr<TRawData> volume(new TRawData);
    if (source.Arrange) {
        ArrangedVolume arranged = ArrangeVolume(source, settings);
        volume->m_voxels = std::move(arranged.Voxels);
        volume->m_dims = arranged.Dims;
        volume->m_spacing = arranged.Spacing;
        volume->m_origin = arranged.Origin;
        volume->m_altered = arranged.Altered;
        volume->m_notices = arranged.Notices;
    } else {
        volume->m_voxels = std::move(source.Voxels);
        volume->m_dims = source.Dims;
        volume->m_spacing = source.Spacing;
        const std::size_t slices = source.Dims[2];
        if (!source.Positions.empty()) {
            // Positions hold the x of all slices, then all y, then all z. With 100 slices, the
            // first slice's are at 0, 100 and 200.
            volume->m_origin = {{source.Positions[0], source.Positions[slices], source.Positions[2 * slices]}};
        }
    }
    volume->m_initialOrigin = volume->m_origin;
    StudyPlace::Of(*volume);  // goes with it from now on
    // The range of values is read from the image, and ChooseWindow may need that range, so the
    // order matters.
    volume->UpdateImage();
    double range[2];
    volume->m_image->GetScalarRange(range);
    volume->m_scalarRange = {int(range[0]), int(range[1])};
    volume->BoneHU = settings.BoneHU;
    volume->WindowWidth = source.WindowWidth;
    volume->WindowLevel = source.WindowLevel;
    volume->ChooseWindow(settings);
    return volume;
}

TRawData::~TRawData() = default;

// With 2 the window spans the volume's values, with 1 it comes from the settings, and otherwise
// the source's stays. A width below 1, as a volume of one single value gives with 2, becomes 1200
// around 600, which shows 0 to 1200.
void TRawData::ChooseWindow(const VolumeSettings& settings) {
    if (settings.OverrideDefaultWL == 2) {
        CalcAutoContrastValues(WindowWidth, WindowLevel);
    } else if (settings.OverrideDefaultWL == 1) {
        WindowWidth = settings.DefaultWW;
        WindowLevel = settings.DefaultWL;
    }
    if (WindowWidth < 1) WindowWidth = 1200, WindowLevel = 600;
    m_initialWindow = {WindowWidth, WindowLevel};
}

// Values from -1000 to 3000 give width 4000 and level 1000.
void TRawData::CalcAutoContrastValues(int& width, int& level) const {
    width = m_scalarRange[1] - m_scalarRange[0];
    level = (m_scalarRange[1] + m_scalarRange[0]) / 2;
}

vtkImageData* TRawData::Image() const {
    return m_image;
}

// Replaces the image object; whoever keeps a pointer to it must fetch the new one on the signal.
void TRawData::UpdateImage() {
    m_image = WrapVoxels(m_voxels.get(), m_dims, m_spacing);
    emit ImageChanged();
}

double TRawData::GetDataSpacing() const {
    return std::min({m_spacing[0], m_spacing[1], m_spacing[2]});
}

double TRawData::GetMaxSpacing() const {
    return std::max({m_spacing[0], m_spacing[1], m_spacing[2]});
}

// With 400 x 400 x 200 voxels of 0.2, 0.2 and 0.4 mm the unit is 0.2 mm, and the volume measures
// 400 on each axis.
std::array<double, 3> TRawData::Get3DDims() const {
    const double unit = GetDataSpacing();
    return {m_dims[0] * m_spacing[0] / unit, m_dims[1] * m_spacing[1] / unit, m_dims[2] * m_spacing[2] / unit};
}

MmLength TRawData::Get3DMinDim() const {
    return {std::min({m_dims[0] * m_spacing[0], m_dims[1] * m_spacing[1], m_dims[2] * m_spacing[2]})};
}

VolumeLength TRawData::GetDirectionSpacing(const VolumeVector& d) const {
    double sum = 0;
    for (int a = 0; a < 3; ++a) sum += std::abs(d.v[a]) * m_spacing[a];
    return {sum / GetDataSpacing()};
}

/// The same calculation on each axis, from one measure to another.
template <class To, class From, class Formula>
static To ForEachAxis(const From& p, Formula formula) {
    return {{formula(p.v[0], 0), formula(p.v[1], 1), formula(p.v[2], 2)}};
}

VolumePoint TRawData::ConvertRaw_3D(const VoxelPoint& p) const {
    const double unit = GetDataSpacing();
    return ForEachAxis<VolumePoint>(p, [&](double x, int a) { return x * m_spacing[a] / unit; });
}

VoxelPoint TRawData::Convert3D_Raw(const VolumePoint& p) const {
    const double unit = GetDataSpacing();
    return ForEachAxis<VoxelPoint>(p, [&](double x, int a) { return x / m_spacing[a] * unit; });
}

// Only this measure and its inverse know the origin. With a unit of 0.2 mm and an origin of -50,
// the coordinate 20 becomes 4 - 50 = -46 mm.
MmPoint TRawData::Convert3D_mm(const VolumePoint& p) const {
    const double unit = GetDataSpacing();
    return ForEachAxis<MmPoint>(p, [&](double x, int a) { return x * unit + m_origin.v[a]; });
}

VolumePoint TRawData::Convertmm_3D(const MmPoint& p) const {
    const double unit = GetDataSpacing();
    return ForEachAxis<VolumePoint>(p, [&](double x, int a) { return (x - m_origin.v[a]) / unit; });
}

MmLength TRawData::ConvertScalar3D_mm(VolumeLength length) const {
    return {length.units * GetDataSpacing()};
}

VolumeLength TRawData::ConvertScalar_mm_3D(MmLength length) const {
    return {length.mm / GetDataSpacing()};
}

// All axes are divided by the longest side, so the proportions stay and only that side reaches 1.
std::array<double, 3> TRawData::Convert3D_CUDA(const VolumePoint& p) const {
    double b[6];
    m_image->GetBounds(b);
    const double longest = std::max({b[1] - b[0], b[3] - b[2], b[5] - b[4]});
    if (longest <= 0) return {0, 0, 0};
    return {(p.v[0] - b[0]) / longest, (p.v[1] - b[2]) / longest, (p.v[2] - b[4]) / longest};
}

bool TRawData::PointInsideRaw(const VoxelPoint& p) const {
    for (int a = 0; a < 3; ++a) {
        // Written as a negation so that NaN counts as outside. An index of 9.9 is still inside ten
        // voxels, 10 isn't.
        if (!(p.v[a] >= 0 && p.v[a] < m_dims[a])) return false;
    }
    return true;
}

bool TRawData::PointInside3D(const VolumePoint& p) const {
    return PointInsideRaw(Convert3D_Raw(p));
}

VolumePoint TRawData::ClipPointTo3D(const VolumePoint& p) const {
    const auto extent = Get3DDims();
    // Stops one volume unit before the end, which isn't the last voxel on coarser axes: 200 slices
    // of two units end at 399 here, but at 199 * 2 = 398 in Clip3DToRawDomain.
    return ForEachAxis<VolumePoint>(p, [&](double x, int a) { return std::min(std::max(x, 0.0), extent[a] - 1); });
}

VolumePoint TRawData::Clip3DToRawDomain(const VolumePoint& p) const {
    return ConvertRaw_3D(ClipRawToRawDomain(Convert3D_Raw(p)));
}

VoxelPoint TRawData::ClipRawToRawDomain(const VoxelPoint& p) const {
    return ForEachAxis<VoxelPoint>(p, [&](double x, int a) { return std::min(std::max(x, 0.0), m_dims[a] - 1.0); });
}

std::optional<int> TRawData::GetRawIntensityValue(const VolumePoint& p) const {
    const VoxelPoint voxel = Convert3D_Raw(p);
    if (!PointInsideRaw(voxel)) return std::nullopt;
    // The check above rules out negative indices, so the cast rounds down: 3.9 reads voxel 3,
    // without interpolation.
    return GetPixelValue(int(voxel.v[0]), int(voxel.v[1]), int(voxel.v[2]));
}
