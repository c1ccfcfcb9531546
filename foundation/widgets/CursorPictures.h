#pragma once

#include <QColor>
#include <QImage>

/// The round arrow of everything that turns.
QImage RotationPicture(int pixels, const QColor& color);

/// A disc half dark and half light, for changing the contrast.
QImage WindowLevelPicture(int pixels);
