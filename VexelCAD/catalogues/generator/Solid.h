/*
 * Collects simple shapes and unites them into one mesh. Each shape method places its mesh and
 * returns the solid itself, so that calls can be chained, even on a temporary. Nothing is united
 * until Make or Write is called, and neither uses up the bodies, so more can be added afterwards.
 */
#pragma once

#include <vtkTransform.h>

#include <QDir>
#include <map>
#include <vector>

#include "VexelCAD/catalogues/GeometricPrimitive.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/boolean/SolidChain.h"

/// Bodies that become one.
class Solid {
public:
    using vec3d = ml::vec3d;
    using Type = TGeometricPrimitiveType;

    Solid& Box(const vec3d& size, const vec3d& at) {
        return Add({Type::Box, {{"Size_X", size.x}, {"Size_Y", size.y}, {"Size_Z", size.z}}}, at, false);
    }
    /// Upright, or lying to the side.
    Solid& Rod(double radius, double length, const vec3d& at, bool lies = false) {
        return Add({Type::Cylinder, {{"Radius", radius}, {"Height", length}, {"Sides", 64}}}, at, lies);
    }
    Solid& Tube(double inner, double outer, double length, const vec3d& at, bool lies = false) {
        return Add({Type::Tube, {{"Inner_Radius", inner}, {"Outer_Radius", outer}, {"Height", length}, {"Sides", 64}}},
                   at, lies);
    }
    Solid& Ball(double radius, const vec3d& at) { return Add({Type::Sphere, {{"Radius", radius}}}, at, false); }

    Result<xPolyDataPtr> Make() const {
        std::vector<xPolyData*> bodies;
        // Plain pointers for the call only; m_bodies goes on owning the meshes.
        for (const xPolyDataPtr& one : m_bodies) bodies.push_back(one.get());
        return UniteAll(bodies, Job::Silent());
    }
    bool Write(const QString& path) const {
        const auto united = Make();
        // The union comes first, so a failed one creates no folder and no file.
        return united && QDir().mkpath(QFileInfo(path).path()) && xFileUtils::STLWrite(path, united->get());
    }

private:
    struct Sizes {
        Type type;
        std::map<QString, double> values;
    };
    Solid& Add(const Sizes& sizes, const vec3d& at, bool lies) {
        GeometricPrimitive shape{sizes.type, {}};
        for (const auto& [name, value] : sizes.values) shape.parameters[name] = static_cast<float>(value);
        xPolyDataPtr mesh = shape.MakeMesh();
        vtkNew<vtkTransform> place;
        // VTK applies the last step first: the mesh is turned about its own origin and then moved.
        // In the other order `at` would be turned as well. The turn by 90 degrees brings the z
        // axis onto x.
        place->Translate(at.x, at.y, at.z);
        if (lies) place->RotateY(90);
        mesh->TransformPoints(place, false);
        m_bodies.push_back(std::move(mesh));
        return *this;
    }
    std::vector<xPolyDataPtr> m_bodies;
};
