#pragma once

#include <QColor>
#include <QLineF>
#include <QString>
#include <QVector>
#include <optional>
#include <vector>

#include "VexelView/scene/ObjectTypes.h"

class QPainter;
class QTransform;
class xVarororAzerudiDocument;
struct ImagePlane;
struct PageLook;

/// Something drawn over a picture of a report: a note, a distance or an angle that the user made there, or an outline
/// of the plan. Its places are pixels of the picture.
struct TPageItemObject {
    static constexpr int Nothing = -1, Text = -2;  ///< parts under the mouse; others are points

    TObjectType Type = _ANNOTATION_OBJECT;
    std::vector<QPointF>
        Points;        ///< a note's text hangs at the first and points to the second; an angle's first is its vertex
    QPointF Info;      ///< where the text stands
    QString InfoText;  ///< of a note
    QString Name;
    QVector<QLineF> Lines;  ///< of an outline
    QColor Color;           ///< of an outline

    bool IsOutline() const { return Type == _IMPLANT_OBJECT || Type == _NERVE_OBJECT; }
    std::size_t AllPoints() const { return Type == _ANGLE_OBJECT ? 3 : 2; }
    /// What stands beside it. `pixelSize` in mm.
    QString GetText(double pixelSize) const;

    void Paint(QPainter& painter, const QTransform& toPage, double pixelSize, const PageLook& look, bool hot) const;
    int MouseOnMe(const QPointF& place, const QTransform& toPage, double pixelSize, const PageLook& look) const;
    void Move(int part, const QPointF& pixel) { (part == Text ? Info : Points[std::size_t(part)]) = pixel; }

    /// Appends it to the document's objects.
    void SaveToXML(xVarororAzerudiDocument& document, const QString& owner, const ImagePlane& plane) const;
    /// Nothing when the entry is of another kind or incomplete.
    static std::optional<TPageItemObject> LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix,
                                                      const ImagePlane& plane);

private:
    QRectF TextPlace(const QTransform& toPage, double pixelSize, const PageLook& look) const;
};
