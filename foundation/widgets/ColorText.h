#pragma once

#include <QColor>
#include <QString>

/// Reads "r, g, b". Parts that are no number count as 0, values outside 0 to 255 are clamped; a text
/// without any part gives an invalid colour.
QColor getRGBFromString(QString text);

/// Writes "r, g, b".
QString getStringFromRGB(QColor color);

/// "rgb(r, g, b)" for a colour text that has only the numbers.
QString CssColor(const QString& colorText);
