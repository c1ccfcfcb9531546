#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class xViewWidget;
class xVisualObject;

/// Finds what lies under the mouse among a tool's objects: their surfaces in space, their outlines in slices.
class xPicker {
public:
    /// Below this opacity an object can be reached through in space.
    static constexpr double SolidOpacity = 0.8;
    /// How far from the mouse an outline may be, before scaling.
    static constexpr double Range2D = 20;

    explicit xPicker(bool pickTransparent = true) : m_pickTransparent(pickTransparent) {}

    void Add(xVisualObject* object) { m_objects.push_back(object); }
    void Clear() { m_objects.clear(); }

    /// The place of the object among those added; -1 when nothing is there.
    int Pick(int x, int y, xViewWidget* view);
    /// Of the last pick, in the world. In slices it lies on the slice, also beside all objects.
    const ml::vec3d& PickedPoint() const { return m_point; }

private:
    std::vector<xVisualObject*> m_objects;
    ml::vec3d m_point;
    const bool m_pickTransparent;
};

/// The place under the mouse on any of the document's objects that are shown; nothing beside them.
std::optional<ml::vec3d> PickPlace(int x, int y, xViewWidget* view);
