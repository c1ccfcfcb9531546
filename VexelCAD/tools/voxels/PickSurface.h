#pragma once

#include <optional>

#include "VexelCAD/library/ml/vec3.h"

class xViewWidget;
class xVisualObject;

/// A place on the surface of a volume or a mesh, in the world.
struct SurfacePlace {
    xVisualObject* object = nullptr;
    ml::vec3d point, normal;  ///< the normal leads out; zero where there is none
};

/// The nearest one under a pixel of a space view, on the selected objects that aren't locked. Nothing where another
/// object covers them.
std::optional<SurfacePlace> PickSurface(int x, int y, xViewWidget* view);

/// Whether a mesh that can't be seen through lies before a point of a space view, which is under the pixel.
bool IsCovered(int x, int y, xViewWidget* view, const ml::vec3d& point);

/// Out of the object's surface, next to a point in the world. Zero when it has none there.
ml::vec3d GetSurfaceNormal(const xVisualObject& object, const ml::vec3d& point);
