/*
 * Finds a point on a mesh near a given one, with the direction of the surface there. Both searches
 * start at the closest triangle, work in the object's own frame and go through InWorld only at the
 * end. FindPlace blends the normals around that triangle, while FindFlatFace grows a region of
 * nearly coplanar neighbours and takes its middle. Without a closest triangle both return the
 * given point and the z axis.
 */
#include "VexelCAD/tools/registration/FlatFace.h"

#include <cmath>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/ml/topology.h"

using ml::vec3d;

namespace {

/// Of triangles, as they lie in the object.
struct Faces {
    // Views into the object's mesh, which must stay alive and unchanged while they are used.
    std::span<const ml::vec3f> Points;
    std::span<const ml::triangle_ids> Triangles;

    explicit Faces(const xMeshLabel& object)
        : Points(object.GetMesh()->Points()), Triangles(object.GetMesh()->Triangles()) {}
    vec3d Corner(std::size_t face, std::size_t k) const { return vec3d(Points[Triangles[face][k]]); }
    /// As long as twice the area.
    vec3d Normal(std::size_t face) const {
        return cross(Corner(face, 1) - Corner(face, 0), Corner(face, 2) - Corner(face, 0));
    }
    vec3d Middle(std::size_t face) const { return (Corner(face, 0) + Corner(face, 1) + Corner(face, 2)) / 3.; }
};

SurfacePlace InWorld(const xMeshLabel& object, SurfacePlace own) {
    object.GetTransform()->TransformPoint(own.Point.data(), own.Point.data());
    // A normal needs its own call: the translation must not touch it, and under uneven scaling it
    // would no longer stand upright on the surface.
    object.GetTransform()->TransformNormal(own.Normal.data(), own.Normal.data());
    return own;
}

}  // namespace

SurfacePlace FindPlace(const xMeshLabel& object, const vec3d& near) {
    vec3d point;
    const long long face = object.FindClosestPointOnMesh(near.data(), point.data(), true);
    if (face < 0) return {near, {0, 0, 1}};
    const Faces faces(object);
    const ml::topology::point_poly_connectivity around(faces.Triangles, static_cast<int>(faces.Points.size()));
    vec3d normal;
    // Normals are added at their full length, so large triangles weigh more. A triangle that
    // shares several corners counts once for each, the closest one itself three times.
    for (const auto corner : faces.Triangles[static_cast<std::size_t>(face)])
        for (const int other : around[static_cast<int>(corner)])
            normal += faces.Normal(static_cast<std::size_t>(other));
    return InWorld(object, {point, normalized(normal)});
}

SurfacePlace FindFlatFace(const xMeshLabel& object, const vec3d& near) {
    vec3d point;
    const long long first = object.FindClosestPointOnMesh(near.data(), point.data(), true);
    if (first < 0) return {near, {0, 0, 1}};
    const Faces faces(object);
    const ml::topology::point_poly_connectivity around(faces.Triangles, static_cast<int>(faces.Points.size()));
    // The plane of the first triangle stays the measure for the whole region, so the region can't
    // creep around a gentle curve step by step.
    const vec3d normal = normalized(faces.Normal(static_cast<std::size_t>(first)));
    constexpr double even = 0.1;  // mm
    // Set for rejected triangles too, so each is tested once at most.
    std::vector<char> seen(faces.Triangles.size());
    std::vector<std::size_t> region{static_cast<std::size_t>(first)};
    seen[region[0]] = 1;
    vec3d sum;
    double area = 0;
    // The region is also the queue and grows within the loop. That is why it goes by index:
    // push_back may move the elements.
    for (std::size_t i = 0; i < region.size(); ++i) {
        const double size = length(faces.Normal(region[i]));
        // Weighted by twice the area, which cancels in the division at the end. Areas of 1 and 3
        // weigh 2 and 6 out of 8.
        sum += faces.Middle(region[i]) * size;
        area += size;
        for (const auto corner : faces.Triangles[region[i]])
            for (const int id : around[static_cast<int>(corner)]) {
                const auto other = static_cast<std::size_t>(id);
                if (std::exchange(seen[other], 1)) continue;
                // The middle has to lie within 0.1 mm of the plane, on either side. The second
                // test keeps out triangles that face the other way, such as the back of a very
                // thin wall.
                if (std::abs(dot(faces.Middle(other) - point, normal)) < even && dot(faces.Normal(other), normal) > 0)
                    region.push_back(other);
            }
    }
    // A region without any area has no weighted middle, so the closest point stands in for it.
    return InWorld(object, {area > 0 ? sum / area : point, normal});
}
