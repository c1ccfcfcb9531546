#pragma once

#include <QColor>
#include <QImage>
#include <array>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/Result.h"

class TRawData;

/// The bone around an implant: a hollow cylinder divided into levels along the axis, rings outwards and sectors around
/// it, each with the mean value of the volume inside. Lengths are in volume units.
class TDensitySectors {
public:
    /// Takes colours and thickness from the settings.
    explicit TDensitySectors(const TRawData& volume);

    double GreenHU, RedHU;  ///< ends of the colour scale
    void InitArray(int levels, int rings, int sectors);
    /// `reference` is perpendicular to the axis and marks the first sector; both have length 1. All values become 0.
    void Set3DPosition(const VolumePoint& centre, const VolumeVector& axis, const VolumeVector& reference,
                       double length, double innerRadius);
    void SetThickness(double thickness) { m_thickness = thickness; }

    /// A cell's corner next to base, axis and first sector. One past the last index gives the far corners.
    VolumePoint GetSectorPoint(int level, int ring, int sector) const;
    int GetSectorIndex(const VolumePoint& point) const;  ///< -1: outside the cylinder's wall
    double GetValue(int index) const { return m_values[std::size_t(index)]; }
    double UpdateSectorValue(int level, int ring, int sector);
    void UpdateAllSectors();

    /// Mean density of each level, from the top down, and of all.
    std::vector<double> GetBoneDensityFunction(double& mean);
    struct Statistic {
        double Mean = 0, Sum = 0, Deviation = 0;
    };
    Statistic GetBoneDensityStatistic() const;  ///< of the values as they are

    /// From red over yellow to green.
    QColor GetColorFromHU(double value, int alpha) const;
    /// For reports: density over depth, on the classes of bone.
    QImage GetDensityGraph(int width, int height);
    /// A table with one row for each ring of each level.
    Status ExportBoneDensity(const QString& path);

    struct Cell {
        std::array<VolumePoint, 4> Corners;
        double Value;
    };
    /// What a slice shows: one level when it lies across the axis, two columns when it runs along it, else nothing.
    /// `across` tells which.
    std::vector<Cell> Cut(const ViewPlane& slice, bool& across);

private:
    VolumeVector Direction(double angle) const;
    double AngleOf(const VolumeVector& way) const;
    int Index(int level, int ring, int sector) const { return (level * m_rings + ring) * m_sectors + sector; }

    const TRawData& m_volume;
    int m_levels = 0, m_rings = 0, m_sectors = 0;
    double m_innerRadius = 0, m_length = 0, m_thickness = 0;
    VolumeVector m_axis, m_reference;
    VolumePoint m_base;
    std::vector<double> m_values;
};
