#include "VexelView/views/TCubeIndicator.h"

#include <QFontMetricsF>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include "VexelView/views/ViewPlane.h"

using namespace views;

namespace {

struct Side {
    char Letter;
    VolumeVector Out, Up;  // where the side lies, and the upper edge of its letter
};

constexpr Side Sides[] = {{'L', {{1, 0, 0}}, {{0, 0, 1}}}, {'R', {{-1, 0, 0}}, {{0, 0, 1}}},
                          {'P', {{0, 1, 0}}, {{0, 0, 1}}}, {'A', {{0, -1, 0}}, {{0, 0, 1}}},
                          {'S', {{0, 0, 1}}, {{0, 1, 0}}}, {'I', {{0, 0, -1}}, {{0, -1, 0}}}};

}  // namespace

TCubeIndicator::TCubeIndicator(QWidget* parent) : QWidget(parent) {
    setObjectName("cubeIndicator");
}

void TCubeIndicator::EnableOrientationMenu(QMenu* menu) {
    m_menu = menu;
    setCursor(Qt::PointingHandCursor);
    setToolTip(tr("Change the Orientation"));
}

void TCubeIndicator::SetCubeOrientation(const VolumeVector& directionOfProjection, const VolumeVector& viewUp) {
    if (m_direction == directionOfProjection && m_up == viewUp) return;
    m_direction = directionOfProjection;
    m_up = viewUp;
    update();
}

void TCubeIndicator::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), underMouse() ? QColor(70, 80, 92) : QColor(38, 44, 52));
    const VolumeVector away = Unit(m_direction), right = Unit(Cross(away, m_up)), up = Cross(right, away);
    const double half = width() / 3.6;  // the cube fits however it is turned
    painter.translate(width() / 2.0, height() / 2.0);
    const auto screen = [&](const VolumeVector& v) { return QPointF(Dot(v, right) * half, -Dot(v, up) * half); };
    for (const Side& side : Sides) {
        const double facing = -Dot(side.Out, away);
        if (facing < 0.01) continue;
        const VolumeVector across = Cross(side.Up, side.Out);
        const QVector<QPointF> face{screen(side.Out + -across + -side.Up), screen(side.Out + across + -side.Up),
                                    screen(side.Out + across + side.Up), screen(side.Out + -across + side.Up)};
        const int light = int(105 + 130 * facing);
        painter.setPen(QPen(QColor(25, 30, 36), 1));
        painter.setBrush(QColor(light, light, std::min(255, light + 8)));
        painter.drawPolygon(QPolygonF(face));

        QFont font(QStringLiteral("Roboto"));
        font.setPixelSize(100);
        font.setBold(true);
        QPainterPath letter;
        letter.addText(0, 0, font, QString(QLatin1Char(side.Letter)));
        const QPointF middle = letter.boundingRect().center();
        const QPointF x = screen(across) / 62, y = -screen(side.Up) / 62, at = screen(side.Out);
        const QTransform onFace(x.x(), x.y(), y.x(), y.y(), at.x() - middle.x() * x.x() - middle.y() * y.x(),
                                at.y() - middle.x() * x.y() - middle.y() * y.y());
        painter.fillPath(onFace.map(letter), QColor(20, 26, 34));
    }
}

void TCubeIndicator::mouseReleaseEvent(QMouseEvent*) {
    if (m_menu) m_menu->popup(mapToGlobal(QPoint(0, -m_menu->sizeHint().height())));
}

void TCubeIndicator::enterEvent(QEvent*) {
    update();
}
void TCubeIndicator::leaveEvent(QEvent*) {
    update();
}
