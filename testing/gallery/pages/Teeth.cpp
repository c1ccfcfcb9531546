#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xColorScheme.h"
#include "testing/gallery/Gallery.h"

namespace {

struct Place {
    int tooth, x, y;
};
constexpr Place kUpper[] = {{11, 95, 24},  {12, 74, 32},   {13, 57, 46},   {14, 42, 69},  {15, 31, 90},  {16, 18, 113},
                            {17, 12, 146}, {18, 7, 176},   {21, 124, 24},  {22, 149, 32}, {23, 160, 46}, {24, 171, 69},
                            {25, 181, 90}, {26, 185, 113}, {27, 195, 146}, {28, 206, 176}};
constexpr Place kLower[] = {{31, 124, 170}, {32, 141, 164}, {33, 152, 152}, {34, 164, 130},
                            {35, 175, 108}, {36, 184, 74},  {37, 197, 43},  {38, 204, 13},
                            {41, 105, 170}, {42, 86, 164},  {43, 70, 152},  {44, 54, 130},
                            {45, 43, 108},  {46, 25, 74},   {47, 17, 43},   {48, 10, 13}};

/// The pictures placed as the tooth charts place them.
template <size_t N>
QLabel* Chart(const char* jaw, int top, const Place (&places)[N]) {
    const QColor text = getRGBFromString(colorScheme->TextColor);
    const qreal ratio = qApp->devicePixelRatio();
    QPixmap chart(QSize(260, 240) * ratio);
    chart.setDevicePixelRatio(ratio);
    chart.fill(Qt::transparent);
    QPainter painter(&chart);
    painter.drawPixmap(0, top, IconPixmap(jaw, IconSize(jaw), text));
    for (const Place& place : places) {
        const QString name = QString("teeth/%1_m.png").arg(place.tooth);
        painter.drawPixmap(place.x, place.y, IconPixmap(name, IconSize(name), text));
    }
    painter.end();
    auto* const label = new QLabel;
    label->setPixmap(chart);
    return label;
}

}  // namespace

GALLERY_PAGE(Teeth) {
    gallery::AddRow(column, "Charts",
                    {{"", Chart("teeth/maxilla.png", 18, kUpper)}, {"", Chart("teeth/mandible.png", 0, kLower)}});
}
