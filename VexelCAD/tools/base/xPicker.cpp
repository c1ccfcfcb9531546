/*
 * Finds which of a tool's objects lies under the mouse. A slice view compares distances to
 * outlines, while a view in space picks among the actors that may be hit. Both ways write to
 * m_point, so a picked place holds until the next Pick.
 */
#include "VexelCAD/tools/base/xPicker.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/x2DViewWidget.h"

int xPicker::Pick(int x, int y, xViewWidget* view) {
    int found = -1;
    if (auto* const slice = dynamic_cast<x2DViewWidget*>(view)) {
        m_point = slice->PickedWorldPoint(x, y);
        double nearest = Range2D * view->GetPixelRatio();
        // The limit shrinks to each closer outline: starting from 20, with outlines at 15 and 8,
        // the second wins. At equal distance the later object does.
        for (std::size_t i = 0; i < m_objects.size(); ++i) {
            const auto outline = m_objects[i]->FindClosestPoint(view, x, y);
            if (outline.id < 0 || outline.distance > nearest) continue;
            nearest = outline.distance;
            found = static_cast<int>(i);
        }
        return found;
    }
    std::vector<vtkActor*> actors;
    // Left-out objects shift the numbering: with object 0 hidden, actor 0 has place 1.
    std::vector<int> places;
    for (std::size_t i = 0; i < m_objects.size(); ++i) {
        const xVisualObject& object = *m_objects[i];
        if (!object.GetVisibility() || (!m_pickTransparent && object.GetOpacity() < SolidOpacity)) continue;
        actors.push_back(object.GetActor());
        places.push_back(static_cast<int>(i));
    }
    if (actors.empty()) return -1;
    const auto hit = std::find(actors.begin(), actors.end(), view->Pick(x, y, actors, m_point));
    return hit == actors.end() ? -1 : places[hit - actors.begin()];
}

std::optional<ml::vec3d> PickPlace(int x, int y, xViewWidget* view) {
    xPicker picker;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) picker.Add(object.get());
    return picker.Pick(x, y, view) < 0 ? std::nullopt : std::optional(picker.PickedPoint());
}
