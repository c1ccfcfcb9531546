#include "VexelView/cad/workflows/DesignPicture.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>
#include <cmath>

#include "VexelCAD/reconstructions/engine/Design.h"
#include "foundation/widgets/Icons.h"

namespace {

/// Signs of the icon table, by the designs' names.
QString SignOf(const QString& design) {
    static const std::map<QString, QString> signs{{"AnalogsModel", "ik_modelFromScan"},
                                                  {"CustomAbutment", "ik_implant"},
                                                  {"EditObject", "ik_editObject"},
                                                  {"SmileSetup", "ik_smileDesignPreview"},
                                                  {"SurgicalGuide", "ik_guide"}};
    const auto found = signs.find(design);
    return found == signs.end() ? "tooth" : found->second;
}

}  // namespace

QPixmap DesignPicture(const QString& design, const std::map<int, Tooth>& teeth, QSize size) {
    const double ratio = qApp->devicePixelRatio();
    QPixmap picture(size * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPalette& colours = qApp->palette();
    QColor rest = colours.color(QPalette::WindowText);
    rest.setAlphaF(0.35f);

    const double width = size.width(), height = size.height(), across = width * 0.4, down = height * 0.36;
    for (int quadrant = 1; quadrant <= 4; ++quadrant)
        for (int place = 1; place <= 8; ++place) {
            const bool upper = quadrant < 3, right = quadrant == 1 || quadrant == 4;
            const double angle = (place - 0.5) / 8 * M_PI * 0.47;
            const double x = width / 2 + (right ? -1 : 1) * across * std::sin(angle);
            const double y = height / 2 + (upper ? -1 : 1) * (height * 0.1 + down * std::cos(angle));
            const double breadth = width * (place > 5 ? 0.075 : place > 3 ? 0.06 : 0.05);
            const bool chosen = teeth.count(quadrant * 10 + place);
            painter.save();
            painter.translate(x, y);
            painter.rotate((right == upper ? -1 : 1) * angle * 180 / M_PI);
            painter.setPen(Qt::NoPen);
            painter.setBrush(chosen ? colours.color(QPalette::Highlight) : rest);
            painter.drawRoundedRect(QRectF(-breadth / 2, -height * 0.035, breadth, height * 0.07), 2, 2);
            painter.restore();
        }
    const QSize sign = QSize(1, 1) * int(height * 0.26);
    painter.drawPixmap(QPointF((width - sign.width()) / 2, (height - sign.height()) / 2),
                       IconPixmap(SignOf(design), sign, colours.color(QPalette::WindowText)));
    return picture;
}
