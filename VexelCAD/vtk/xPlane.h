#pragma once

#include <vtkPlane.h>

#include <variant>

/// A plane whose values are taken as they are, and that tells of a change only when asked to.
class xPlane : public vtkPlane {
public:
    using Vector = std::variant<const double*, const float*>;  ///< three values

    static xPlane* New();
    vtkTypeMacro(xPlane, vtkPlane);

    using vtkPlane::SetNormal;
    using vtkPlane::SetOrigin;
    void SetOriginNormal(const Vector& origin, const Vector& normal, bool modified);
    void SetNormal(const Vector& normal, bool modified);
    void SetOrigin(const Vector& origin, bool modified);

protected:
    xPlane() = default;
    ~xPlane() override = default;
};
