/*
 * Reads a volume through a series of transforms and keeps the lowest reading at each voxel of a
 * grid enlarged to hold the motion. Samples picks the transforms as plain matrices, Padding turns
 * their inverses into the voxels to add at each end, and SweptVolume lays out the larger grid and
 * fills it on several threads, each row written by one of them. The output is replaced in one step
 * at the end, so that a cancel can drop the unfinished image.
 */
#include "VexelCAD/library/volume/SweptVolume.h"

#include <vtkTransform.h>

#include <cmath>

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

using ml::vec3d;
using matrix = std::array<double, 16>;

// Plain copies let the worker threads read the matrices without touching VTK objects. No
// transforms give no samples, and the result then holds the highest value throughout.
std::vector<matrix> Samples(const std::vector<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>>& transforms,
                            bool limit) {
    const std::size_t all = transforms.size(), count = limit ? std::min<std::size_t>(all, 50) : all;
    std::vector<matrix> samples(count);
    for (std::size_t i = 0; i < count; ++i) {
        // The first and the last transform are always among the samples, and whole-number division
        // rounds the others down: of 100 transforms, sample 1 is 99 / 49 = 2 and sample 49 is 99.
        // A single sample would divide by 0, so it takes transform 0.
        vtkTransform* t = transforms[count > 1 ? i * (all - 1) / (count - 1) : 0].get();
        t->Update();
        std::copy_n(t->GetMatrix()->GetData(), 16, samples[i].begin());
    }
    return samples;
}

/// How many voxels the volume's box, moved by the inverse of each sample, reaches beyond its old place: low and high.
std::array<std::array<int, 3>, 2> Padding(const ml::voxel::grid& grid, const std::vector<matrix>& samples) {
    std::array<std::array<int, 3>, 2> padding{};
    const vec3d low = grid.origin;
    const vec3d high(grid.origin.x + (grid.size[0] - 1) * grid.spacing.x,
                     grid.origin.y + (grid.size[1] - 1) * grid.spacing.y,
                     grid.origin.z + (grid.size[2] - 1) * grid.spacing.z);
    for (const matrix& sample : samples) {
        matrix inverse;
        // The samples lead from a place to where the volume is read, so the inverse carries the
        // volume to the place.
        vtkMatrix4x4::Invert(sample.data(), inverse.data());
        ml::box3d box;
        // The bits of i pick low or high on each axis: 5 takes high x, low y and high z.
        for (int i = 0; i < 8; ++i)
            box.add(ml::voxel::moved(inverse.data(),
                                     {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z}));
        for (int k = 0; k < 3; ++k) {
            const auto voxels = [&](double distance) {
                // Rounding to float first drops the noise of the inverse: 3.0000000001 voxels stay
                // 3 instead of becoming 4. The distance counts without its sign, so a box that
                // moves 2.5 voxels up an axis adds 3 at both ends.
                return static_cast<int>(std::ceil(static_cast<float>(std::abs(distance) / grid.spacing[k])));
            };
            padding[0][k] = std::max(padding[0][k], voxels(box.min[k] - low[k]));
            padding[1][k] = std::max(padding[1][k], voxels(box.max[k] - high[k]));
        }
    }
    return padding;
}

}  // namespace

Status SweptVolume(vtkImageData* volume,
                   const std::vector<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>>& transforms,
                   vtkImageData* output, bool limit, Job& job) {
    if (volume->GetNumberOfPoints() <= 0) return Fail(Failure::Kind::BadInput, "The volume has no voxels");
    const ml::voxel::grid from(volume);
    const std::vector<matrix> samples = Samples(transforms, limit);
    const auto [low, high] = Padding(from, samples);
    vtkNew<vtkImageData> swept;
    int size[3];
    double origin[3];
    for (int k = 0; k < 3; ++k) {
        size[k] = from.size[k] + low[k] + high[k];
        // Padding by whole voxels keeps the old centres on the new grid: with 3 added below, old
        // voxel 0 is new voxel 3.
        origin[k] = from.origin[k] - low[k] * from.spacing[k];
    }
    swept->SetDimensions(size);
    swept->SetOrigin(origin);
    swept->SetSpacing(from.spacing.data());
    swept->AllocateScalars(volume->GetScalarType(), volume->GetNumberOfScalarComponents());
    const double background = volume->GetScalarRange()[1];
    MemSetImageData(swept, background);

    const ml::voxel::grid to(swept);
    std::atomic<long> rows{0};
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(const T* voxels) {
            auto* out = static_cast<T*>(xUtil::detail::Scalars(swept));
            if (!voxels || !out || volume->GetNumberOfScalarComponents() != 1) return;
            const long count = 1L * to.size[1] * to.size[2];
            ml::alg::parallel_for(
                count,
                [&](long row) {
                    if (job.IsCancelled()) return;
                    for (long i = row * to.size[0]; i < (row + 1) * to.size[0]; ++i) {
                        const int x = static_cast<int>(i - row * to.size[0]);
                        // Row 45 of a grid with 20 voxels along y lies at y = 5, z = 2.
                        const vec3d p(to.origin.x + x * to.spacing.x,
                                      to.origin.y + static_cast<double>(row % to.size[1]) * to.spacing.y,
                                      to.origin.z + static_cast<double>(row / to.size[1]) * to.spacing.z);
                        double least = background;
                        for (const matrix& m : samples)
                            least = std::min(
                                least, ml::voxel::interpolate(from, voxels, ml::voxel::moved(m.data(), p), background));
                        out[i] = xArrayLibrary::Saturate<T>(least);
                    }
                    job.Report(static_cast<double>(++rows) / static_cast<double>(count));
                },
                4);
        },
        volume);
    // Rows that came up after a cancel were skipped, so the image may have gaps and must not reach
    // the output.
    if (job.IsCancelled()) return Cancelled();
    output->ShallowCopy(swept);
    return {};
}

}  // namespace xVolumeLibrary
