/*
 * Fills an ImageDicomData from the parsed elements and the pixel format. ReadHeader takes the
 * sizes from the format, then reads the texts, the geometry and the single numbers. Numbers are
 * looked up for the whole file first and then for frame 0, and a value that is missing leaves the
 * record's default in place. The geometry depends on the frame count, so the dimensions have to be
 * set before ReadPlace runs.
 */
#include "VexelOpen/study/dicom/DicomHeader.h"

#include <algorithm>

#include "VexelOpen/study/dicom/DicomElements.h"
#include "VexelOpen/study/dicom/DicomText.h"

namespace {

using Numbers = std::vector<double>;

/// From the file, or from its first frame when the file keeps such values by frame.
Numbers Of(const DicomElements& elements, DicomTag tag, std::size_t count) {
    Numbers numbers = elements.numbers(tag);
    if (numbers.size() < count) numbers = elements.frameNumbers(0, tag);
    // Too few numbers count as none, so callers may read `count` of them once the result isn't
    // empty. There may be more than `count`.
    return numbers.size() < count ? Numbers() : numbers;
}

void SetIfThere(const DicomElements& elements, DicomTag tag, double& value) {
    if (const Numbers numbers = Of(elements, tag, 1); !numbers.empty()) value = numbers[0];
}

void ReadTexts(const DicomElements& elements, ImageDicomData& record) {
    // One decoder serves all fields, so the character set named by the file is worked out once at
    // most.
    DicomText text(elements.text(0x00080005));
    const std::pair<DicomTag, QString ImageDicomData::*> fields[] = {
        {0x00100020, &ImageDicomData::patientId},
        {0x00100010, &ImageDicomData::patientName},
        {0x00100040, &ImageDicomData::patientSex},
        {0x00101030, &ImageDicomData::patientWeight},
        {0x00100030, &ImageDicomData::patientBirthDate},
        {0x00080050, &ImageDicomData::accessionNumber},
        {0x00080080, &ImageDicomData::institutionName},
        {0x00080090, &ImageDicomData::referringPhysician},
        {0x00200010, &ImageDicomData::studyId},
        {0x0020000D, &ImageDicomData::studyInstanceUid},
        {0x00081030, &ImageDicomData::studyDescription},
        {0x00080020, &ImageDicomData::studyDateText},
        {0x00080030, &ImageDicomData::studyTime},
        {0x0008103E, &ImageDicomData::seriesDescription},
        {0x00200011, &ImageDicomData::seriesNumber},
        {0x0020000E, &ImageDicomData::seriesInstanceUid},
        {0x00080021, &ImageDicomData::seriesDateText},
        {0x00180015, &ImageDicomData::bodyPartExamined},
        {0x00181030, &ImageDicomData::protocolName},
        {0x00180050, &ImageDicomData::sliceThicknessText},
        {0x00180088, &ImageDicomData::spacingBetweenSlicesText},
        {0x00204000, &ImageDicomData::imageComments},
        {0x00080060, &ImageDicomData::modality},
        {0x00200013, &ImageDicomData::instanceNumber},
        {0x00080018, &ImageDicomData::sopInstanceUid},
        {0x00080008, &ImageDicomData::imageType},
        {0x00080070, &ImageDicomData::manufacturer},
        {0x00081090, &ImageDicomData::manufacturerModelName},
        {0x00181151, &ImageDicomData::tubeCurrent},
        {0x00181150, &ImageDicomData::exposureTime},
    };
    for (const auto& [tag, field] : fields) record.*field = text.Decode(elements.text(tag));
}

void ReadPlace(const DicomElements& elements, ImageDicomData& record) {
    constexpr DicomTag position = 0x00200032, orientation = 0x00200037, sliceLocation = 0x00201041;
    if (const Numbers place = Of(elements, position, 3); !place.empty()) {
        std::copy_n(place.begin(), 3, record.origin.begin());
        record.hasPosition = true;
    } else if (const Numbers location = Of(elements, sliceLocation, 1); !location.empty()) {
        // A slice location gives only a height, so hasPosition stays unset.
        record.origin = {0, 0, location[0]};
        record.sliceLocation = location[0];
    }
    if (const Numbers directions = Of(elements, orientation, 6); !directions.empty()) {
        std::copy_n(directions.begin(), 6, record.directionCosines.begin());
        record.hasDirections = true;
    }
    SetIfThere(elements, 0x00181120, record.gantryTilt);

    // Pixel spacing names the distance of the rows first.
    constexpr DicomTag atPatient = 0x00280030, atDetector = 0x00181164;
    // The spacing at the patient is preferred; the one at the detector serves only if the first is
    // missing or has a value near zero.
    for (const DicomTag tag : {atPatient, atDetector}) {
        const Numbers spacing = Of(elements, tag, 2);
        if (spacing.empty() || std::abs(spacing[0]) <= 1e-6 || std::abs(spacing[1]) <= 1e-6) continue;
        // Swapped, since the first axis runs along a row: "0.5\0.7" gives spacing[0] = 0.7 and
        // spacing[1] = 0.5.
        record.spacing[0] = std::abs(spacing[1]);
        record.spacing[1] = std::abs(spacing[0]);
        break;
    }
    SetIfThere(elements, 0x00180088, record.spacing[2]);
    // The sign has to be read before the next line drops it: -3 sets the flag and leaves a spacing
    // of 3.
    record.framesRunForwards = record.spacing[2] < 0;
    record.spacing[2] = std::abs(record.spacing[2]);
    // The distance of the slices stands in for the thickness unless the file gives one.
    record.sliceThickness = record.spacing[2];
    SetIfThere(elements, 0x00180050, record.sliceThickness);

    if (record.dimensions[2] < 2) return;
    for (int frame = 1; frame < record.dimensions[2]; ++frame) {
        const Numbers directions = elements.frameNumbers(frame, orientation);
        // Compares with the directions read above. Frames without six numbers are passed over, and
        // differences up to 0.001 count as rounding.
        for (std::size_t i = 0; i < 6 && directions.size() >= 6; ++i)
            if (std::abs(directions[i] - record.directionCosines[i]) > 1e-3) record.framesTurn = true;
    }
    for (int frame = 0; frame < record.dimensions[2]; ++frame) {
        const Numbers place = elements.frameNumbers(frame, position);
        if (place.size() < 3) {
            // Positions are kept for all frames or for none, so that an index into the list is
            // always the frame's number.
            record.framePositions.clear();
            return;
        }
        record.framePositions.push_back({place[0], place[1], place[2]});
    }
}

}  // namespace

ImageDicomData ReadHeader(const DicomElements& elements, const PixelFormat& format) {
    ImageDicomData record;
    record.dimensions = {format.columns, format.rows, format.frames};
    record.bitsAllocated = format.allocated;
    record.bitsStored = format.stored;
    record.samplesPerPixel = format.IsGrey() ? 1 : 3;
    record.isSigned = format.isSigned;
    // In MONOCHROME1 the lowest values are the brightest.
    record.isInverted = format.colours == "MONOCHROME1";
    ReadTexts(elements, record);
    ReadPlace(elements, record);
    SetIfThere(elements, 0x00281053, record.rescaleSlope);
    SetIfThere(elements, 0x00281052, record.rescaleIntercept);
    SetIfThere(elements, 0x00281050, record.windowCenter);
    SetIfThere(elements, 0x00281051, record.windowWidth);
    SetIfThere(elements, 0x00180060, record.kV);
    SetIfThere(elements, 0x0018115E, record.dap);
    const auto sign = elements.word(0x00281041);
    // The tag holds a signed number that word() returns as unsigned, so a set top bit means
    // negative: -1 arrives as 0xFFFF = 65535.
    record.negativeIntensitySign = sign && *sign >= 0x8000;
    return record;
}
