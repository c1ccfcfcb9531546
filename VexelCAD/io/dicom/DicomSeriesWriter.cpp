/*
 * Writes a series of CT images as DICOM files, one for each call of Write. The constructor fills a
 * single DCMTK dataset with what the images have in common; Write replaces the elements that
 * differ, which are instance UID, number, position and pixels, and saves the dataset under the
 * image's number. The first error of any step, also in the constructor, is kept in the shared
 * state; from then on no file is saved and Write reports that error.
 */
#include "VexelCAD/io/dicom/DicomSeriesWriter.h"

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dctk.h>

#include <QDate>

namespace {

std::string Numbers(std::initializer_list<double> values) {
    // DICOM separates several values by a backslash, so 0.5 and 0.25 become 0.5\0.25. Ten digits
    // keep a number such as -1.234567891e-05 within the 16 characters of a decimal string.
    std::string text;
    for (const double value : values)
        text += (text.empty() ? "" : "\\") + QString::number(value, 'g', 10).toStdString();
    return text;
}

std::string NewUid(const char* root) {
    char uid[100];
    return dcmGenerateUniqueIdentifier(uid, root);
}

}  // namespace

struct DicomSeriesWriter::Data {
    void Check(const OFCondition& done) {
        if (state.good()) state = done;
    }
    void Set(const DcmTagKey& tag, const std::string& text) {
        Check(file.getDataset()->putAndInsertString(tag, text.c_str()));
    }

    DcmFileFormat file;
    OFCondition state = EC_Normal;
};

DicomSeriesWriter::DicomSeriesWriter(const Series& series) : m_data(std::make_unique<Data>()) {
    // toStdString gives UTF-8, which is what ISO_IR 192 declares.
    const auto set = [this](const DcmTagKey& tag, const std::string& text) { m_data->Set(tag, text); };
    const std::string today = QDate::currentDate().toString("yyyyMMdd").toStdString();
    set(DCM_SpecificCharacterSet, "ISO_IR 192");
    set(DCM_ImageType, series.imageType.toStdString());
    set(DCM_SOPClassUID, UID_CTImageStorage);
    set(DCM_Modality, "CT");
    // Without a study to join, a new one is begun, with a date, a series number and, further down,
    // a UID of its own.
    if (series.studyUid.isEmpty()) {
        set(DCM_StudyDate, today);
        set(DCM_SeriesNumber, "1");
    }
    set(DCM_SeriesDate, today);
    set(DCM_ContentDate, today);
    set(DCM_PatientName, series.patientName.toStdString());
    set(DCM_PatientID, series.patientId.toStdString());
    // 1980-05-07 and 1980.05.07 both become 19800507. 07.05.1980 gives 07051980, which is no date,
    // as there is no month 19, and is left out.
    const QString born = QString(series.patientBirth).remove('-').remove('.');
    if (QDate::fromString(born, "yyyyMMdd").isValid()) set(DCM_PatientBirthDate, born.toStdString());
    set(DCM_StudyInstanceUID, series.studyUid.isEmpty() ? NewUid(SITE_STUDY_UID_ROOT) : series.studyUid.toStdString());
    set(DCM_SeriesInstanceUID, NewUid(SITE_SERIES_UID_ROOT));
    set(DCM_FrameOfReferenceUID, NewUid(SITE_SERIES_UID_ROOT));
    set(DCM_SeriesDescription, series.description.toStdString());
    set(DCM_SliceThickness, Numbers({series.thickness}));
    set(DCM_SpacingBetweenSlices, Numbers({series.sliceSpacing}));
    const auto &right = series.right, &down = series.down;
    set(DCM_ImageOrientationPatient, Numbers({right[0], right[1], right[2], down[0], down[1], down[2]}));
    set(DCM_PixelSpacing, Numbers({series.rowSpacing, series.columnSpacing}));
    set(DCM_PhotometricInterpretation, "MONOCHROME2");
    set(DCM_RescaleIntercept, Numbers({series.intercept}));
    set(DCM_RescaleSlope, Numbers({series.slope}));
    set(DCM_WindowCenter, Numbers({series.windowCenter}));
    set(DCM_WindowWidth, Numbers({series.windowWidth}));
    // Describes the pixels as signed 16-bit numbers, which has to match the short values that
    // Write gets.
    const std::pair<DcmTagKey, int> numbers[] = {
        {DCM_SamplesPerPixel, 1}, {DCM_Rows, series.rows}, {DCM_Columns, series.columns}, {DCM_BitsAllocated, 16},
        {DCM_BitsStored, 16},     {DCM_HighBit, 15},       {DCM_PixelRepresentation, 1},
    };
    for (const auto& [tag, number] : numbers)
        m_data->Check(m_data->file.getDataset()->putAndInsertUint16(tag, static_cast<Uint16>(number)));
}

// Stands here because unique_ptr needs the complete Data to delete it.
DicomSeriesWriter::~DicomSeriesWriter() = default;

// `values` has to hold rows * columns numbers, row by row. `corner` goes into the element that
// DICOM defines as the center of the first pixel.
Status DicomSeriesWriter::Write(std::span<const short> values, const Vector& corner, int number,
                                const QString& folder) {
    Data& data = *m_data;
    data.Set(DCM_SOPInstanceUID, NewUid(SITE_INSTANCE_UID_ROOT));
    data.Set(DCM_InstanceNumber, std::to_string(number));
    data.Set(DCM_ImagePositionPatient, Numbers({corner[0], corner[1], corner[2]}));
    // Only the type changes, not the bits: -1000 goes out as 64536, and PixelRepresentation 1
    // makes it signed again.
    data.Check(data.file.getDataset()->putAndInsertUint16Array(
        DCM_PixelData, reinterpret_cast<const Uint16*>(values.data()), static_cast<unsigned long>(values.size())));
    // 7 gives IMG0007.dcm; from 10000 on the name just gets longer.
    const QString path = folder + QStringLiteral("/IMG%1.dcm").arg(number, 4, 10, QChar('0'));
    if (data.state.good()) data.state = data.file.saveFile(path.toLocal8Bit().constData(), EXS_LittleEndianExplicit);
    if (data.state.good()) return {};
    return Fail(Failure::Kind::Io, std::string("The images can't be written: ") + data.state.text());
}
