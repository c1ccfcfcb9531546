#pragma once

#include "VexelCAD/library/ml/vec3.h"

class xMeshLabel;

/// A place on a surface and the way out of it, in the world.
struct SurfacePlace {
    ml::vec3d Point, Normal;
};
SurfacePlace FindPlace(const xMeshLabel& object, const ml::vec3d& near);
/// The middle of the flat face around there.
SurfacePlace FindFlatFace(const xMeshLabel& object, const ml::vec3d& near);
