#pragma once

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace generic_teeth {

/// A crown as the zero surface of a function that is negative inside and near the surface about a distance. x leads to
/// the back of the arch, y to the cheek, z from the neck to the biting surface.
class CrownSurface {
public:
    /// `pontic`: rounded off below, where it lies on the gum. Otherwise it goes on downwards.
    CrownSurface(const CrownForm& form, bool pontic) : m(form), m_pontic(pontic) {}

    double operator()(const ml::vec3d& q) const;
    /// The nearest point of the surface, from a point near it.
    ml::vec3d Project(ml::vec3d q) const;
    /// Where a ray from the crown's middle leaves it.
    ml::vec3d Cast(const ml::vec3d& direction) const;
    /// The neck's line in the direction of (cosine, sine).
    ml::vec3d Neck(double cosine, double sine) const;
    ml::vec3d Middle() const;

private:
    double Body(const ml::vec3d& q, double valley) const;
    double Top(double x, double y, double& valley) const;
    double FrontTop(double x) const;
    double FrontRelief(const ml::vec3d& q, double t, double middle) const;
    double NeckHeight(double x) const;

    const CrownForm& m;
    bool m_pontic;
};

}  // namespace generic_teeth
