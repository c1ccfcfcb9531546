#pragma once

#include <functional>
#include <span>

#include "VexelView/items/ItemMesh.h"

/// Closed surfaces made of rings of the same number of corners, from the bottom up and, for hollow ones, down again
/// inside. Everything parametric in the plan is made of them.
class RingBody {
public:
    explicit RingBody(int sides) : m_sides(sides) {}

    using Corner = std::function<ml::vec3d(double angle)>;
    void Ring(const Corner& corner);
    void Circle(double radius, double z);

    ItemMeshPtr Capped() const;  ///< both ends closed
    ItemMeshPtr Joined() const;  ///< the last ring leads back to the first: a tube with a bore

private:
    void Sides(std::vector<ml::triangle_ids>& triangles, int rings) const;

    int m_sides;
    std::vector<ml::vec3f> m_points;
};

/// Bodies in millimetres, centred on their axis, tops at the highest z.
namespace shapes {

/// A screw with a helical thread, a tapering core and a hexagonal connection. `apex`: its diameter at the tip.
ItemMeshPtr Implant(double diameter, double length, double apex);
ItemMeshPtr Pin(double diameter, double length);
/// A bored tube with a collar at its top, standing on z = 0.
ItemMeshPtr Sleeve(double outer, double inner, double length, double lip, double hexagon);
/// The space around an implant that should stay free; its frame is the implant's.
ItemMeshPtr SafetyZone(double diameter, double length, double bodyLength, double margin);
ItemMeshPtr Cylinder(double diameter, double bottom, double top, int sides = 48);
ItemMeshPtr Ball(double diameter);  ///< about the origin
/// A round tube along a line with at least two different points.
ItemMeshPtr Tube(std::span<const ml::vec3d> line, double radius);
/// An abutment that leans by `angle` degrees towards x, standing on z = 0.
ItemMeshPtr Abutment(double diameter, double height, double angle);

}  // namespace shapes
