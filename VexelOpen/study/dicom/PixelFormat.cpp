/*
 * Builds the description of a file's pixel layout from its header and refuses images that can't be
 * read or shown. The order matters: missing elements get defaults, size and depth are checked,
 * contradictory bit positions are repaired, and only then is the amount of pixel data compared
 * with what the frames need.
 */
#include "VexelOpen/study/dicom/PixelFormat.h"

#include <algorithm>

#include "VexelOpen/study/dicom/DicomElements.h"

Result<PixelFormat> PixelFormat::Of(const DicomElements& elements) {
    const DicomElements::Pixels& pixels = elements.pixels();
    if (!pixels.present) return Fail(Failure::Kind::BadInput, "The file holds no image.");
    PixelFormat format;
    format.rows = elements.word(0x00280010).value_or(0);
    format.columns = elements.word(0x00280011).value_or(0);
    format.samples = elements.word(0x00280002).value_or(1);
    format.allocated = elements.word(0x00280100).value_or(16);
    // The defaults build on each other: if the file gives just 12 stored bits, allocated becomes
    // 16 and the high bit 11.
    format.stored = elements.word(0x00280101).value_or(format.allocated);
    format.highBit = elements.word(0x00280102).value_or(format.stored - 1);
    format.isSigned = elements.word(0x00280103).value_or(0) == 1;
    format.planar = elements.word(0x00280006).value_or(0) == 1;
    format.colours = elements.text(0x00280004);
    const std::vector<double> frames = elements.numbers(0x00280008);
    // A count that is missing or out of range leaves one frame. The range is tested as a double,
    // before the cast to int could overflow.
    if (!frames.empty() && frames[0] >= 1 && frames[0] < 1e6) format.frames = static_cast<int>(frames[0]);

    if (format.rows == 0 || format.columns == 0)
        return Fail(Failure::Kind::BadFile, "The file is damaged: its image has no size.");
    if (format.allocated != 8 && format.allocated != 16)
        return Fail(Failure::Kind::BadInput, "Only 8bit and 16bit files supported!");
    if (format.samples != 1 && (format.samples != 3 || format.allocated != 8))
        return Fail(Failure::Kind::BadInput, "The colours of this image can't be shown.");
    // Repaired, not refused, since GreySamples turns these numbers into shifts, which must not be
    // negative. The stored bits come first because the high bit is judged by them: 12 stored bits
    // with a high bit of 7 get 11.
    if (format.stored < 1 || format.stored > format.allocated) format.stored = format.allocated;
    if (format.highBit < format.stored - 1 || format.highBit >= format.allocated) format.highBit = format.stored - 1;

    if (pixels.encapsulated) {
        std::int64_t packed = 0;
        for (const auto& fragment : pixels.fragments) packed += fragment.length;
        // A file of a few bytes that claims a huge image is a trap, not an image.
        constexpr std::int64_t alwaysFine = 64 << 20, bestCompression = 2000;
        // Up to 64 MiB a frame passes with any data at all; beyond that, 100000 packed bytes allow
        // a frame of 200000000.
        if (packed == 0 || format.FrameBytes() > std::max(alwaysFine, packed * bestCompression))
            return Fail(Failure::Kind::BadFile, "The file is damaged: its image is missing.");
    } else {
        const bool halfColours = format.colours == "YBR_FULL_422";
        const std::int64_t frameBytes = halfColours ? format.Pixels() * 2 : format.FrameBytes();
        // Plain frames lie one behind another, so ten of 512 x 512 pixels with 16 bits need
        // 5242880 bytes.
        if (frameBytes * format.frames > pixels.length)
            return Fail(Failure::Kind::BadFile, "The file is damaged: its image ends too early.");
    }
    return format;
}
