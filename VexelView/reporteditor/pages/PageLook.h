#pragma once

#include <QColor>
#include <QFont>

class QPainter;
class QRectF;
class QString;

/// How all pages of a report look. Lengths on pages are tenths of a millimetre, everywhere.
struct PageLook {
    QColor Background = Qt::white, Border{0xc2, 0xcb, 0xd6}, Font{0x1c, 0x25, 0x30};
    QColor Scout{0xff, 0xd5, 0x4f};                               ///< lines that show where other pictures cut this one
    QColor Color2D{0x6b, 0xe3, 0x86}, Color3D{0x5f, 0xb8, 0xff};  ///< measures; panoramic curves
    int FontSize = 10;                                            ///< 0.4 mm each
    int GridSize = 10;                                            ///< 0.5 mm each
    int ScoutDensity = 5;                                         ///< every how many lines one has its number
    bool ShowImageInfo = true, ShowObjects = true, Show3DObjects = true;

    double Grid() const { return GridSize * 5.; }
    /// The letters' size, as texts with formats count it.
    double Points() const { return FontSize * 0.4 / 25.4 * 72; }
    /// Legible on a picture, which is dark whatever the page is.
    QColor OnImage() const { return Font.lightness() > 140 ? Font : QColor(Qt::white); }
};

/// The report's letters, `share` times their size.
QFont PageFont(const PageLook& look, double share = 1, bool bold = false);
/// Text with a dark edge, for pictures.
void DrawTextShade(QPainter& painter, const QRectF& place, int flags, const QString& text, const QColor& colour);
