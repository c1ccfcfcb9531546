#pragma once

#include <optional>

class TRawData;

/// Height in volume units at which an axial slice passes through the roots of one jaw. It is only where the view
/// begins: the brightest of the front is taken for teeth. Nothing without images or teeth.
std::optional<double> FindJawSlice(const TRawData& volume, bool upper);
