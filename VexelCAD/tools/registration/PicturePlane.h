#pragma once

#include "VexelCAD/library/ml/vec3.h"

class xMeshLabel;

/// How a picture lies in the world.
struct PicturePlane {
    explicit PicturePlane(const xMeshLabel& picture);

    ml::vec3d middle, right, up;
    ml::vec3d front;  ///< to whoever looks at it
    double width = 0, height = 0;
};
