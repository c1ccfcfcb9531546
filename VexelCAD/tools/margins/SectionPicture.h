#pragma once

#include <QImage>

#include "VexelCAD/library/margins/MarginSection.h"

constexpr double SectionHeight = 3;  ///< mm from the bottom of its picture to the top

/// Draws a section through a margin with two dashed axes, and the line's place in it as a red point.
QImage DrawSection(const MarginSection& section, const std::array<float, 2>& line, int width, int height);
