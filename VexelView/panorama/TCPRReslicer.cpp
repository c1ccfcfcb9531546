/*
 * Runs the xCPR engine along the input curve and turns its columns into the inherited curve
 * samples, so that both describe the same places. Picture and samples are cleared together before
 * a run, so a failed one leaves both empty.
 */
#include "VexelView/panorama/TCPRReslicer.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/OpacityFunction.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/settings/xIni.h"

using namespace views;

TCPRReslicer::TCPRReslicer(const TRawData& volume) : m_volume(volume) {}
TCPRReslicer::~TCPRReslicer() = default;

void TCPRReslicer::SetInput(std::vector<VoxelPoint> points, std::vector<VolumeVector> directions) {
    m_input = std::move(points);
    m_directions = std::move(directions);
    m_image = {};
    InitSpline(0);
}

bool TCPRReslicer::PerformCPR() {
    m_image = {};
    InitSpline(0);
    if (m_input.size() < 2) return false;
    xCPR engine(
        {m_volume.GetMainImageArray(), m_volume.GetRawDims(), m_volume.GetRawSpacing(), m_volume.ScalarRange()[0]});
    engine.SetInputCurve(m_input, m_directions);
    engine.FilterMode = m_mode;
    engine.Thickness = m_thickness;
    if (m_mode >= TFilterMode::TMP1) engine.Opacity = LoadOpacityFunction(m_mode);
    engine.InnerWeight = ReadFloatSetting({}, "CPR_inner_opacity", 1);
    engine.OuterWeight = ReadFloatSetting({}, "CPR_outer_opacity", 1);
    m_image = engine.PerformCPR(m_height);
    if (m_image.Empty()) return false;

    InitSpline(m_image.Columns);
    // The points are all converted first, because Slope needs a sample's neighbours.
    for (int i = 0; i < Count(); ++i) m_points[i] = m_volume.ConvertRaw_3D(engine.Columns()[i].Point);
    for (int i = 0; i < Count(); ++i) {
        const VolumeVector down = -VolumeVector::From(engine.Columns()[i].Up.data());
        m_tangents[i] = Slope(m_points, i);
        if (Length(m_tangents[i]) == 0) m_tangents[i] = {{1, 0, 0}};
        // With Up (0,0,-1) and tangent (1,0,0), down is (0,0,1), the normal (0,1,0) and the
        // binormal (0,0,1): down without its part along the tangent.
        m_normals[i] = Unit(Cross(down, m_tangents[i]));
        m_binormals[i] = Unit(Cross(m_tangents[i], m_normals[i]));
    }
    MeasureSteps();
    FindNormalFlip();
    return true;
}
