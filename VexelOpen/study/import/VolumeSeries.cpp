#include "VexelOpen/study/import/VolumeSeries.h"

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dctk.h>

#include <QDate>
#include <QFileInfo>
#include <QRandomGenerator>
#include <cmath>

#include "VexelCAD/io/volumes/VolumeFile.h"

namespace {

using xFileUtils::VolumeFile;
using xFileUtils::VolumeHead;

struct Range {
    float least = std::numeric_limits<float>::max(), most = std::numeric_limits<float>::lowest();
};

std::string Numbers(const std::vector<double>& values) {
    std::string text;
    for (const double value : values)
        text += (text.empty() ? "" : "\\") + QString::number(value, 'g', 10).toStdString();
    return text;
}

std::string NewUid(const char* root) {
    char uid[100];
    return dcmGenerateUniqueIdentifier(uid, root);
}

class Writer {
public:
    Writer(const VolumeHead& head, const Range& range, const QString& name) : m_head(head) {
        // Sixteen bits hold whole values of a scanner; only wider ranges need another step.
        constexpr double kMost = 32767;
        if (range.least < -kMost || range.most > kMost) {
            m_intercept = (static_cast<double>(range.least) + range.most) / 2;
            m_slope = std::max(1., (static_cast<double>(range.most) - range.least) / (2 * kMost));
        }
        const std::string today = QDate::currentDate().toString("yyyyMMdd").toStdString();
        QString id;
        for (int i = 0; i < 10; ++i) id += QChar('A' + QRandomGenerator::system()->bounded(26));
        Set(DCM_SpecificCharacterSet, "ISO_IR 192");
        Set(DCM_ImageType, "ORIGINAL\\PRIMARY\\AXIAL");
        Set(DCM_SOPClassUID, UID_CTImageStorage);
        Set(DCM_Modality, "CT");
        Set(DCM_StudyDate, today);
        Set(DCM_PatientName, "Anonymous");
        Set(DCM_PatientID, id.toStdString());
        Set(DCM_StudyInstanceUID, NewUid(SITE_STUDY_UID_ROOT));
        Set(DCM_SeriesInstanceUID, NewUid(SITE_SERIES_UID_ROOT));
        Set(DCM_FrameOfReferenceUID, NewUid(SITE_SERIES_UID_ROOT));
        Set(DCM_SeriesNumber, "1");
        Set(DCM_SeriesDescription, name.toStdString());
        const auto& [right, down, through] = head.axes;
        Set(DCM_ImageOrientationPatient, Numbers({right[0], right[1], right[2], down[0], down[1], down[2]}));
        Set(DCM_PixelSpacing, Numbers({head.spacing[1], head.spacing[0]}));
        Set(DCM_SliceThickness, Numbers({head.spacing[2]}));
        Set(DCM_PhotometricInterpretation, "MONOCHROME2");
        Set(DCM_RescaleIntercept, Numbers({m_intercept}));
        Set(DCM_RescaleSlope, Numbers({m_slope}));
        Set(DCM_RescaleType, "HU");
        Set(DCM_WindowCenter, Numbers({(static_cast<double>(range.least) + range.most) / 2}));
        Set(DCM_WindowWidth, Numbers({std::max(1., static_cast<double>(range.most) - range.least)}));
        const std::pair<DcmTagKey, long long> numbers[] = {
            {DCM_SamplesPerPixel, 1}, {DCM_Rows, head.size[1]}, {DCM_Columns, head.size[0]},  {DCM_BitsAllocated, 16},
            {DCM_BitsStored, 16},     {DCM_HighBit, 15},        {DCM_PixelRepresentation, 1},
        };
        for (const auto& [tag, number] : numbers) Check(Data().putAndInsertUint16(tag, static_cast<Uint16>(number)));
    }

    Status Write(const std::vector<float>& values, int slice, const QString& path) {
        std::vector<Uint16> stored(values.size());
        for (std::size_t i = 0; i < values.size(); ++i) {
            const double value = std::isfinite(values[i]) ? (values[i] - m_intercept) / m_slope : -32768;
            stored[i] = static_cast<Uint16>(static_cast<Sint16>(std::lround(std::clamp(value, -32768., 32767.))));
        }
        std::vector<double> corner;
        for (std::size_t i = 0; i < 3; ++i)
            corner.push_back(m_head.origin[i] + slice * m_head.spacing[2] * m_head.axes[2][i]);
        Set(DCM_SOPInstanceUID, NewUid(SITE_INSTANCE_UID_ROOT));
        Set(DCM_InstanceNumber, std::to_string(slice + 1));
        Set(DCM_ImagePositionPatient, Numbers(corner));
        Check(Data().putAndInsertUint16Array(DCM_PixelData, stored.data(), static_cast<unsigned long>(stored.size())));
        if (m_state.good()) m_state = m_file.saveFile(path.toLocal8Bit().constData(), EXS_LittleEndianExplicit);
        if (m_state.good()) return {};
        return Fail(Failure::Kind::Io, std::string("The images can't be written: ") + m_state.text());
    }

private:
    DcmDataset& Data() { return *m_file.getDataset(); }
    void Check(const OFCondition& done) {
        if (m_state.good()) m_state = done;
    }
    void Set(const DcmTagKey& tag, const std::string& text) { Check(Data().putAndInsertString(tag, text.c_str())); }

    const VolumeHead& m_head;
    DcmFileFormat m_file;
    OFCondition m_state = EC_Normal;
    double m_slope = 1, m_intercept = 0;
};

}  // namespace

Status WriteVolumeSeries(const QString& path, const QString& folder, Job& job) {
    const QFileInfo info(path);
    const Result<VolumeFile> volume = VolumeFile::Read(path);
    if (!volume)
        return Fail(volume.error().kind,
                    info.fileName().toStdString() + " can't be read: " + volume.error().text + ".");
    const VolumeHead& head = volume->Head();
    std::vector<float> values(static_cast<std::size_t>(head.size[0] * head.size[1]));
    const int slices = static_cast<int>(head.size[2]);
    Range range;
    for (int slice = 0; slice < slices; ++slice) {
        if (job.IsCancelled()) return Cancelled();
        volume->GetSlice(slice, values);
        for (const float value : values)
            if (std::isfinite(value)) range = {std::min(range.least, value), std::max(range.most, value)};
    }
    if (range.least > range.most) return Fail(Failure::Kind::BadFile, info.fileName().toStdString() + " is empty.");
    Writer writer(head, range, info.completeBaseName());
    for (int slice = 0; slice < slices; ++slice) {
        if (job.IsCancelled()) return Cancelled();
        volume->GetSlice(slice, values);
        const QString file = folder + QStringLiteral("/IMG%1.dcm").arg(slice + 1, 4, 10, QChar('0'));
        if (Status written = writer.Write(values, slice, file); !written) return written;
        job.Report(static_cast<double>(slice + 1) / slices);
    }
    return {};
}
