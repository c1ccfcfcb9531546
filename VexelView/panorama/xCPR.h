#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/ViewTypes.h"

/// What lies along a curve, laid flat. Columns follow the curve from its start; row (Rows - 1) / 2 lies on it.
struct CPRImage {
    int Columns = 0, Rows = 0;
    double ColumnSpacing = 0;   ///< mm between neighbouring columns
    std::vector<short> Values;  ///< row by row

    bool Empty() const { return Values.empty(); }
    int At(int column, int row) const { return Values[std::size_t(row) * Columns + column]; }
};

/// How much a voxel value counts in a projection through a slab.
struct CPROpacityPoint {
    double Value, Opacity;
};

/// Samples a volume on straight sections across a curve, one a voxel step, on all cores.
class xCPR {
public:
    struct Input {
        std::span<const short> Voxels;  ///< must outlive the engine
        std::array<int, 3> Dims{};
        std::array<double, 3> Spacing{1, 1, 1};  ///< mm
        int OutsideValue = 0;                    ///< stands for what lies outside the volume
    };
    explicit xCPR(const Input& volume);

    /// At least two points, and as many directions, of any length, in which the rows rise.
    void SetInputCurve(const std::vector<VoxelPoint>& points, const std::vector<VolumeVector>& directions);

    TFilterMode FilterMode = TFilterMode::MPR;
    double Thickness = 0;  ///< mm through the surface; 0: the surface itself
    /// Weights of the near and the far side of an averaged slab.
    double InnerWeight = 1, OuterWeight = 1;
    std::vector<CPROpacityPoint> Opacity;  ///< empty: every value counts the same

    /// `height` in mm. An empty picture when the curve is shorter than a voxel.
    CPRImage PerformCPR(double height);

    /// The curve's point in a column of the last picture, and the unit direction in which its rows rise.
    struct Column {
        VoxelPoint Point;
        std::array<double, 3> Up;  ///< mm
    };
    const std::vector<Column>& Columns() const { return m_columns; }

private:
    /// Natural cubic splines of all three coordinates: value = A + u (B + u (C + u D)).
    struct Segment {
        std::array<double, 3> A, B, C, D;
        std::array<double, 3> At(double u) const;
    };
    static std::vector<Segment> Spline(const std::vector<std::array<double, 3>>& points);
    static std::array<double, 3> At(const std::vector<Segment>& spline, double t);
    void PlaceColumns(double step);
    double Weight(double value) const;

    Input m_volume;
    std::vector<Segment> m_curve, m_directions;
    std::vector<Column> m_columns;
    std::vector<std::array<double, 3>> m_through;  // unit vectors through the surface, in mm
    double m_spacing = 0;
};
