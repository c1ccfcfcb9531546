#pragma once

#include <QDomDocument>
#include <QImage>
#include <functional>
#include <vector>

#include "VexelCAD/library/bars/BarPiece.h"

class xLoadProject;
class xSaveProject;

/// The numbers are stored.
enum class TCrossSectionShape : int { Square, Circle, Ellipse, Custom };

/// The outline to which bars and connectors are swept: a usual shape, or one that the user drew. In mm, x to the side
/// and y upwards.
struct xParametricCrossSection {
    TCrossSectionShape shape = TCrossSectionShape::Square;
    float minorDiameter = 3, majorDiameter = 5;  ///< across and upwards; a circle has only the first
    ml::plane::point translation{};
    float rotation = 0;  ///< in degrees, to the left; before the translation
    /// What a custom one was drawn of: each curve begins where the one before ends.
    std::vector<bars::Outline> objects{};
    bool maxilla = false;  ///< on a bar of the upper jaw, where a custom one is turned over

    bool operator==(const xParametricCrossSection&) const = default;

    /// The usual shapes always are.
    bool IsClosed() const;
    /// It turns left. Empty while the drawn one isn't closed.
    bars::Outline GetOutline() const;
    /// By degrees to the left. A drawn one turns about its middle.
    void Rotate(float angle);
    /// Across the horizontal line through its middle, or the vertical one.
    void Mirror(bool horizontal);
    /// Makes a drawn one wider all around, or narrower below 0. False when nothing would be left.
    bool Offset(float distance);

    /// White on the background, as large as fits.
    QImage GetScreenshot(int width, int height, const QColor& background) const;

    /// Its element goes below the parent, or becomes the document's root when that is null.
    void WriteData(QDomDocument& document, QDomElement parent, xSaveProject& project) const;
    /// From that element. What it lacks stays as it is; false when a curve is damaged.
    bool ReadData(const QDomElement& element, xLoadProject& project);

private:
    void MoveDrawn(const std::function<ml::plane::point(const ml::plane::point&)>& move);
};
