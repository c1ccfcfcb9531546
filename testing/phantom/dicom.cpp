#include "testing/phantom/dicom.h"

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dcrleerg.h>
#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmjpeg/djencode.h>
#include <tbb/parallel_for.h>

#include <numeric>

namespace phantom {
namespace {

std::uint64_t Hash(std::uint64_t h, std::string_view bytes) {
    for (unsigned char c : bytes) h = (h ^ c) * 0x100000001B3ull;
    return h;
}

/// UIDs follow from the content, so that the same call writes the same bytes.
class Uids {
public:
    Uids(const Volume& volume, const DicomOptions& options) {
        m_patient = Hash(0xCBF29CE484222325ull, options.patientId + options.patientName);
        m_series = Hash(m_patient, options.description + std::to_string(options.series));
        for (std::size_t i = 0; i < volume.voxels.size(); i += 4099)
            m_series = (m_series ^ static_cast<std::uint16_t>(volume.voxels[i])) * 0x100000001B3ull;
    }
    std::string Study() const { return Make(m_patient, 1); }
    std::string Frame() const { return Make(m_patient, 2); }
    std::string Series() const { return Make(m_series, 3); }
    std::string Image(int slice) const { return Make(m_series, 1000 + slice); }

private:
    static std::string Make(std::uint64_t h, int n) {
        return "2.25." + std::to_string(h | 1ull << 63) + "." + std::to_string(n);
    }
    std::uint64_t m_patient, m_series;
};

std::string Number(double value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.6f", value);
    return text;
}
std::string Numbers(std::initializer_list<double> values) {
    std::string text;
    for (double v : values) text += (text.empty() ? "" : "\\") + Number(v);
    return text;
}

struct Slice {
    int index, number;  // in the volume; instance number
};

std::vector<Slice> Choose(const Volume& volume, const DicomOptions& options) {
    std::vector<Slice> slices;
    const int count = volume.grid.size[2];
    for (int k = 0; k < count; ++k) {
        const bool missing =
            std::find(options.missingSlices.begin(), options.missingSlices.end(), k) != options.missingSlices.end();
        if (!missing && !(options.uneven && k > count / 2 && k % 2)) slices.push_back({k, 0});
    }
    std::vector<int> numbers(slices.size());
    std::iota(numbers.begin(), numbers.end(), 1);
    if (options.shuffled) {
        std::uint32_t state = 12345;
        for (std::size_t i = numbers.size(); i > 1; --i) {
            state = state * 1664525u + 1013904223u;
            std::swap(numbers[i - 1], numbers[(state >> 8) % i]);
        }
    }
    for (std::size_t i = 0; i < slices.size(); ++i) slices[i].number = numbers[i];
    return slices;
}

OFCondition Describe(DcmDataset& data, const Volume& volume, const DicomOptions& options, const Uids& uids,
                     const Slice& slice) {
    const Grid& grid = volume.grid;
    const double angle = grid.tilt * M_PI / 180;
    const Point first = grid.At(0, 0, slice.index);
    const std::pair<DcmTagKey, std::string> texts[] = {
        {DCM_SpecificCharacterSet, "ISO_IR 192"},
        {DCM_ImageType, "ORIGINAL\\PRIMARY\\AXIAL"},
        {DCM_SOPClassUID, UID_CTImageStorage},
        {DCM_SOPInstanceUID, uids.Image(slice.index)},
        {DCM_StudyDate, "20240315"},
        {DCM_SeriesDate, "20240315"},
        {DCM_AcquisitionDate, "20240315"},
        {DCM_ContentDate, "20240315"},
        {DCM_StudyTime, "101500"},
        {DCM_SeriesTime, "101730"},
        {DCM_ContentTime, "101730"},
        {DCM_AccessionNumber, ""},
        {DCM_Modality, "CT"},
        {DCM_Manufacturer, "Phantom"},
        {DCM_ManufacturerModelName, "Head"},
        {DCM_ReferringPhysicianName, ""},
        {DCM_StudyDescription, "Implant planning"},
        {DCM_SeriesDescription, options.description},
        {DCM_PatientName, options.patientName},
        {DCM_PatientID, options.patientId},
        {DCM_PatientBirthDate, "19720604"},
        {DCM_PatientSex, "F"},
        {DCM_BodyPartExamined, "HEAD"},
        {DCM_SliceThickness, Number(grid.spacing[2])},
        {DCM_KVP, "90"},
        {DCM_GantryDetectorTilt, Number(grid.tilt)},
        {DCM_PatientPosition, "HFS"},
        {DCM_StudyInstanceUID, uids.Study()},
        {DCM_SeriesInstanceUID, uids.Series()},
        {DCM_StudyID, "1"},
        {DCM_SeriesNumber, std::to_string(options.series)},
        {DCM_AcquisitionNumber, "1"},
        {DCM_InstanceNumber, std::to_string(slice.number)},
        {DCM_ImagePositionPatient, Numbers({first[0], first[1], first[2]})},
        {DCM_ImageOrientationPatient, Numbers({1, 0, 0, 0, std::cos(angle), -std::sin(angle)})},
        {DCM_FrameOfReferenceUID, uids.Frame()},
        {DCM_PositionReferenceIndicator, ""},
        {DCM_SliceLocation, Number(first[2])},
        {DCM_PhotometricInterpretation, "MONOCHROME2"},
        {DCM_PixelSpacing, Numbers({grid.spacing[1], grid.spacing[0]})},
        {DCM_WindowCenter, "900"},
        {DCM_WindowWidth, "3600"},
        {DCM_RescaleIntercept, "0"},
        {DCM_RescaleSlope, "1"},
        {DCM_RescaleType, "HU"},
    };
    const std::pair<DcmTagKey, int> numbers[] = {
        {DCM_SamplesPerPixel, 1}, {DCM_Rows, grid.size[1]}, {DCM_Columns, grid.size[0]},  {DCM_BitsAllocated, 16},
        {DCM_BitsStored, 16},     {DCM_HighBit, 15},        {DCM_PixelRepresentation, 1},
    };
    for (const auto& [tag, text] : texts)
        if (OFCondition done = data.putAndInsertString(tag, text.c_str()); done.bad()) return done;
    for (const auto& [tag, number] : numbers)
        if (OFCondition done = data.putAndInsertUint16(tag, static_cast<Uint16>(number)); done.bad()) return done;
    if (options.characterSet != "ISO_IR 192")
        if (OFCondition done = data.convertCharacterSet(options.characterSet.c_str()); done.bad()) return done;

    const std::size_t pixels = static_cast<std::size_t>(grid.size[0]) * grid.size[1];
    const auto* from = reinterpret_cast<const Uint16*>(volume.voxels.data() + pixels * slice.index);
    return data.putAndInsertUint16Array(DCM_PixelData, from, static_cast<unsigned long>(pixels));
}

E_TransferSyntax Encoding(Syntax syntax) {
    static const bool registered = [] {
        DJEncoderRegistration::registerCodecs();
        DcmRLEEncoderRegistration::registerCodecs();
        return true;
    }();
    (void)registered;
    if (syntax == Syntax::JpegLossless) return EXS_JPEGProcess14SV1;
    return syntax == Syntax::Rle ? EXS_RLELossless : EXS_LittleEndianExplicit;
}

}  // namespace

Status WriteDicom(const std::filesystem::path& folder, const Volume& volume, const DicomOptions& options) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) return Fail(Failure::Kind::Io, "Can't make the folder " + folder.string() + ": " + error.message());

    const Uids uids(volume, options);
    const E_TransferSyntax encoding = Encoding(options.syntax);
    const std::vector<Slice> slices = Choose(volume, options);
    std::vector<std::string> faults(slices.size());
    tbb::parallel_for(std::size_t{0}, slices.size(), [&](std::size_t i) {
        DcmFileFormat file;
        DcmDataset& data = *file.getDataset();
        OFCondition done = Describe(data, volume, options, uids, slices[i]);
        if (done.good()) done = data.chooseRepresentation(encoding, nullptr);
        char name[40];
        std::snprintf(name, sizeof name, "CT%02d_%04d.dcm", options.series, slices[i].number);
        if (done.good()) done = file.saveFile((folder / name).c_str(), encoding);
        if (done.bad()) faults[i] = std::string(name) + ": " + done.text();
    });
    for (const std::string& fault : faults)
        if (!fault.empty()) return Fail(Failure::Kind::Io, fault);
    return {};
}

}  // namespace phantom
