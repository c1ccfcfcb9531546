/*
 * Turns the places of a finished measurement into a mesh. MakeMeasureBody reads the places as
 * doubles and picks the maker by type. Disc and tetrahedron first get a frame of unit vectors at
 * right angles, which their makers rely on without checking. What gives no body ends in an empty
 * mesh, so callers test for polygons.
 */
#include "VexelCAD/views/menu/MeasureBody.h"

#include <vtkSphereSource.h>

#include <cmath>

#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3d;
using ml::vec3f;

namespace {

xPolyDataPtr MakeDisc(const vec3d& middle, const vec3d& along, const vec3d& across) {
    constexpr double Radius = 50;  // mm
    constexpr int Around = 100;
    std::vector<vec3f> points{vec3f(middle)};
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < Around; ++i) {
        const double angle = 2 * M_PI * i / Around;
        points.emplace_back(middle + (along * std::cos(angle) + across * std::sin(angle)) * Radius);
        // Point 0 is the middle, so the ring starts at 1. The modulo closes it: for i = 99 the
        // triangle is 0, 100, 1.
        triangles.push_back({0, 1 + i, 1 + (i + 1) % Around});
    }
    return MakeMesh(points, triangles);
}

xPolyDataPtr MakeBall(const vec3d& centre, double radius) {
    constexpr int Parts = 100;
    vtkNew<vtkSphereSource> ball;
    ball->SetCenter(centre.x, centre.y, centre.z);
    ball->SetRadius(radius);
    ball->SetThetaResolution(Parts);
    ball->SetPhiResolution(Parts);
    ball->GenerateNormalsOff();
    ball->Update();
    xPolyDataPtr mesh = MakePolyData();
    // The copy shares the arrays, which are reference counted and so outlive the source.
    mesh->ShallowCopy(ball->GetOutput());
    return mesh;
}

xPolyDataPtr MakeTetrahedron(const vec3d& from, const vec3d& to, const vec3d& across, const vec3d& normal) {
    const double edge = distance(from, to);
    // For an edge of 10 the third corner lies 8.66 from the edge's middle and the apex 8.16 above
    // the centre of the base, which makes all six edges 10 long.
    const vec3d third = (from + to) * 0.5 + across * (edge * std::sqrt(0.75));
    const vec3d apex = (from + to + third) / 3. + normal * (edge * std::sqrt(2. / 3));
    const vec3f points[]{vec3f(to), vec3f(third), vec3f(from), vec3f(apex)};
    // Each face is wound to look outwards. That holds only while `normal` is the cross product of
    // the edge's direction and `across`.
    const ml::triangle_ids triangles[]{{0, 3, 2}, {0, 1, 3}, {1, 2, 3}, {1, 0, 2}};
    return MakeMesh(points, triangles);
}

}  // namespace

xPolyDataPtr MakeMeasureBody(const xMeasure& measure) {
    if (!measure.IsBody() || !measure.IsFinalized()) return MakePolyData();
    const auto at = [&](int place) { return vec3d(measure.points[place]); };
    if (measure.type == xMeasure::Sphere) {
        const double radius = (distance(at(1), at(0)) + distance(at(2), at(0))) / 2;
        return radius > 0 ? MakeBall(at(0), radius) : MakePolyData();
    }
    const vec3d along = normalized(at(2) - at(0)), normal = normalized(cross(along, at(3) - at(0)));
    // Places on one line span no plane, so nothing tells which way the body would turn.
    if (ml::length2(normal) == 0) return MakePolyData();
    const vec3d across = cross(normal, along);
    return measure.type == xMeasure::Plane ? MakeDisc(at(1), along, across)
                                           : MakeTetrahedron(at(0), at(2), across, normal);
}
