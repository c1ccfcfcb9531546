/*
 * Converts between colours, plain number texts and the form that style sheets need.
 */
#include "foundation/widgets/ColorText.h"

#include <QStringList>

QColor getRGBFromString(QString text) {
    const QStringList parts = text.remove(' ').split(',', Qt::SkipEmptyParts);
    if (parts.isEmpty()) return {};
    // Past the end value() gives an empty string, which toInt() reads as 0, so "300, 20" becomes
    // 255, 20, 0.
    const auto channel = [&](int i) { return std::clamp(parts.value(i).toInt(), 0, 255); };
    return {channel(0), channel(1), channel(2)};
}

QString getStringFromRGB(QColor color) {
    return QString("%1, %2, %3").arg(color.red()).arg(color.green()).arg(color.blue());
}

QString CssColor(const QString& colorText) {
    if (colorText.startsWith("rgb", Qt::CaseInsensitive) || colorText.startsWith('#')) return colorText;
    return "rgb(" + colorText + ")";
}
