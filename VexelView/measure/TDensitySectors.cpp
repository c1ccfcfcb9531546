/*
 * Measures bone density in a hollow cylinder cut into cells and turns the cell means into a depth
 * profile, a statistic, colours, a table or the cells seen on a slice. InitArray sets the grid and
 * Set3DPosition the place, and both reset the values to 0. UpdateSectorValue samples the volume
 * and stores one cell in m_values. The profile, the table and Cut refresh the cells they use
 * through it, while GetBoneDensityStatistic takes the stored values as they are. Levels count
 * upwards from the base, but the profile and the table start at the top.
 */
#include "VexelView/measure/TDensitySectors.h"

#include <cmath>

#include "VexelView/core/TRawData.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"

using namespace views;

// The thickness setting is in millimetres and is converted here, whereas SetThickness takes volume
// units as they are. The volume is held by reference and has to outlive this object.
TDensitySectors::TDensitySectors(const TRawData& volume)
    : GreenHU(ReadIntegerSetting("BoneDensity", "HUGreen", 1500)),
      RedHU(ReadIntegerSetting("BoneDensity", "HURed", -500)),
      m_volume(volume),
      m_thickness(volume.ConvertScalar_mm_3D({ReadFloatSetting("BoneDensity", "thickness", 2)}).units) {}

// A negative count becomes 0 and leaves m_values empty, which GetSectorIndex,
// GetBoneDensityStatistic and Cut test before they divide by a count.
void TDensitySectors::InitArray(int levels, int rings, int sectors) {
    m_levels = std::max(levels, 0);
    m_rings = std::max(rings, 0);
    m_sectors = std::max(sectors, 0);
    m_values.assign(std::size_t(m_levels) * m_rings * m_sectors, 0);
}

void TDensitySectors::Set3DPosition(const VolumePoint& centre, const VolumeVector& axis, const VolumeVector& reference,
                                    double length, double innerRadius) {
    m_axis = axis;
    m_reference = reference;
    m_length = length;
    m_innerRadius = innerRadius;
    // Heights are measured from this end of the axis: with a length of 10 the base lies 5 units
    // before the centre, and level 0 starts there.
    m_base = centre - axis * (length / 2);
    std::fill(m_values.begin(), m_values.end(), 0);
}

// Places.

VolumeVector TDensitySectors::Direction(double angle) const {
    return Rotated(m_reference, -angle, m_axis);
}

// Gives the angle from the reference in the range from 0 to a full turn, negated as in Direction.
// A quarter turn below zero becomes three quarters. A tiny negative angle can round to the full
// turn itself, so callers limit the sector they compute from it.
double TDensitySectors::AngleOf(const VolumeVector& way) const {
    const double angle = -std::atan2(Dot(m_axis, Cross(m_reference, way)), Dot(m_reference, way));
    return angle < 0 ? angle + 2 * M_PI : angle;
}

// With an inner radius of 2, a thickness of 2 and 4 rings, ring 1 starts at radius 2.5. Sector 2
// of 8 starts a quarter turn from the reference.
VolumePoint TDensitySectors::GetSectorPoint(int level, int ring, int sector) const {
    const double radius = m_innerRadius + ring * m_thickness / m_rings;
    return m_base + m_axis * (level * m_length / m_levels) + Direction(2 * M_PI * sector / m_sectors) * radius;
}

int TDensitySectors::GetSectorIndex(const VolumePoint& point) const {
    const double height = Dot(point - m_base, m_axis);
    // Without its part along the axis, the vector's length is the distance from the axis and its
    // direction gives the sector.
    const VolumeVector out = point - (m_base + m_axis * height);
    const double wall = views::Length(out) - m_innerRadius;
    if (m_values.empty() || height < 0 || height > m_length || wall <= 0 || wall >= m_thickness) return -1;
    // A point exactly at the upper end would give level m_levels, one too many, so it counts as
    // part of the last level.
    const int level = std::min(int(height * m_levels / m_length), m_levels - 1);
    const int sector = std::min(int(AngleOf(out) * m_sectors / (2 * M_PI)), m_sectors - 1);
    // With 4 rings and 8 sectors, level 2, ring 1, sector 3 is (2 * 4 + 1) * 8 + 3 = 75.
    return Index(level, int(wall * m_rings / m_thickness), sector);
}

// Values.

double TDensitySectors::UpdateSectorValue(int level, int ring, int sector) {
    const VolumePoint corner = GetSectorPoint(level, ring, sector);
    // Three edges from one corner stand for the whole cell, which is sampled as a slanted box with
    // flat sides.
    const VolumeVector around = GetSectorPoint(level, ring, sector + 1) - corner,
                       out = GetSectorPoint(level, ring + 1, sector) - corner,
                       up = GetSectorPoint(level + 1, ring, sector) - corner;
    // Five steps each way; on the axis itself there is no way around.
    const int turns = views::Length(around) > 1e-5 ? 5 : 1;
    double sum = 0;
    for (int a = 0; a < 5; ++a) {
        for (int b = 0; b < 5; ++b) {
            for (int c = 0; c < turns; ++c) {
                // The steps run from 0 to 0.8 of each edge. They stop short of the far faces,
                // where the neighbouring cells begin.
                const VolumePoint at = corner + up * (a / 5.) + out * (b / 5.) + around * (c / 5.);
                const VoxelPoint voxel = m_volume.ClipRawToRawDomain(m_volume.Convert3D_Raw(at));
                sum += m_volume.GetPixelValue(int(voxel.v[0]), int(voxel.v[1]), int(voxel.v[2]));
            }
        }
    }
    // The divisor is the number of samples taken: 125 as a rule, 25 when there is no way around.
    return m_values[std::size_t(Index(level, ring, sector))] = sum / (25 * turns);
}

