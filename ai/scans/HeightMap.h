#pragma once

#include "VexelCAD/library/ml/frame.h"
#include "ai/runtime/Model.h"
#include "ai/scans/FindScanTeeth.h"

namespace ai {

/// From where a scan is seen: `up` leads out of its crowns, `front` to the lips.
struct ScanPose {
    ml::vec3d up, front;
};

/// How high a scan reaches in each pixel, seen with the lips up. So its network wants it.
class HeightMap {
public:
    static constexpr int kSide = 224;
    static constexpr double kPixel = .35;  ///< mm

    HeightMap(std::span<const ml::vec3f> points, const ScanPose& pose);

    Tensor Input() const;
    bool IsThere(int column, int row) const { return m_heights[At(column, row)] > kNothing; }
    ml::vec3d Place(int column, int row) const;
    /// At the first pixel's corner: x to the right, y to the lips, z to the viewer.
    ml::frame Frame() const { return {m_right * m_left + m_back * m_top, m_right, -m_back, m_up}; }
    /// Towards the viewer; only its differences mean something.
    float Height(int column, int row) const { return m_heights[At(column, row)]; }

private:
    static constexpr float kNothing = -1e9f;
    static int At(int column, int row) { return row * kSide + column; }

    ml::vec3d m_right, m_back, m_up;
    double m_left = 0, m_top = 0;  ///< of the first pixel
    std::vector<float> m_heights;
};

/// Points all over a surface, dense enough for every pixel.
std::vector<ml::vec3f> Scatter(const Scan& scan);

}  // namespace ai
