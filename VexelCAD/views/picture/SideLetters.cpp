/*
 * Turns directions in the patient's space into letters for a picture's edges, the vertical pair
 * before the horizontal one.
 */
#include "VexelCAD/views/picture/SideLetters.h"

#include <vtkCamera.h>
#include <vtkMath.h>

#include <cmath>

/// What lies at the start and at the end of a way through the patient.
static QString Ends(const double* way) {
    static constexpr const char* names[3][2] = {{"RL", "LR"}, {"AP", "PA"}, {"IS", "SI"}};
    const double length = vtkMath::Norm(way);
    // Two axes can't both pass, as 0.8² + 0.8² is more than 1. (0, 0, -2) gives "SI"; a way at 45
    // degrees reaches only 0.71 and stays blank.
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(way[axis]) > 0.8 * length) return QString(names[axis][way[axis] < 0]);
    return QStringLiteral("  ");
}

QString SideLetters(const double* right, const double* up) {
    const double down[] = {-up[0], -up[1], -up[2]};
    return Ends(down) + Ends(right);
}

QString SideLetters(vtkCamera& camera) {
    const double* const ahead = camera.GetDirectionOfProjection();
    double right[3], up[3];
    vtkMath::Cross(ahead, camera.GetViewUp(), right);
    vtkMath::Cross(right, ahead, up);
    return SideLetters(right, up);
}

QString SectionLetters(const double* right, const double* outwards) {
    const double side = vtkMath::Dot(right, outwards);
    // A zero `outwards` makes this 0 > 0, hence blank.
    const bool told = std::abs(side) > 0.3 * vtkMath::Norm(right) * vtkMath::Norm(outwards);
    return !told ? QStringLiteral("    ") : side > 0 ? QStringLiteral("  LB") : QStringLiteral("  BL");
}
