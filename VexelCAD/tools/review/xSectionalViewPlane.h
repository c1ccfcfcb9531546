#pragma once

#include <vtkNew.h>
#include <vtkPlane.h>

#include <vector>

#include "VexelCAD/document/observers/xLambdaObserver.h"
#include "VexelCAD/library/ml/vec3.h"

/// The plane through the document's objects that the sectional view looks at. Callbacks without arguments hear of every
/// change.
class xSectionalViewPlane : public xLambdaObserver {
public:
    enum class TRotate { Normal, ViewUp, Across };
    static constexpr double HalfSize = 10;  ///< of what is drawn of it, in mm

    /// Its normal looks at the viewer. What is given needs no unit length, and `viewUp` only a part along the plane.
    void Update(const ml::vec3d& origin, const ml::vec3d& normal, const ml::vec3d& viewUp);
    /// About its origin, by an angle in radians.
    void Rotate(TRotate axis, double angle);
    /// Against its normal, a tenth of a millimetre a step; back along the spline, with its turns, when it has one.
    void Push(double steps);
    /// A curve with a place for each step, and the place where the plane stands. Without places it has none.
    void SetSpline(std::vector<ml::vec3d> places = {}, int at = 0);
    bool IsInitialized() const { return ml::length2(m_up) > 0; }

    vtkPlane* GetPlane() const { return m_plane; }
    ml::vec3d GetOrigin() const { return ml::vec3d(m_plane->GetOrigin()); }
    ml::vec3d GetNormal() const { return ml::vec3d(m_plane->GetNormal()); }
    const ml::vec3d& GetViewUp() const { return m_up; }
    ml::vec3d GetRight() const { return cross(m_up, GetNormal()); }
    /// A place on it, `x` to the right and `y` upwards from its origin.
    ml::vec3d At(double x, double y) const { return GetOrigin() + GetRight() * x + m_up * y; }

private:
    /// Of the spline.
    ml::vec3d Tangent(int at) const;

    vtkNew<vtkPlane> m_plane;
    ml::vec3d m_up;
    std::vector<ml::vec3d> m_spline;
    int m_at = 0;
};
