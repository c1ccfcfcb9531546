#pragma once

#include <QByteArray>
#include <cstdint>

#include "foundation/Result.h"

class DicomElements;

/// How a file stores the samples of its frames.
struct PixelFormat {
    int columns = 0, rows = 0, frames = 1;
    int samples = 1;  ///< for each pixel
    int allocated = 16, stored = 16, highBit = 15;
    bool isSigned = false;
    bool planar = false;  ///< all of one colour, then the next
    QByteArray colours;   ///< MONOCHROME2, RGB, ...

    bool IsGrey() const { return samples == 1 && colours != "PALETTE COLOR"; }
    std::int64_t Pixels() const { return std::int64_t{columns} * rows; }
    /// Size of one decoded frame.
    std::int64_t FrameBytes() const { return Pixels() * samples * (allocated / 8); }

    /// Fails when the file holds no image, one of a kind that the program can't show, or less than it claims.
    static Result<PixelFormat> Of(const DicomElements& elements);
};
