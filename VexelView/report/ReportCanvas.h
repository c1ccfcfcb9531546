#pragma once

#include <QColor>
#include <QImage>
#include <QPainterPath>
#include <QRectF>
#include <QString>
#include <vector>

class QPainter;

/// Grey values with lines of the plan over them, which stay sharp at any size. Millimetres from the upper left corner.
struct ReportPicture {
    struct Line {
        QPainterPath Path;
        QColor Color;
        double Width = 0.25;  ///< millimetres on paper
    };
    struct Label {
        QPointF At;
        QString Text;
    };
    QImage Image;
    QSizeF Size;
    std::vector<Line> Lines;
    std::vector<Label> Labels;
    QString Left, Right;  ///< what lies there, in a word or a letter
};

struct TextStyle {
    double Size = 8.5;  ///< points
    bool Bold = false;
    QColor Color = QColor(0x24, 0x2b, 0x33);
    Qt::Alignment Align = Qt::AlignLeft | Qt::AlignTop;
};

/// A page of paper. Positions are millimetres; letters and lines stay vectors on devices that know them.
class ReportCanvas {
public:
    explicit ReportCanvas(QPainter& painter);

    /// Wraps text into the place. What is too long is set smaller, and cut with an ellipsis when that isn't enough.
    void Text(const QRectF& place, const QString& text, const TextStyle& style = {});
    void Fill(const QRectF& place, const QColor& color);
    void Line(const QPointF& from, const QPointF& to, const QColor& color, double width = 0.2);
    void Path(const QPainterPath& path, const QColor& color, double width);
    /// As large as the place allows, in its middle; returns where it came to lie.
    QRectF Image(const QRectF& place, const QImage& image);
    /// The same, with its lines and a ruler of 10 mm.
    QRectF Picture(const QRectF& place, const ReportPicture& picture);

private:
    QRectF Scaled(const QRectF& mm) const;

    QPainter& m_painter;
    double m_scale;  ///< device units for a millimetre
};
