#include "VexelCAD/tools/registration/PicturePlane.h"

#include "VexelCAD/document/objects/xMeshLabel.h"

using ml::vec3d;

/// Its points run from the lower left corner to the upper right one, row by row.
PicturePlane::PicturePlane(const xMeshLabel& picture) {
    const auto points = picture.GetMesh()->Points();
    if (points.size() < 4) return;
    const auto at = [&](std::size_t id) {
        vec3d place(points[id]);
        picture.GetTransform()->TransformPoint(place.data(), place.data());
        return place;
    };
    const vec3d corner = at(0), across = at(points.size() - 1) - corner;
    middle = corner + across / 2.;
    right = normalized(at(1) - corner);
    width = dot(across, right);
    height = length(across - right * width);
    up = (across - right * width) / height;
    front = cross(right, up);
}
