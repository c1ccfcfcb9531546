#pragma once

#include <QByteArray>
#include <cstdint>
#include <vector>

#include "foundation/Result.h"

struct PixelFormat;

/// Unpacks one compressed frame. `format` then tells how the colours lie in `out`.
Status Unpack(std::vector<std::uint8_t>& packed, const QByteArray& transferSyntax, PixelFormat& format,
              std::vector<std::uint8_t>& out);

/// The same for the family of JPEG 2000.
Status UnpackJpeg2000(std::vector<std::uint8_t>& packed, PixelFormat& format, std::vector<std::uint8_t>& out);

/// The same for run lengths. Ours, since the library's own decoder reads past the end of damaged images.
Status UnpackRunLength(const std::vector<std::uint8_t>& packed, PixelFormat& format, std::vector<std::uint8_t>& out);
