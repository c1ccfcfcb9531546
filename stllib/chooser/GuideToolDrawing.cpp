/*
 * Paints the schematic beside the editor's fields: the parts of a guide tool, with marks that name
 * its measures. paintEvent makes a Sketch for the widget and, by kind, calls Part for the bodies,
 * then Width and Height for the arrows and their text. Coordinates are fixed and scaled to the
 * widget; the values entered don't change the drawing.
 */
#include <QPainter>

#include "foundation/widgets/ScreenScale.h"
#include "stllib/chooser/GuideToolEditor.h"

namespace {

/// Draws in a square of 300 units.
class Sketch {
public:
    Sketch(QWidget& widget) : m_painter(&widget), m_ink(widget.palette().color(QPalette::WindowText)) {
        m_painter.setRenderHint(QPainter::Antialiasing);
        // The shorter side decides: a widget of 450 by 600 gets a scale of 1.5, and the lower 150
        // pixels stay empty.
        const double scale = std::min(widget.width(), widget.height()) / 300.0;
        m_painter.scale(scale, scale);
        QFont letters = widget.font();
        letters.setPixelSize(15);
        m_painter.setFont(letters);
    }

    /// Symmetric about the middle: a solid part, or two walls when there is a bore.
    void Part(double width, double top, double bottom, const QColor& color, double bore = 0) {
        m_painter.setPen(QPen(m_ink, 1));
        m_painter.setBrush(color);
        if (bore == 0) return m_painter.drawRect(QRectF(Middle - width / 2, top, width, bottom - top));
        // Width 130 with bore 80 gives walls of 25, from 60 to 85 and from 165 to 190.
        const double wall = (width - bore) / 2;
        for (const double left : {Middle - width / 2, Middle + bore / 2})
            m_painter.drawRect(QRectF(left, top, wall, bottom - top));
    }
    /// Across the middle, at that height.
    void Width(double width, double y, const QString& name) {
        Arrow({Middle - width / 2, y}, {Middle + width / 2, y});
        m_painter.drawText(QRectF(Middle - 100, y - 22, 200, 18), Qt::AlignCenter, name);
    }
    /// Beside the parts.
    void Height(double top, double bottom, double x, const QString& name) {
        Arrow({x, top}, {x, bottom});
        // A mark at x = 205 has its text from 211 to 291, inside the square.
        m_painter.drawText(QRectF(x + 6, top, 80, bottom - top), Qt::AlignLeft | Qt::AlignVCenter, name);
    }

private:
    // Left of the square's centre, to leave room for the height marks: the widest part, 150, ends
    // at 200.
    static constexpr double Middle = 125;

    void Arrow(const QPointF& from, const QPointF& to) {
        m_painter.setPen(QPen(m_ink, 1.2));
        m_painter.drawLine(from, to);
        // Unit vectors along the arrow and across it. The two ends must differ, or this divides by
        // zero.
        const QPointF way = (to - from) / std::hypot(to.x() - from.x(), to.y() - from.y()), side(-way.y(), way.x());
        // From (60, 45) to (190, 45) the heads reach back to x = 67 and x = 183, at y = 42 and y =
        // 48.
        for (const auto& [tip, back] : {std::pair(from, way), {to, -way}})
            for (const double aside : {-3.0, 3.0}) m_painter.drawLine(tip, tip + back * 7 + side * aside);
    }

    QPainter m_painter;
    const QColor m_ink;
};

const QColor Metal(90, 160, 110), Bone(120, 130, 150), Gap(70, 110, 170);

}  // namespace

QSize GuideToolDrawing::sizeHint() const {
    return adjustSz({300, 300});
}

void GuideToolDrawing::paintEvent(QPaintEvent*) {
    // A QPainter may paint on a widget only during its paintEvent, so this one is local and ends
    // with it.
    Sketch sketch(*this);
    switch (m_kind) {
        case GuideTool::ImplantSleeve:
            sketch.Part(130, 60, 150, Metal, 80);
            sketch.Part(60, 205, 285, Bone);
            sketch.Width(130, 45, "D(ext)");
            sketch.Width(80, 108, "D(int)");
            sketch.Height(60, 150, 205, "L(sl)");
            sketch.Height(150, 205, 205, "H(sl)");
            break;
        case GuideTool::PinSleeve:
            // The pin is 34 wide in a bore of 56, which leaves 11 on either side. Marks come after
            // the parts, or the pin would cover the D(int) arrow.
            sketch.Part(34, 20, 285, Bone);
            sketch.Part(150, 45, 62, Metal, 56);
            sketch.Part(100, 62, 130, Metal, 56);
            sketch.Width(150, 38, "D(lip)");
            sketch.Width(100, 152, "D(ext)");
            sketch.Width(56, 100, "D(int)");
            // Further right than the next mark, so that the arrowheads that meet at 62 don't
            // overlap.
            sketch.Height(45, 62, 215, "L(lip)");
            sketch.Height(62, 130, 205, "L(sl)");
            sketch.Height(130, 285, 205, "L(pin)");
            break;
        case GuideTool::ImplantModel:
            sketch.Part(90, 50, 130, Gap);
            sketch.Part(130, 130, 250, Gap);
            sketch.Width(90, 44, "D1");
            sketch.Width(130, 274, "D2");
            sketch.Height(50, 130, 205, "L1");
            sketch.Height(130, 250, 205, "L2");
            break;
        case GuideTool::PinModel:
            sketch.Part(70, 60, 260, Gap);
            sketch.Width(70, 52, "D(pin)");
            break;
    }
}
