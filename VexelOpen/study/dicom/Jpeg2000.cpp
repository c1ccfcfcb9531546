/*
 * Decodes one JPEG 2000 image from memory through OpenJPEG and writes its samples pixel by pixel.
 * HeaderFits compares the sizes in the stream with the DICOM header before the library sees any
 * data. Source then feeds the packed bytes to the library through callbacks that share one read
 * position, and the decoded components are copied to a buffer sized by the DICOM header.
 */
#include <openjpeg-2.5/openjpeg.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "VexelOpen/study/dicom/PixelFormat.h"
#include "VexelOpen/study/dicom/Unpack.h"

namespace {

// Holds a reference, so the packed bytes must outlive the stream that reads them.
struct Source {
    const std::vector<std::uint8_t>& bytes;
    std::size_t position = 0;

    static OPJ_SIZE_T Read(void* out, OPJ_SIZE_T count, void* user) {
        auto& source = *static_cast<Source*>(user);
        count = std::min<OPJ_SIZE_T>(count, source.bytes.size() - source.position);
        // OpenJPEG knows the end of the data by -1, not by 0.
        if (count == 0) return static_cast<OPJ_SIZE_T>(-1);
        std::memcpy(out, source.bytes.data() + source.position, count);
        source.position += count;
        return count;
    }
    static OPJ_BOOL Seek(OPJ_OFF_T position, void* user) {
        auto& source = *static_cast<Source*>(user);
        // The position just past the last byte is allowed; the next Read then reports the end.
        if (position < 0 || static_cast<std::size_t>(position) > source.bytes.size()) return OPJ_FALSE;
        source.position = static_cast<std::size_t>(position);
        return OPJ_TRUE;
    }
    // Goes through Seek to keep to its bounds: a skip beyond the data gives -1 and leaves the
    // position as it was.
    static OPJ_OFF_T Skip(OPJ_OFF_T count, void* user) {
        return Seek(static_cast<OPJ_OFF_T>(static_cast<Source*>(user)->position) + count, user) ? count : -1;
    }
};

/// Reads the size from the stream itself: the library takes memory for every tile that it claims.
bool HeaderFits(const std::vector<std::uint8_t>& packed, const PixelFormat& format) {
    // These bytes are searched for, not expected at the start, since a JP2 file puts boxes in
    // front of its codestream.
    constexpr std::uint8_t start[] = {0xFF, 0x4F, 0xFF, 0x51};
    const auto found = std::search(packed.begin(), packed.end(), std::begin(start), std::end(start));
    // Also covers a search without a match. The last field read below, number 5, ends at byte 8 +
    // 4 * 5 + 4 = 32, so 40 bytes are enough.
    if (packed.end() - found < 40) return false;
    // Joins four bytes, the highest first: 0, 0, 2, 0 give 512.
    const auto number = [&](std::ptrdiff_t field) {
        std::int64_t value = 0;
        for (std::ptrdiff_t i = 0; i < 4; ++i) value = value << 8 | found[8 + 4 * field + i];
        return value;
    };
    const std::int64_t right = number(0), bottom = number(1), tileWidth = number(4), tileHeight = number(5);
    // Right and bottom are positions on a grid, so the image's offset is taken off before they are
    // compared.
    if (right - number(2) != format.columns || bottom - number(3) != format.rows) return false;
    constexpr std::int64_t mostTiles = 4096;
    // Counts rather too many than too few: 512 x 512 pixels in tiles of 256 give 3 * 3 = 9, though
    // 4 would do. The tile sizes are tested first, which prevents a division by zero.
    return tileWidth > 0 && tileHeight > 0 && (right / tileWidth + 1) * (bottom / tileHeight + 1) <= mostTiles;
}

bool Fits(const opj_image_t& image, const PixelFormat& format) {
    if (image.numcomps != static_cast<OPJ_UINT32>(format.samples)) return false;
    // Components may be smaller than the image, as with subsampled colours. Those are refused,
    // because the copying loop reads the same number of values from each.
    return std::all_of(image.comps, image.comps + image.numcomps, [&](const opj_image_comp_t& component) {
        return component.w == static_cast<OPJ_UINT32>(format.columns) &&
               component.h == static_cast<OPJ_UINT32>(format.rows) &&
               component.prec <= static_cast<OPJ_UINT32>(format.allocated);
    });
}

}  // namespace

Status UnpackJpeg2000(std::vector<std::uint8_t>& packed, PixelFormat& format, std::vector<std::uint8_t>& out) {
    const auto damaged = Fail(Failure::Kind::BadFile, "The file is damaged: its image can't be unpacked.");
    if (!HeaderFits(packed, format)) return damaged;
    Source source{packed};
    const std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)> stream(opj_stream_default_create(OPJ_TRUE),
                                                                              opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), &source, nullptr);
    opj_stream_set_user_data_length(stream.get(), packed.size());
    opj_stream_set_read_function(stream.get(), Source::Read);
    opj_stream_set_seek_function(stream.get(), Source::Seek);
    opj_stream_set_skip_function(stream.get(), Source::Skip);
    // A bare codestream and the JP2 container need different decoders.
    const bool isBare = packed.size() > 2 && packed[0] == 0xFF && packed[1] == 0x4F;
    const std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)> codec(
        opj_create_decompress(isBare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2), opj_destroy_codec);
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* header = nullptr;
    if (!opj_setup_decoder(codec.get(), &parameters) || !opj_read_header(stream.get(), codec.get(), &header))
        return damaged;
    // Takes over the image that opj_read_header has made, so each return below frees it.
    const std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)> image(header, opj_image_destroy);
    // The first test saves decoding an image of the wrong shape; the second is needed because the
    // loop below relies on the sizes after decoding.
    if (!Fits(*image, format) || !opj_decode(codec.get(), stream.get(), image.get()) || !Fits(*image, format))
        return damaged;

    const std::size_t pixels = static_cast<std::size_t>(format.Pixels());
    const auto samples = static_cast<std::size_t>(format.samples);
    out.resize(static_cast<std::size_t>(format.FrameBytes()));
    for (std::size_t component = 0; component < samples; ++component) {
        const OPJ_INT32* values = image->comps[component].data;
        if (!values) return damaged;
        for (std::size_t i = 0; i < pixels; ++i) {
            // With 3 samples, component 1 of pixel 10 goes to index 31.
            const std::size_t at = i * samples + component;
            if (format.allocated == 8) {
                out[at] = static_cast<std::uint8_t>(values[i]);
            } else {
                // The cast keeps the low 16 bits, so negative values stay in two's complement: -5
                // becomes 0xFFFB.
                const auto word = static_cast<std::uint16_t>(values[i]);
                std::memcpy(out.data() + at * 2, &word, 2);
            }
        }
    }
    format.planar = false;
    // Replaces the header's name for the colours, since OpenJPEG undoes the colour transform of a
    // codestream that uses one.
    if (samples == 3) format.colours = "RGB";
    return {};
}
