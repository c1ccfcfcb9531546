#pragma once

#include <QColor>
#include <QImage>
#include <functional>

class QPainter;

/// On transparent ground. For `draw` each side is so long, however many pixels it has.
QImage DrawSquare(int pixels, double side, const std::function<void(QPainter&)>& draw);

/// The round arrow of everything that turns.
QImage RotationPicture(int pixels, const QColor& color);

/// A disc half dark and half light, for changing the contrast.
QImage WindowLevelPicture(int pixels);
