#include "VexelView/export/DicomSeries.h"

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dctk.h>

#include <QDate>
#include <QDir>
#include <QTemporaryDir>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/SliceSampler.h"

using namespace views;

namespace {

/// Where the volume lies on the plane and along its normal, in volume units from the plane's origin.
struct Extent {
    double Left = 1e99, Right = -1e99, Top = 1e99, Bottom = -1e99, Near = 1e99, Far = -1e99;
};

Extent Measure(const TRawData& volume, const ViewPlane& plane) {
    Extent e;
    const auto dims = volume.GetRawDims();
    for (int corner = 0; corner < 8; ++corner) {
        const VoxelPoint voxel{
            {corner & 1 ? dims[0] - 1.0 : 0, corner & 2 ? dims[1] - 1.0 : 0, corner & 4 ? dims[2] - 1.0 : 0}};
        const VolumeVector d = volume.ConvertRaw_3D(voxel) - plane.Origin;
        const double x = Dot(d, plane.Tangent), y = Dot(d, plane.ViewUp), z = Dot(d, plane.Normal);
        e.Left = std::min(e.Left, x), e.Right = std::max(e.Right, x);
        e.Top = std::min(e.Top, y), e.Bottom = std::max(e.Bottom, y);
        e.Near = std::min(e.Near, z), e.Far = std::max(e.Far, z);
    }
    return e;
}

/// First slice and the depth that the series covers. Near a face of the volume it lies to one side of the plane.
std::pair<double, double> Cover(const Extent& e, double range) {
    const double depth = (e.Far - e.Near) * std::clamp(range, 0.0, 1.0);
    return {std::clamp(-depth / 2, e.Near, e.Far - depth), depth};
}

std::string Numbers(std::initializer_list<double> values) {
    QStringList texts;
    for (const double value : values) texts << QString::number(value, 'g', 10);
    return texts.join('\\').toStdString();
}

std::string NewUid(const char* root) {
    char uid[100];
    return dcmGenerateUniqueIdentifier(uid, root);
}

class Writer {
public:
    Writer(const TRawData& volume, const SeriesRequest& request, int width, int height)
        : m_width(width), m_height(height) {
        const std::string now = QDate::currentDate().toString("yyyyMMdd").toStdString();
        const QString born = QString(volume.PatientDob).remove('-').remove('.');
        Set(DCM_SpecificCharacterSet, "ISO_IR 192");
        Set(DCM_ImageType, "DERIVED\\SECONDARY\\MPR");
        Set(DCM_SOPClassUID, UID_CTImageStorage);
        Set(DCM_Modality, "CT");
        Set(DCM_SeriesDate, now);
        Set(DCM_ContentDate, now);
        Set(DCM_PatientName, volume.PatientName.toStdString());
        Set(DCM_PatientID, volume.PatientId.toStdString());
        if (QDate::fromString(born, "yyyyMMdd").isValid()) Set(DCM_PatientBirthDate, born.toStdString());
        Set(DCM_StudyInstanceUID,
            request.StudyUid.isEmpty() ? NewUid(SITE_STUDY_UID_ROOT) : request.StudyUid.toStdString());
        Set(DCM_SeriesInstanceUID, NewUid(SITE_SERIES_UID_ROOT));
        Set(DCM_FrameOfReferenceUID, NewUid(SITE_SERIES_UID_ROOT));
        Set(DCM_SeriesDescription, request.Description.toStdString());
        Set(DCM_SliceThickness, Numbers({std::max(request.Thickness, request.Spacing)}));
        Set(DCM_SpacingBetweenSlices, Numbers({request.Spacing}));
        const VolumeVector &right = request.Plane.Tangent, &down = request.Plane.ViewUp;
        Set(DCM_ImageOrientationPatient,
            Numbers({right.v[0], right.v[1], right.v[2], down.v[0], down.v[1], down.v[2]}));
        Set(DCM_PixelSpacing, Numbers({volume.GetDataSpacing(), volume.GetDataSpacing()}));
        Set(DCM_PhotometricInterpretation, "MONOCHROME2");
        Set(DCM_WindowCenter, Numbers({double(volume.WindowLevel)}));
        Set(DCM_WindowWidth, Numbers({double(volume.WindowWidth)}));
        Set(DCM_RescaleIntercept, "0");
        Set(DCM_RescaleSlope, "1");
        const std::pair<DcmTagKey, int> numbers[] = {
            {DCM_SamplesPerPixel, 1}, {DCM_Rows, height}, {DCM_Columns, width},         {DCM_BitsAllocated, 16},
            {DCM_BitsStored, 16},     {DCM_HighBit, 15},  {DCM_PixelRepresentation, 1},
        };
        for (const auto& [tag, number] : numbers) Check(Data().putAndInsertUint16(tag, Uint16(number)));
    }

