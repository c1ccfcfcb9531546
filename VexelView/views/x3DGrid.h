#pragma once

#include <QColor>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewItem.h"

/// A square grid of lines over a 3-D view, to judge sizes by. Its settings hold for all views.
class x3DGrid : public ViewItem {
public:
    explicit x3DGrid(xViewWidgetBase& view);
    ~x3DGrid() override;

    struct Settings {
        double GridSize = 350;  ///< mm along an edge
        double Spacing = 5;     ///< mm between lines
        int Thickness = 1;      ///< pixels of the design
        /// One plane that faces the viewer, instead of three across the patient's axes.
        bool FollowCamera = true;
        /// Centred on the view, instead of on Origin.
        bool FollowRendererCenterPoint = true;
        VolumePoint Origin;
        bool Visible = false;
        QColor Color{170, 255, 255, 90};  ///< faint: it lies over the picture
    };
    static const Settings& GetSettings();
    static void SetSettings(const Settings& settings);

    void Paint(QPainter& painter, int height) const override;

private:
    xViewWidgetBase& m_owner;
};
