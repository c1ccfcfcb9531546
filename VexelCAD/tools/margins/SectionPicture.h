#pragma once

#include <QImage>

#include "VexelCAD/library/margins/MarginSection.h"

/// Draws a section through a margin, with the line's place as a red point where two dashed axes meet.
QImage DrawSection(const MarginSection& section, int width, int height);
