#pragma once

#include "VexelView/panorama/TCurveSource.h"
#include "VexelView/panorama/xCPR.h"

class TRawData;

/// The panoramic picture of a volume along a curve, and that curve sample by sample: sample i is what column i shows,
/// and its binormal points to row 0.
class TCPRReslicer : public TCurveSource {
public:
    /// `volume` must outlive the reslicer.
    explicit TCPRReslicer(const TRawData& volume);
    ~TCPRReslicer() override;

    /// The curve, and for each of its points the direction in which rows rise. Fewer than two points empty the picture.
    void SetInput(std::vector<VoxelPoint> points, std::vector<VolumeVector> directions);
    int InputCount() const { return int(m_input.size()); }

    double GetCPRHeight() const { return m_height; }
    void SetCPRHeight(double mm) { m_height = mm; }
    /// The slab across the curve; 0: a single surface.
    void SetCPRThickness(double mm) { m_thickness = mm; }
    void SetCPRFilterMode(TFilterMode mode) { m_mode = mode; }

    /// Computes picture and samples. False without a curve that is at least one voxel long.
    bool PerformCPR();

    /// Empty until PerformCPR succeeds.
    const CPRImage& GetOutputImage() const { return m_image; }

private:
    const TRawData& m_volume;
    std::vector<VoxelPoint> m_input;
    std::vector<VolumeVector> m_directions;
    CPRImage m_image;
    TFilterMode m_mode = TFilterMode::MPR;
    double m_thickness = 0;
    double m_height = 40;
};
