#pragma once

#include <QImage>

#include "VexelView/core/Coordinates.h"

/// A small head as a camera sees it that looks in this direction, on a transparent square.
QImage HeadPicture(int size, const VolumeVector& directionOfProjection, const VolumeVector& viewUp);
