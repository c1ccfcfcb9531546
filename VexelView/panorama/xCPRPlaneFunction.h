#pragma once

#include <vtkImplicitFunction.h>

#include <array>
#include <vector>

class TCurveSource;
class vtkPoints;
class vtkTransform;

/// Signed distance to the surface of a panorama, positive where the curve's normals point. Its zero contour on a mesh
/// is what the panorama shows of it. Evaluations may run on several threads, but not beside UpdateCurveSource.
class xCPRPlaneFunction : public vtkImplicitFunction {
public:
    vtkTypeMacro(xCPRPlaneFunction, vtkImplicitFunction);
    static xCPRPlaneFunction* New();

    /// `transform` brings the curve into the space of the points to evaluate; it may be null. Both must live on.
    bool SetCurveSource(const TCurveSource* source, vtkTransform* transform);
    /// Follows curve and transform. False when nothing had changed.
    bool UpdateCurveSource();

    using vtkImplicitFunction::EvaluateFunction;
    double EvaluateFunction(double x[3]) override;
    /// One value for each point. Never 0, so that a contour doesn't pass through vertices.
    void EvaluateFunction(vtkPoints* points, float* values) const;
    void EvaluateGradient(double x[3], double gradient[3]) override;
    int FindNearestPoint(const double x[3], int guess = -1) const;  ///< quick where the guess is near; -1: no samples

protected:
    xCPRPlaneFunction() = default;

private:
    struct Box {
        std::array<float, 3> Low, High;
    };
    void BoxRuns();
    /// `guess`: a sample that may be near, or -1.
    int Nearest(const float x[3], int guess) const;
    float Value(const float x[3], int sample) const;

    const TCurveSource* m_source = nullptr;
    vtkTransform* m_transform = nullptr;
    std::vector<float> m_points, m_normals;
    std::vector<Box> m_boxes;
};
