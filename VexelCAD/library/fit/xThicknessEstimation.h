#pragma once

#include <vtkFloatArray.h>
#include <vtkImageData.h>
#include <vtkSmartPointer.h>

#include <array>
#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// How thick the walls of a closed body are at each of its points: from there a cone of rays looks for the opposite
/// side. Comes with texture coordinates and strips of colours, so that a mesh can show it.
class xThicknessEstimation {
public:
    /// Walls count as at most this thick, in millimetres.
    static constexpr float Most = 15;

    /// The mesh must stay as it is and outlive this object.
    explicit xThicknessEstimation(xPolyData* mesh);

    void SetNumberOfRays(int rays) { m_rays = rays; }
    /// The full opening angle of the cone.
    void SetConeAngle(float degrees);
    void SetTextureResolution(int texels) { m_texels = texels; }
    /// What CreateMinThicknessTexture shows as too thin, in millimetres.
    void SetMinThickness(float thickness) { m_least = thickness; }

    /// After a failure or a cancel the last estimate stays.
    Status EstimateThickness(Job& job = Job::Silent());
    /// One value a point; empty before an estimate.
    const std::vector<float>& GetThickness() const { return m_thickness; }
    const std::array<float, 2>& GetRange() const { return m_range; }

    /// From red, the thinnest, over green to blue.
    void CreateThicknessTexture();
    /// Red up to the least thickness, green from 2 mm above it.
    void CreateMinThicknessTexture();
    vtkImageData* GetTexture() const { return m_texture; }
    vtkImageData* GetTextureThreshold() const { return m_threshold; }
    vtkFloatArray* GetTCoords() const { return m_coordinates; }

private:
    xPolyData* m_mesh;
    int m_rays = 100, m_texels = 1024;
    float m_angle, m_least = 2;
    std::vector<float> m_thickness;
    std::array<float, 2> m_range{};
    vtkSmartPointer<vtkFloatArray> m_coordinates;
    vtkSmartPointer<vtkImageData> m_texture, m_threshold;
};
