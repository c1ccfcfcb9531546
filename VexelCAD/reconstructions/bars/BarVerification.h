#pragma once

#include "VexelCAD/library/bars/BarMeasures.h"
#include "VexelCAD/reconstructions/bars/BarDesign.h"

/// Of the merged bar; nothing before it is made, or when it was moved away.
std::optional<bars::Measures> MeasureBar(const BarDesign& design);
/// For the laboratory that mills it: its implants, spans and angles, line by line in English. Empty when a maker
/// doesn't ask for that.
QString MakeVerification(const BarDesign& design);
