#pragma once

#include <QString>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Solid letters that lie flat: x along the line from its middle, y up and z towards the reader. Null for no text. For
/// the GUI thread.
xPolyDataPtr MakeFlatText(const QString& text, float size, float depth, float spacing);
