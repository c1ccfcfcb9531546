/*
 * Unpacks one compressed frame with a decoder chosen by the transfer syntax. Run lengths and JPEG
 * 2000 go to functions of their own. The rest goes to DCMTK, whose decoders take their parameters
 * from a data set, so a small one with a single frame is built around the packed bytes.
 */
#include "VexelOpen/study/dicom/Unpack.h"

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dccodec.h>
#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcpixseq.h>
#include <dcmtk/dcmdata/dcpxitem.h>
#include <dcmtk/dcmjpeg/djdecode.h>
#include <dcmtk/dcmjpls/djdecode.h>

#include "VexelOpen/study/dicom/DicomText.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

namespace {

// DCMTK keeps its codecs in one list for the whole process. The static local is initialised once
// even if several threads arrive together; the others wait until it is done.
void RegisterDecoders() {
    static const bool once = [] {
        SilenceDicomLibrary();
        // Colours are converted as the photometric interpretation asks and come out pixel by
        // pixel, which is why `planar` is false afterwards.
        DJDecoderRegistration::registerCodecs(EDC_photometricInterpretation, EUC_default, EPC_colorByPixel);
        DJLSDecoderRegistration::registerCodecs(EJLSUC_default, EJLSPC_colorByPixel);
        return true;
    }();
    (void)once;
}

/// Whether the stream inside says the same size as the header around it. The decoders don't compare them.
bool JpegFits(const std::vector<std::uint8_t>& packed, const PixelFormat& format) {
    // Walks from marker to marker, starting behind the two bytes that open the stream. The bound
    // keeps packed[i + 9] inside the data.
    for (std::size_t i = 2; i + 9 < packed.size();) {
        if (packed[i] != 0xFF) return false;
        const std::uint8_t marker = packed[i + 1];
        // A marker may have more 0xFF bytes in front of it as filler, so the walk moves on by one
        // byte only.
        if (marker == 0xFF) {
            ++i;
            continue;
        }
        // JPEG frame headers use the range from C0 to CF but for three codes; F7 is the one of
        // JPEG-LS.
        const bool isFrame =
            marker == 0xF7 || (marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC);
        if (isFrame)
            return (packed[i + 5] << 8 | packed[i + 6]) == format.rows &&
                   (packed[i + 7] << 8 | packed[i + 8]) == format.columns && packed[i + 9] == format.samples;
        // The length counts its own two bytes but not the marker, so a length of 16 moves on by
        // 18.
        i += 2u + (packed[i + 2] << 8 | packed[i + 3]);
    }
    return false;
}

}  // namespace

Status Unpack(std::vector<std::uint8_t>& packed, const QByteArray& transferSyntax, PixelFormat& format,
              std::vector<std::uint8_t>& out) {
    RegisterDecoders();
    const auto damaged = Fail(Failure::Kind::BadFile, "The file is damaged: its image can't be unpacked.");
    const DcmXfer syntax(transferSyntax.constData());
    const bool isJpeg2000 =
        transferSyntax.startsWith("1.2.840.10008.1.2.4.9") || transferSyntax.startsWith("1.2.840.10008.1.2.4.20");
    if (syntax.getXfer() == EXS_RLELossless) return UnpackRunLength(packed, format, out);
    // Comes before the test for unknown syntaxes, so this family gets through even if DCMTK
    // doesn't know the identifier.
    if (isJpeg2000) return UnpackJpeg2000(packed, format, out);
    if (syntax.getXfer() == EXS_Unknown || !syntax.isEncapsulated())
        return Fail(Failure::Kind::BadInput, "The image is compressed in a way that the program doesn't know.");
    if (!JpegFits(packed, format)) return damaged;

    DcmDataset image;
    image.putAndInsertUint16(DCM_Rows, static_cast<Uint16>(format.rows));
    image.putAndInsertUint16(DCM_Columns, static_cast<Uint16>(format.columns));
    image.putAndInsertUint16(DCM_SamplesPerPixel, static_cast<Uint16>(format.samples));
    image.putAndInsertUint16(DCM_BitsAllocated, static_cast<Uint16>(format.allocated));
    image.putAndInsertUint16(DCM_BitsStored, static_cast<Uint16>(format.stored));
    image.putAndInsertUint16(DCM_HighBit, static_cast<Uint16>(format.highBit));
    image.putAndInsertUint16(DCM_PixelRepresentation, format.isSigned);
    image.putAndInsertUint16(DCM_PlanarConfiguration, 0);
    image.putAndInsertString(DCM_PhotometricInterpretation, format.colours.constData());
    image.putAndInsertString(DCM_NumberOfFrames, "1");

    DcmPixelSequence sequence(DcmTag(DCM_PixelSequenceTag));
    // DICOM wants items of even length. This changes the caller's vector.
    if (packed.size() % 2) packed.push_back(0);
    // The first item of a pixel sequence is the offset table, which stays empty here; the second
    // holds the frame.
    for (const bool isTable : {true, false}) {
        auto item = std::make_unique<DcmPixelItem>(DcmTag(DCM_PixelItemTag));
        if (!isTable) item->putUint8Array(packed.data(), static_cast<unsigned long>(packed.size()));
        // The sequence owns its items and deletes them, hence the release.
        sequence.insert(item.release());
    }
    // Rounded up to an even size: 3 x 3 grey pixels of 8 bits get 10 bytes, so `out` can be one
    // byte longer than the frame.
    const std::int64_t size = format.FrameBytes() + format.FrameBytes() % 2;
    out.assign(static_cast<std::size_t>(size), 0);
    OFString colours;
    Uint32 fragment = 0;
    const OFCondition decoded = DcmCodecList::decodeFrame(syntax, nullptr, &sequence, &image, 0, fragment, out.data(),
                                                          static_cast<Uint32>(size), colours);
    if (decoded.bad()) return damaged;
    // The decoder tells the colours of what it wrote, which differ from the header's if it
    // converted them.
    if (!colours.empty()) format.colours = colours.c_str();
    format.planar = false;
    return {};
}
