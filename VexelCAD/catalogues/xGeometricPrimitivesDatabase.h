/*
 * Adds to the general store the reading, adding and renaming of primitives, each kept as a type
 * with named sizes and, if custom, a cross-section.
 */
#pragma once

#include "VexelCAD/catalogues/GeometricPrimitive.h"
#include "VexelCAD/catalogues/ProjectStore.h"

/// Simple bodies that the user keeps with their sizes.
class xGeometricPrimitivesDatabase : public ProjectStore {
public:
    explicit xGeometricPrimitivesDatabase(QString folder)
        : ProjectStore(std::move(folder), TMode::CAD_GEOMETRIC_PRIMITIVES_LIBRARY, "GeometricPrimitivesLibrary") {}

    Result<GeometricPrimitive> GetPrimitive(const Entry& entry) const;
    Status AddPrimitive(const QString& name, const GeometricPrimitive& primitive);
    Status RenamePrimitive(const Entry& entry, const QString& name);

private:
    // Makes the function that fills in the project, for AddPrimitive and RenamePrimitive alike.
    static Write Writer(const GeometricPrimitive& primitive);
};
