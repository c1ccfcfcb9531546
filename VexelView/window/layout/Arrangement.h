#pragma once

#include <QRect>
#include <optional>
#include <vector>

#include "VexelView/scene/ViewTypes.h"

/// The planner's windows, in the order in which the layout manager holds them.
enum PlannerWindow : int {
    AxialWindow = 0,
    CoronalWindow = 1,   ///< also shows the cross-sections of a panorama
    SagittalWindow = 2,  ///< also shows the tangent section
    SpaceWindow = 3,
    PanoramaWindow = 4,
    JointAxialWindow = 5,  ///< these four belong to the second temporomandibular joint
    JointCoronalWindow = 6,
    JointSagittalWindow = 7,
    JointSpaceWindow = 8,
};

/// Where the windows of a desktop view go. Windows that aren't named are hidden.
struct Arrangement {
    struct Place {
        int Window;
        QRect Area;
    };
    std::vector<Place> Places;
    /// What the coronal and the sagittal window show.
    std::optional<TImageType> Second, Third;
    /// The window that carries the mouse legend, if any.
    std::optional<int> Hints;
    QRect Preview;              ///< of an implant, where the view has one
    bool LibraryPanel = false;  ///< the asset library lies under the views
    bool ObjectTree = true;
};

/// The same proportions at every size. `left` is a margin at the left edge.
Arrangement Arrange(TDesktopView view, QSize area, int left = 4);

/// The one window of a full-screen view.
std::optional<TImageType> FullScreenType(TDesktopView view);
/// Views that make sense only with a panoramic curve.
bool ContainsCPR(TDesktopView view);
/// Views with a window that is cut along the curve.
bool IsCPRView(TDesktopView view);
