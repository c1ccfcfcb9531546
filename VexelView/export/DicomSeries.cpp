/*
 * Cuts the volume into slices parallel to a plane and writes them as a DICOM series, one file a
 * slice. SliceCount and WriteSeries both go through Measure, which finds the volume's extent along
 * the plane's own axes, and Cover, which picks the depths, so the announced count and the written
 * files agree. WriteSeries samples one slice after another into a reused buffer, hands it to the
 * writer with its place in the study, and gives the folder its final name only after the last
 * slice.
 */
#include "VexelView/export/DicomSeries.h"

#include <QDir>
#include <QTemporaryDir>

#include "VexelCAD/io/dicom/DicomSeriesWriter.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/ExportFrame.h"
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
        // The three bits of the number choose an end of each axis: corner 5 is 101 in binary, so x
        // and z are at their last voxel, dims - 1, and y is at 0.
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
    // With Near -10, Far 90 and a range of 0.5 the depth is 50. Centred on the plane it would
    // start at -25, outside the volume, so the clamp moves it to -10 and the series runs from -10
    // to 40.
    const double depth = (e.Far - e.Near) * std::clamp(range, 0.0, 1.0);
    return {std::clamp(-depth / 2, e.Near, e.Far - depth), depth};
}

DicomSeriesWriter::Series Describe(const TRawData& volume, const SeriesRequest& request, int width, int height) {
    DicomSeriesWriter::Series series;
    series.imageType = "DERIVED\\SECONDARY\\MPR";
    series.patientName = volume.PatientName;
    series.patientId = volume.PatientId;
    series.patientBirth = volume.PatientDob;
    series.studyUid = request.StudyUid;
    series.description = request.Description;
    const ExportFrame study = ExportFrame::OfStudy(volume);
    const auto along = [&](const VolumeVector& way) {
        const ml::vec3d direction = study.Direction(ml::vec3d(way.v));
        return std::array{direction.x, direction.y, direction.z};
    };
    series.right = along(request.Plane.Tangent);
    series.down = along(request.Plane.ViewUp);
    series.columns = width;
    series.rows = height;
    // WriteSeries puts pixels one volume unit apart, so that unit's length is the spacing both
    // ways.
    series.columnSpacing = series.rowSpacing = volume.GetDataSpacing();
    series.sliceSpacing = request.Spacing;
    series.thickness = std::max(request.Thickness, request.Spacing);
    series.windowCenter = volume.WindowLevel;
    series.windowWidth = volume.WindowWidth;
    return series;
}

}  // namespace

int SliceCount(const TRawData& volume, const SeriesRequest& request) {
    const double depth = Cover(Measure(volume, request.Plane), request.Range).second;
    // A depth of 50 units at 20 a step gives 2.5, cut to 2, plus the first slice: 3. The 1e-6
    // keeps a quotient that rounding left just below a whole number from losing its last slice.
    return int(depth / volume.ConvertScalar_mm_3D({request.Spacing}).units + 1e-6) + 1;
}

Status WriteSeries(const TRawData& volume, const SeriesRequest& request, const QString& folder, Job& job) {
    const ViewPlane& plane = request.Plane;
    const Extent extent = Measure(volume, plane);
    const int width = int(extent.Right - extent.Left + 1e-6) + 1, height = int(extent.Bottom - extent.Top + 1e-6) + 1;
    const auto step = [&volume](const VolumeVector& d) {
        // The difference of two converted points drops the offset between the two systems and
        // leaves the voxel steps for the way d.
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
        // A slab of 5 units over voxels of 2 gives ceil(2.5) + 1 = 4 samples, 5/3 apart, so the
        // first and the last lie on the slab's two faces.
        frame.Samples = int(std::ceil(slab / voxel)) + 1;
        frame.Through = step(plane.Normal * (slab / (frame.Samples - 1)));
    }

    // Beside its place until it is whole.
    const QFileInfo place(folder);
    // In the target's parent folder the final rename stays on one drive. Until auto-removal is
    // switched off, each early return deletes the folder with its files.
    QTemporaryDir unfinished(place.path() + "/.series-XXXXXX");
    if (!unfinished.isValid()) return Fail(Failure::Kind::Io, unfinished.errorString().toStdString());
    DicomSeriesWriter writer(Describe(volume, request, width, height));
    std::vector<short> values;
    const int count = SliceCount(volume, request);
    const double first = Cover(extent, request.Range).first;
    for (int i = 0; i < count; ++i) {
        if (job.IsCancelled()) return Cancelled();
        const double depth = first + i * volume.ConvertScalar_mm_3D({request.Spacing}).units;
        const VolumePoint corner =
            plane.Origin + plane.Tangent * extent.Left + plane.ViewUp * extent.Top + plane.Normal * depth;
        // A slab is sampled from one face to the other, hence the half step back. The position
        // written to the file stays that of the slab's middle.
        const VoxelPoint start = volume.Convert3D_Raw(frame.Samples > 1 ? corner - plane.Normal * (slab / 2) : corner);
        frame.Corner = {start.v[0], start.v[1], start.v[2]};
        SampleSlice({volume.GetMainImageArray().data(), volume.GetRawDims()}, frame, values);
        std::replace(values.begin(), values.end(), OutsideVolume, short(volume.ScalarRange()[0]));
        if (const Status done =
                writer.Write(values, std::to_array(StudyPlace::Of(volume).ToFiles(volume.Convert3D_mm(corner)).v),
                             i + 1, unfinished.path());
            !done)
            return done;
        job.Report(double(i + 1) / count);
    }
    // Others may read a series, as they may any folder.
    QFile::setPermissions(unfinished.path(), QFile::Permissions(0x7755));
    unfinished.setAutoRemove(false);
    if (QDir().rename(unfinished.path(), folder)) return {};
    unfinished.setAutoRemove(true);
    return Fail(Failure::Kind::Io, ("The series could not be moved to " + folder).toStdString());
}
