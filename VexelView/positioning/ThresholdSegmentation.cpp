/*
 * Finds the bone near the landmarks in a volume by a threshold and returns it as a closed surface.
 * Segment cuts a box around the landmarks out of the volume, averages it to coarser voxels, lets
 * SolidBone mark what counts as solid, and writes both into a new image from which the surface is
 * reconstructed. Missing input, too small a part or an empty mesh ends in the same NoResult
 * failure.
 */
#include <vtkImageData.h>

#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "VexelView/positioning/BoneSegmentation.h"
#include "VexelView/positioning/Marrow.h"

namespace positioning {
namespace {

/// Where implants near the landmarks may lie, and what they may touch.
ml::box3d Around(const std::vector<BoneLandmark>& landmarks, TActiveJaw jaw) {
    constexpr double Aside = 28, Deep = 40, High = 12;
    ml::box3d box;
    for (const BoneLandmark& landmark : landmarks) box.add(ml::vec3d(landmark.point));
    const bool upper = jaw == TActiveJaw::Maxilla;
    // The deep side is up in the maxilla and down in the mandible, so z must grow upwards. A
    // single upper landmark at z = 50 gives a box from 38 to 90.
    box.min -= {Aside, Aside, upper ? High : Deep};
    box.max += {Aside, Aside, upper ? Deep : High};
    return box;
}

/// The volume in the box, with no more voxels than the surface needs: each is the mean of a block.
Voxels TakePart(vtkImageData* volume, const ml::box3d& box) {
    constexpr double Fine = 0.4;
    Voxels part;
    std::array<int, 3> first, block;
    const int* size = volume->GetDimensions();
    for (int axis = 0; axis < 3; ++axis) {
        const double spacing = volume->GetSpacing()[axis], origin = volume->GetOrigin()[axis];
        const auto index = [&](double x) {
            // Clamping keeps a box that reaches past the volume inside it; one that lies wholly
            // outside shrinks to a single layer.
            return static_cast<int>(std::clamp((x - origin) / spacing, 0.0, size[axis] - 1.0));
        };
        // A spacing of 0.2 gives blocks of 2 voxels, while 0.3 rounds to 1 and stays as it is.
        block[axis] = std::max(1, static_cast<int>(std::lround(Fine / spacing)));
        first[axis] = index(box.min[axis]);
        // The division drops an incomplete block at the end: voxels 10 to 20 are 11, which make 5
        // blocks of 2.
        part.size[axis] = (index(box.max[axis]) + 1 - first[axis]) / block[axis];
        part.spacing[axis] = spacing * block[axis];
        // The origin is the centre of the first block, half a voxel further on for blocks of 2.
        // Without this shift the bone would be displaced.
        part.origin[axis] = origin + spacing * (first[axis] + (block[axis] - 1) / 2.0);
    }
    part.values.resize(part.count());
    const long components = volume->GetNumberOfScalarComponents();
    // Steps count scalars, not voxels, so that with several components the first one is read.
    const std::array<long, 3> steps{components, components * size[0], components * size[0] * size[1]};
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            ml::alg::parallel_for(
                long{part.size[1]} * part.size[2],
                [&](long row) {
                    // One row number stands for y and z together, which lets the rows of all
                    // slices be shared out among the workers.
                    const long y = first[1] + row % part.size[1] * block[1],
                               z = first[2] + row / part.size[1] * block[2];
                    for (int i = 0; i < part.size[0]; ++i) {
                        double sum = 0;
                        const T* corner = voxels + (first[0] + i * block[0]) * steps[0] + y * steps[1] + z * steps[2];
                        for (int c = 0; c < block[2]; ++c)
                            for (int b = 0; b < block[1]; ++b)
                                for (int a = 0; a < block[0]; ++a)
                                    sum += static_cast<double>(corner[a * steps[0] + b * steps[1] + c * steps[2]]);
                        part.values[row * part.size[0] + i] =
                            static_cast<float>(sum / (block[0] * block[1] * block[2]));
                    }
                },
                64);
        },
        volume);
    return part;
}

}  // namespace

Result<BoneAndTeeth> ThresholdSegmentation::Segment(const std::vector<BoneLandmark>& landmarks, TActiveJaw jaw,
                                                    Job& job) {
    const auto none = [] { return Fail(Failure::Kind::NoResult, "No bone was found under the crowns."); };
    if (landmarks.empty() || !m_volume || m_volume->GetNumberOfPoints() == 0) return none();
    Voxels part = TakePart(m_volume, Around(landmarks, jaw));
    // The border below takes the outer layer on both sides, so fewer than three layers would leave
    // nothing inside.
    if (std::ranges::min(part.size) < 3) return none();
    const auto threshold = static_cast<float>(m_threshold);
    const std::vector<char> solid = SolidBone(part, threshold);
    if (job.IsCancelled()) return Cancelled();

    vtkNew<vtkImageData> bone;
    bone->SetDimensions(part.size.data());
    bone->SetOrigin(part.origin.data());
    bone->SetSpacing(part.spacing.data());
    bone->AllocateScalars(VTK_FLOAT, 1);
    auto* out = static_cast<float*>(bone->GetScalarPointer());
    const auto steps = part.steps();
    ml::alg::parallel_for(part.count(), [&](long i) {
        float value = part.values[i];
        // Solid voxels are lifted clearly above the threshold, so that softer bone within them
        // leaves no cavities in the surface. The border has to come after this, or solid bone at
        // the edge would stay open.
        if (solid[i]) value = std::max(value, threshold + 200);
        // An empty border closes the surface.
        for (int axis = 0; axis < 3; ++axis)
            if (const long at = i / steps[axis] % part.size[axis]; at == 0 || at == part.size[axis] - 1)
                value = std::min(value, threshold - 1000);
        out[i] = value;
    });
    const xPolyDataPtr mesh = MakePolyData();
    xVolumeLibrary::MeshReconstruct(bone, threshold, mesh.get(), xVolumeLibrary::Inside::Above);
    if (!mesh->HasPointsPolys()) return none();
    xMeshLibrary::RemoveSmallConnectedComponents(mesh.get(), 0.02f);
    // The threshold doesn't tell teeth from bone, so the second part of the result stays empty.
    return BoneAndTeeth{FromPolyData(mesh.get()), {}};
}

}  // namespace positioning
