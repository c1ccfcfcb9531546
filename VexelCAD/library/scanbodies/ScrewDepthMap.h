#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/ToothPose.h"

/// Looks down the axis of an abutment, onto what its screw or driver goes into: how deep the surface lies there.
class ScrewDepthMap {
public:
    static constexpr int Size = 300;          ///< pixels in a row, and rows
    static constexpr double Pixel = 0.01;     ///< mm
    static constexpr double Diameter = 2.55;  ///< mm; of the widest screw head

    /// `frame`: of the abutment, in the mesh, with its axis along z. `from`: the height there at which the look begins.
    ScrewDepthMap(const ml::rtree::triangles& surface, const teeth::ToothPose& frame, double from);

    /// Row by row: under the highest place that was seen, in mm; -1 where there is nothing, or beside the screw.
    const std::vector<float>& Depths() const { return m_depths; }
    /// How high the surface lies in the abutment's frame.
    std::optional<double> HeightAt(int column, int row) const;
    /// Where a pixel lies there.
    static double Place(int index) { return (index - Size / 2) * Pixel; }

private:
    std::vector<float> m_depths;
    double m_highest = 0;
};
