/*
 * Draws a square grid over a picture with QPainter, from one set of settings that the whole
 * process shares. A live GridLines keeps its view in a list, and a change of the settings asks the
 * views in that list for a repaint. Paint needs no instance: it works from the settings and from
 * the Sight it is given.
 */
#include "VexelCAD/views/picture/GridLines.h"

#include <QPainter>
#include <cmath>

#include "VexelCAD/views/picture/VtkPictureWidget.h"

static GridLines::Settings settings;
static std::vector<VtkPictureWidget*> shown;

GridLines::GridLines(VtkPictureWidget& view) : m_view(view) {
    shown.push_back(&view);
}
GridLines::~GridLines() {
    std::erase(shown, &m_view);
}

const GridLines::Settings& GridLines::GetSettings() {
    return settings;
}

void GridLines::SetSettings(const Settings& changed) {
    settings = changed;
    for (VtkPictureWidget* const view : shown) view->Refresh();
}

void GridLines::Paint(QPainter& painter, const Sight& sight) {
    if (!settings.Visible || settings.Spacing < 1e-6) return;
    int cells = int(std::ceil(settings.GridSize / settings.Spacing));
    if (cells < 1) return;
    // An even count puts a line through the centre: 350 / 5 gives 70 cells, so i runs from -35 to
    // 35, and 7 cells would become 8.
    cells += cells % 2;
    const float spacing = float(settings.Spacing * sight.unitsPerMm);
    const QVector3D centre = settings.FollowRendererCenterPoint ? sight.centre : settings.Origin;

    const auto plane = [&](const QVector3D& a, const QVector3D& b, const QColor& color) {
        painter.setPen(QPen(color, settings.Thickness * sight.pixelRatio));
        const float half = float(cells / 2) * spacing;
        const auto line = [&](const QVector3D& from, const QVector3D& to) {
            const auto p = sight.project(from), q = sight.project(to);
            // A line with an end that can't be projected is left out whole.
            if (p && q) painter.drawLine(*p, *q);
        };
        for (int i = -cells / 2; i <= cells / 2; ++i) {
            const float at = float(i) * spacing;
            line(centre + a * at - b * half, centre + a * at + b * half);
            line(centre + b * at - a * half, centre + b * at + a * half);
        }
    };
    if (settings.FollowCamera) return plane(sight.right, sight.up, settings.Color);
    const QVector3D x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    plane(x, y, QColor(24, 144, 255));
    plane(x, z, QColor(82, 196, 26));
    plane(z, y, QColor(245, 34, 45));
}
