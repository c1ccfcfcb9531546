#pragma once

#include <optional>

#include "VexelCAD/library/ml/vec3.h"

class xMeshLabel;

/// A place on a surface and the way out of it, in the world.
struct SurfacePlace {
    ml::vec3d Point, Normal;
    double Radius = 0;  ///< of a circle around it
};
SurfacePlace FindPlace(const xMeshLabel& object, const ml::vec3d& near);
/// The middle of the flat face around there.
SurfacePlace FindFlatFace(const xMeshLabel& object, const ml::vec3d& near);
/// The middle of the round edge near there, such as the rim of a post or of a hole. Nothing where no edge bends evenly.
std::optional<SurfacePlace> FindCircle(const xMeshLabel& object, const ml::vec3d& near);
