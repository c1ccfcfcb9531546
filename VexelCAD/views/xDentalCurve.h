#pragma once

#include <vtkSmartPointer.h>

#include <utility>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkImageData;
class vtkMatrix4x4;
class xPolyData;

/// The dental arch, along which the CT is laid flat. Dental coordinates are in mm: along the arch from the patient's
/// right to the left, across it towards the tongue, and upwards from its plane.
class xDentalCurve {
public:
    /// `points` lie on the arch, in the world; at least two that differ. `up` leads out of their plane, to the head.
    xDentalCurve(std::vector<ml::vec3d> points, const ml::vec3d& up);

    /// In the world.
    std::vector<ml::vec3d> GetPoints() const;
    double GetLength() const { return m_step * static_cast<double>(m_samples.size() - 1); }
    ml::vec3d ToWorld(const ml::vec3d& dental) const;
    /// Beyond the ends of the arch, along its last direction.
    ml::vec3d ToDental(const ml::vec3d& world) const;

    /// The CT along the arch, as a volume in dental coordinates that reaches `depth` mm to both sides and `height` mm
    /// up and down.
    vtkSmartPointer<vtkImageData> Unroll(vtkImageData* ct, double depth, double height) const;

    /// Where a surface passes so many mm beside the arch: pairs of points in dental coordinates. The matrix places the
    /// mesh in the world.
    std::vector<std::pair<ml::vec3f, ml::vec3f>> Cut(xPolyData& mesh, vtkMatrix4x4* place, double across) const;

private:
    struct Sample {
        ml::vec3d point, along, across;
    };
    static constexpr double m_step = 0.25;

    std::vector<Sample> m_samples;
    ml::vec3d m_up;
};
