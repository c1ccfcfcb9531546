#pragma once

#include <cstdint>
#include <vector>

#include "foundation/Result.h"

class DicomElements;
struct PixelFormat;

/// Turns a frame of any colour model that a file may use into RGB triples.
Status ToRgb(const DicomElements& elements, const PixelFormat& format, std::vector<std::uint8_t>& bytes);