void TDensitySectors::UpdateAllSectors() {
    for (int level = 0; level < m_levels; ++level) {
        for (int ring = 0; ring < m_rings; ++ring) {
            for (int sector = 0; sector < m_sectors; ++sector) UpdateSectorValue(level, ring, sector);
        }
    }
}

// Rounds halves upwards, also below zero: 2.5 becomes 3 and -2.5 becomes -2.
static double Whole(double value) {
    return std::floor(value + 0.5);
}

std::vector<double> TDensitySectors::GetBoneDensityFunction(double& mean) {
    UpdateAllSectors();
    const std::size_t cells = std::size_t(m_rings) * m_sectors;
    std::vector<double> profile;
    mean = 0;
    // Without cells in a level the loop doesn't run, which avoids a division by zero; the profile
    // is then empty and the mean 0.
    for (int level = m_levels - 1; level >= 0 && cells > 0; --level) {
        double sum = 0;
        for (std::size_t i = 0; i < cells; ++i) sum += Whole(m_values[level * cells + i]);
        profile.push_back(sum / double(cells));
        // Each level has the same number of cells, so the mean of the level means is also the mean
        // of the rounded cell values.
        mean += profile.back() / m_levels;
    }
    return profile;
}

TDensitySectors::Statistic TDensitySectors::GetBoneDensityStatistic() const {
    Statistic found;
    if (m_values.empty()) return found;
    for (const double value : m_values) found.Sum += Whole(value);
    found.Mean = found.Sum / double(m_values.size());
    double squares = 0;
    // The deviation uses the unrounded values, but the mean they are compared with comes from
    // rounded ones.
    for (const double value : m_values) squares += (value - found.Mean) * (value - found.Mean);
    found.Deviation = std::sqrt(squares / double(m_values.size()));
    return found;
}

QColor TDensitySectors::GetColorFromHU(double value, int alpha) const {
    // With the default ends of -500 and 1500, a value of 500 gives t = 0.5, hence red and green of
    // 127 each. The lower limit on the divisor matters when both ends are equal.
    const double t = value > GreenHU ? 1 : std::clamp((value - RedHU) / std::max(GreenHU - RedHU, 1e-9), 0., 1.);
    return {int(255 * (1 - t)), int(255 * t), 0, alpha};
}

Status TDensitySectors::ExportBoneDensity(const QString& path) {
    UpdateAllSectors();
    QByteArray table = ";";
    for (int s = 0; s < m_sectors; ++s) table += "Vox" + QByteArray::number(s) + ';';
    for (int level = m_levels - 1; level >= 0; --level) {
        table += '\n';
        for (int ring = 0; ring < m_rings; ++ring) {
            // Levels are numbered from the top: of 10 levels, index 9 is written as Level1. Rings
            // and sectors keep their indices from 0. The extra line break before the ring loop
            // leaves a blank line above each level.
            table += "\nLevel" + QByteArray::number(m_levels - level) + "_Cap" + QByteArray::number(ring) + ';';
            for (int s = 0; s < m_sectors; ++s)
                table += QByteArray::number(int(Whole(m_values[std::size_t(Index(level, ring, s))]))) + "; ";
        }
    }
    return WriteFile(path, table);
}

std::vector<TDensitySectors::Cell> TDensitySectors::Cut(const ViewPlane& slice, bool& across) {
    std::vector<Cell> cells;
    // Returning here leaves `across` as the caller set it.
    if (m_values.empty() || m_length <= 0) return cells;
    const double along = Dot(slice.Normal, m_axis);
    // For vectors of length 1 the cross product is the sine of the angle between them, so the
    // normal may lean about 5.7 degrees from the axis.
    across = views::Length(Cross(slice.Normal, m_axis)) < 0.1;
    if (across) {
        // Solves for the height at which the axis meets the slice. In this branch `along` is close
        // to 1 or -1, so the division is harmless, and its sign cancels that of a reversed normal.
        const double height = Dot(slice.Origin - m_base, slice.Normal) / along;
        if (height < 0 || height > m_length) return cells;
        const int level = std::min(int(m_levels * height / m_length), m_levels - 1);
        for (int s = 0; s < m_sectors; ++s) {
            for (int r = 0; r < m_rings; ++r) {
                cells.push_back({{GetSectorPoint(level, r, s), GetSectorPoint(level, r + 1, s),
                                  GetSectorPoint(level, r + 1, s + 1), GetSectorPoint(level, r, s + 1)},
                                 UpdateSectorValue(level, r, s)});
            }
        }
        return cells;
    }
    const double distance = std::abs(Dot(m_base - slice.Origin, slice.Normal));
    // A slice that is neither nearly across nor nearly along the axis shows nothing, nor does one
    // that passes the base further away than the outer radius.
    if (std::abs(along) >= 0.1 || distance > m_innerRadius + m_thickness) return cells;
    const double angle = AngleOf(Unit(Cross(slice.Normal, m_axis)));
    // The cross product points sideways within the slice, and the second column lies half a turn
    // further. With 8 sectors, an angle of 5.0 gives sector 6, and the opposite angle of about
    // 1.86 gives sector 2.
    for (const double side : {angle, std::fmod(angle + M_PI, 2 * M_PI)}) {
        const int s = std::min(int(m_sectors * side / (2 * M_PI)), m_sectors - 1);
        for (int level = 0; level < m_levels; ++level) {
            for (int r = 0; r < m_rings; ++r) {
                cells.push_back({{GetSectorPoint(level, r, s), GetSectorPoint(level, r + 1, s),
                                  GetSectorPoint(level + 1, r + 1, s), GetSectorPoint(level + 1, r, s)},
                                 UpdateSectorValue(level, r, s)});
            }
        }
    }
    return cells;
}
