#pragma once

#include <QWidget>
#include <functional>
#include <optional>

#include "VexelCAD/tools/bars/BarSections.h"

/// Moves a cross-section as it is seen, in mm.
void Move(xParametricCrossSection& section, double x, double y);

/// Shows a cross-section over a grid, and lets the user draw the curves of a custom one. Points snap to the grid and to
/// the first point, which closes the outline.
class CrossSectionCanvas : public QWidget {
public:
    enum class Draws { Nothing, Polyline, Arc, Way };

    /// `changed` is called after each curve.
    CrossSectionCanvas(xParametricCrossSection& section, std::function<void()> changed, QWidget* parent);
    /// The next curve begins where the last one ends. Nothing gives up what was begun. Along a way, from one press to
    /// the next, the whole cross-section moves.
    void Begin(Draws what);
    Draws GetDraws() const { return m_draws; }
    void ShowBeside(std::vector<BarSections::Beside> beside);

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    using Point = ml::plane::point;

    void DrawTexts(QPainter& painter) const;
    void DrawBeside(QPainter& painter) const;
    double Scale() const;
    Point FromView(const QPointF& position) const;
    QPointF ToView(const Point& point) const;
    std::optional<Point> Start() const;
    /// The curve so far, with a next point.
    bars::Outline With(const Point& next) const;
    void Finish();
    void MoveTo(const Point& next);

    xParametricCrossSection& m_section;
    std::function<void()> m_changed;
    Draws m_draws = Draws::Nothing;
    bars::Outline m_points;  ///< of the curve that is drawn; of an arc both ends and a point between them
    std::optional<Point> m_next;
    std::vector<BarSections::Beside> m_beside;
};
