#pragma once

#include <QString>
#include <set>

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/voxels/SliceLines.h"

/// Balls that mark places in the patient. Slices show those that they cut, as circles with names beside them. A part
/// for tools.
class SliceBalls {
public:
    struct Ball {
        ml::vec3d place;  ///< in the world
        bool chosen = false;
        QString name = {};
    };

    SliceBalls(double radius, const xColor& color, const xColor& chosen)
        : m_radius(radius), m_color(color), m_chosen(chosen) {}
    ~SliceBalls();
    SliceBalls(const SliceBalls&) = delete;
    SliceBalls& operator=(const SliceBalls&) = delete;

    void Show(std::vector<Ball> balls);
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    void ShowIn(xView* slice);

    const double m_radius;
    const xColor m_color, m_chosen;
    std::vector<Ball> m_balls;
    SliceLines m_circles, m_chosenCircles;
    std::map<TViewMode, ToolLabels> m_names;
    std::set<xView*> m_slices;
};
