#pragma once

#include <QStringList>
#include <map>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

/// The numbers are stored.
enum class TGeometricPrimitiveType : int {
    None,
    Sphere,
    Box,
    Cylinder,
    Cone,
    TruncatedCone,
    Ellipsoid,
    HalfEllipsoid,
    Torus,
    Tube,
    CustomCrossSection,  ///< turned about the upright axis that lies to its right by the offset
};

/// A simple closed body by its sizes in mm, which go by the names that files have for them.
struct GeometricPrimitive {
    TGeometricPrimitiveType type = TGeometricPrimitiveType::Sphere;
    std::map<QString, float> parameters;
    xParametricCrossSection section{};

    /// Those that the shape depends on.
    static QStringList GetNames(TGeometricPrimitiveType type);
    /// Null without a type, or when a size is missing.
    xPolyDataPtr MakeMesh() const;
};
