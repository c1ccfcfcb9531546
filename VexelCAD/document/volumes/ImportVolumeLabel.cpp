/*
 * Turns a volume file with a segmentation into a label. The head of the file decides first how the
 * grid lies and which axes have to be read backwards. Then the slices are copied one by one into a
 * volume with a margin, as one positive value for marked voxels and its negative for the rest.
 * Finally the steps between voxels are smoothed and the label is built. A file that can't be read,
 * is too large or marks nothing ends in an error, and so does a cancelled job, without a label.
 */
#include "VexelCAD/document/volumes/ImportVolumeLabel.h"

#include <vtkTransform.h>

#include <QFileInfo>

#include "VexelCAD/io/volumes/VolumeFile.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/GaussianFilter.h"

namespace {

// Leaves background around a body that reaches the edge of the file.
constexpr int Room = 8;  ///< voxels on each side

using xFileUtils::VolumeHead;

/// Lays the volume along the axes of the patient wherever the file does so in some direction, and leaves any other turn
/// to the label. Tells which axes run backwards in the file.
std::array<bool, 3> Place(const VolumeHead& head, vtkImageData& volume, vtkTransform& place) {
    std::array<bool, 3> reversed{};
    std::array<ml::vec3d, 3> axes;
    ml::vec3d first(head.origin.data());
    // Moves the first voxel to the other end and turns the axis round. An axis of -1 in x that
    // starts at 50 with 101 voxels of 0.5 then starts at 0 and runs forwards. The flag is toggled,
    // because the third axis may be reversed twice.
    const auto reverse = [&](int axis) {
        first += axes[axis] * (head.spacing[axis] * static_cast<double>(head.size[axis] - 1));
        axes[axis] = -axes[axis];
        reversed[axis] = !reversed[axis];
    };
    for (int axis = 0; axis < 3; ++axis) axes[axis] = ml::vec3d(head.axes[axis].data());
    for (int axis = 0; axis < 3; ++axis)
        if (axes[axis][axis] < 0) reverse(axis);
    // A negative determinant means that the three axes form a mirrored frame, which no rotation
    // can produce. Reversing one of them makes it a rotation.
    if (dot(cross(axes[0], axes[1]), axes[2]) < 0) reverse(2);  // a label can't be mirrored
    // As a cosine this allows for about 0.08° of turn, which is then ignored.
    constexpr double Straight = 1 - 1e-6;
    const bool straight = axes[0].x > Straight && axes[1].y > Straight && axes[2].z > Straight;
    if (!straight) {
        // In rows, with the axes as columns and the first voxel in the last one.
        const double frame[16]{axes[0].x, axes[1].x, axes[2].x, first.x, axes[0].y, axes[1].y, axes[2].y, first.y,
                               axes[0].z, axes[1].z, axes[2].z, first.z, 0,         0,         0,         1};
        place.SetMatrix(frame);
        // The position is in the transform now and would count twice if the origin held it too.
        first = {};
    }
    volume.SetSpacing(head.spacing.data());
    // Puts voxel 0 of the file at index 8 of the volume.
    for (int axis = 0; axis < 3; ++axis) first[axis] -= Room * head.spacing[axis];
    volume.SetOrigin(first.data());
    return reversed;
}

/// Evens out the steps between the voxels of a mask, each of which stays on its side of the surface.
void RemoveSteps(vtkImageData& mask) {
    vtkNew<vtkImageData> smooth;
    smooth->SetDimensions(mask.GetDimensions());
    smooth->SetSpacing(mask.GetSpacing());
    smooth->AllocateScalars(VTK_FLOAT, 1);
    auto* const voxels = static_cast<short*>(mask.GetScalarPointer());
    std::copy_n(voxels, mask.GetNumberOfPoints(), static_cast<float*>(smooth->GetScalarPointer()));
    const double* const spacing = mask.GetSpacing();
    const auto sigma = static_cast<float>(std::min({spacing[0], spacing[1], spacing[2]}));
    // Without the filter the mask stays as it was, steps included, and can still be used.
    if (!xVolumeLibrary::RecursiveGaussianFilter(smooth, sigma, smooth)) return;
    const auto* const values = static_cast<const float*>(smooth->GetScalarPointer());
    ml::alg::parallel_for(mask.GetNumberOfPoints(), [&](long i) {
        const auto value = xArrayLibrary::Saturate<short>(values[i]);
        // A lone marked voxel may be smoothed to a negative value; it becomes 1 and so stays
        // inside. No value ends up as 0.
        voxels[i] = voxels[i] > 0 ? std::max<short>(value, 1) : std::min<short>(value, -1);
    });
}

}  // namespace

