#pragma once

#include <QImage>

struct TMilledBottomParams;

/// The profile of a crown's edge, with the letters of the lengths that make it.
QImage DrawBorder(const TMilledBottomParams& params, int width, int height);