    Status Write(const std::vector<short>& values, const MmPoint& corner, int number, const QString& path) {
        Set(DCM_SOPInstanceUID, NewUid(SITE_INSTANCE_UID_ROOT));
        Set(DCM_InstanceNumber, std::to_string(number));
        Set(DCM_ImagePositionPatient, Numbers({corner.v[0], corner.v[1], corner.v[2]}));
        Check(Data().putAndInsertUint16Array(DCM_PixelData, reinterpret_cast<const Uint16*>(values.data()),
                                             static_cast<unsigned long>(m_width) * m_height));
        if (m_state.good()) m_state = m_file.saveFile(path.toLocal8Bit().constData(), EXS_LittleEndianExplicit);
        if (m_state.good()) return {};
        return Fail(Failure::Kind::Io, std::string("The series could not be written: ") + m_state.text());
    }

private:
    DcmDataset& Data() { return *m_file.getDataset(); }
    void Check(const OFCondition& done) {
        if (m_state.good()) m_state = done;
    }
    void Set(const DcmTagKey& tag, const std::string& text) { Check(Data().putAndInsertString(tag, text.c_str())); }

    DcmFileFormat m_file;
    OFCondition m_state = EC_Normal;
    int m_width, m_height;
};

}  // namespace

int SliceCount(const TRawData& volume, const SeriesRequest& request) {
    const double depth = Cover(Measure(volume, request.Plane), request.Range).second;
    return int(depth / volume.ConvertScalar_mm_3D({request.Spacing}).units + 1e-6) + 1;
}

Status WriteSeries(const TRawData& volume, const SeriesRequest& request, const QString& folder, Job& job) {
    const ViewPlane& plane = request.Plane;
    const Extent extent = Measure(volume, plane);
    const int width = int(extent.Right - extent.Left + 1e-6) + 1, height = int(extent.Bottom - extent.Top + 1e-6) + 1;
    const auto step = [&volume](const VolumeVector& d) {
        const VoxelPoint a = volume.Convert3D_Raw({}), b = volume.Convert3D_Raw(VolumePoint{} + d);
        return std::array{b.v[0] - a.v[0], b.v[1] - a.v[1], b.v[2] - a.v[2]};
    };
    SliceFrame frame;
    frame.Width = width, frame.Height = height;
    frame.Right = step(plane.Tangent), frame.Up = step(plane.ViewUp);
    const double slab = volume.ConvertScalar_mm_3D({request.Thickness}).units;
    const double voxel = volume.GetDirectionSpacing(plane.Normal).units;
    if (slab > voxel) {
        frame.Kind = SliceFrame::Slab::Mean;
        frame.Samples = int(std::ceil(slab / voxel)) + 1;
        frame.Through = step(plane.Normal * (slab / (frame.Samples - 1)));
    }

    // Beside its place until it is whole.
    const QFileInfo place(folder);
    QTemporaryDir unfinished(place.path() + "/.series-XXXXXX");
    if (!unfinished.isValid()) return Fail(Failure::Kind::Io, unfinished.errorString().toStdString());
    Writer writer(volume, request, width, height);
    std::vector<short> values;
    const int count = SliceCount(volume, request);
    const double first = Cover(extent, request.Range).first;
    for (int i = 0; i < count; ++i) {
        if (job.IsCancelled()) return Cancelled();
        const double depth = first + i * volume.ConvertScalar_mm_3D({request.Spacing}).units;
        const VolumePoint corner =
            plane.Origin + plane.Tangent * extent.Left + plane.ViewUp * extent.Top + plane.Normal * depth;
        const VoxelPoint start = volume.Convert3D_Raw(frame.Samples > 1 ? corner - plane.Normal * (slab / 2) : corner);
        frame.Corner = {start.v[0], start.v[1], start.v[2]};
        SampleSlice({volume.GetMainImageArray().data(), volume.GetRawDims()}, frame, values);
        std::replace(values.begin(), values.end(), OutsideVolume, short(volume.ScalarRange()[0]));
        const QString path = unfinished.filePath(QStringLiteral("IMG%1.dcm").arg(i + 1, 4, 10, QChar('0')));
        if (const Status done = writer.Write(values, volume.Convert3D_mm(corner), i + 1, path); !done) return done;
        job.Report(double(i + 1) / count);
    }
    // Others may read a series, as they may any folder.
    QFile::setPermissions(unfinished.path(), QFile::Permissions(0x7755));
    unfinished.setAutoRemove(false);
    if (QDir().rename(unfinished.path(), folder)) return {};
    unfinished.setAutoRemove(true);
    return Fail(Failure::Kind::Io, ("The series could not be moved to " + folder).toStdString());
}