Result<std::shared_ptr<xVolumeLabel>> ImportVolumeLabelFromFile(const QString& path, TCADObjectType type, Job& job) {
    const QFileInfo info(path);
    const auto read = xFileUtils::VolumeFile::Read(path);
    if (!read)
        return Fail(read.error().kind, info.fileName().toStdString() + " can't be read: " + read.error().text + ".");
    const VolumeHead& head = read->Head();
    // The margin is counted too. The limit is below 2^31, so the number of voxels fits an int.
    if (1. * (head.size[0] + 2 * Room) * (head.size[1] + 2 * Room) * (head.size[2] + 2 * Room) > 2e9)
        return Fail(Failure::Kind::BadFile, info.fileName().toStdString() + " is too large.");

    // Gets -1 as its number, since no document is at hand here to give it one.
    auto label = std::make_shared<xVolumeLabel>(QObject::tr("Segmentation"), type, -1);
    vtkImageData& volume = *label->GetVolume();
    vtkNew<vtkTransform> place;
    // Has to come before the value for marked voxels is worked out, which depends on the spacing.
    const std::array<bool, 3> reversed = Place(head, volume, *place);
    const std::array size{static_cast<int>(head.size[0]), static_cast<int>(head.size[1]),
                          static_cast<int>(head.size[2])};
    volume.SetDimensions(size[0] + 2 * Room, size[1] + 2 * Room, size[2] + 2 * Room);
    volume.AllocateScalars(VTK_SHORT, 1);
    label->SetObtainedByThreshold(true);
    // As steep as the tools expect it. The surface runs between the voxels.
    const auto inside =
        xArrayLibrary::Saturate<short>(std::max(1., label->GetValuesPerMm() * label->GetMinSpacing() / 2));
    auto* const voxels = static_cast<short*>(volume.GetScalarPointer());
    const int* const whole = volume.GetDimensions();
    // Starts with background everywhere, margin included. At 100 values per mm and a spacing of
    // 0.5 the two values are 25 and -25, a step of 50 over half a millimetre, and the zero lies
    // midway.
    std::fill_n(voxels, volume.GetNumberOfPoints(), static_cast<short>(-inside));

    std::vector<float> slice(1L * size[0] * size[1]);
    bool any = false;
    for (int z = 0; z < size[2]; ++z) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(static_cast<double>(z) / size[2]);
        read->GetSlice(z, slice);
        // A reversed axis is filled from its far end: of 10 slices the first goes to 8 + 9 = 17.
        const long layer = Room + (reversed[2] ? size[2] - 1 - z : z);
        for (int y = 0; y < size[1]; ++y) {
            short* const row =
                voxels + Room + whole[0] * (Room + (reversed[1] ? size[1] - 1 - y : y) + layer * whole[1]);
            for (int x = 0; x < size[0]; ++x)
                if (slice[x + 1L * size[0] * y] > 0) {
                    row[reversed[0] ? size[0] - 1 - x : x] = inside;
                    any = true;
                }
        }
    }
    // Without a marked voxel there would be no surface to build.
    if (!any) return Fail(Failure::Kind::BadFile, info.fileName().toStdString() + " marks nothing.");
    RemoveSteps(volume);
    label->SetTransform(place);
    label->SetEnableVolumeMask(false);
    label->SetImportPath(path);
    // Comes last, when voxels, transform and mask setting are in place.
    label->Reconstruct();
    return label;
}
