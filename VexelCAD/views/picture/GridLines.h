#pragma once

#include <QColor>
#include <QVector3D>
#include <functional>
#include <optional>

class QPainter;
class VtkPictureWidget;

/// A square grid of lines over a view in space, to judge sizes by. Its settings hold for all views.
class GridLines {
public:
    explicit GridLines(VtkPictureWidget& view);
    ~GridLines();
    GridLines(const GridLines&) = delete;
    GridLines& operator=(const GridLines&) = delete;

    struct Settings {
        double GridSize = 350;  ///< mm along an edge
        double Spacing = 5;     ///< mm between lines
        int Thickness = 1;      ///< pixels of the design
        /// One plane that faces the viewer, instead of three across the patient's axes.
        bool FollowCamera = true;
        /// Centred on the view, instead of on Origin.
        bool FollowRendererCenterPoint = true;
        QVector3D Origin;  ///< as the views that are open measure places
        bool Visible = false;
        QColor Color{170, 255, 255, 90};  ///< faint: it lies over the picture
    };
    static const Settings& GetSettings();
    static void SetSettings(const Settings& settings);

    /// How the view looks at its world.
    struct Sight {
        QVector3D centre, right, up;
        double unitsPerMm = 1, pixelRatio = 1;
        /// Nothing for places that aren't on the screen.
        std::function<std::optional<QPointF>(const QVector3D&)> project;
    };
    static void Paint(QPainter& painter, const Sight& sight);

private:
    VtkPictureWidget& m_view;
};
