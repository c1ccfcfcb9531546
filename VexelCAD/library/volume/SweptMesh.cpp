/*
 * Makes the surface of what a mesh covers while it turns once about the y axis and moves up and
 * down along it. The mesh becomes a volume of distances, this is swept through 200 positions, and
 * the surface at 0 is the result. `out` is written only at the end, so a failure leaves it alone.
 */
#include "VexelCAD/library/volume/SweptMesh.h"

#include <vtkTransform.h>

#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/SweptVolume.h"

namespace xLibiglLibrary {

Status SweptMesh(vtkPolyData* in, vtkPolyData* out, Job& job) {
    constexpr int Steps = 200, Voxels = 50;
    constexpr double Lift = 0.125;
    const xPolyDataPtr mesh = MakePolyData();
    if (Status s = mesh->Adopt(in); !s) return s;
    if (!mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The mesh has no triangles");

    float radius = 0;
    for (const ml::vec3f& p : mesh->Points()) radius = std::max(radius, std::hypot(p.x, p.z));
    double bounds[6];
    mesh->GetBounds(bounds);
    const double longest = std::max({bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]});
    // The width of the full turn or the height with the lift, whichever is larger, is split into
    // 50: radius 10 and height 4 give max(20, 4.25) / 50 = 0.4.
    const double voxel = std::max(2. * radius, bounds[3] - bounds[2] + 2 * Lift) / Voxels;
    const int samples = std::max(4, static_cast<int>(std::ceil(longest / voxel)));
    vtkNew<vtkImageData> distances, swept;
    const auto measured = xVolumeLibrary::MeshVolumeOffset(mesh.get(), distances, 0, true,
                                                           static_cast<float>(2 * voxel), samples, {}, job);
    if (!measured) return tl::unexpected(measured.error());

    // The transforms lead from places back into the mesh.
    std::vector<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>> motion;
    for (int i = 0; i < Steps; ++i) {
        // The last step ends at a full turn, where the first began.
        const double turn = 2 * M_PI * i / (Steps - 1);
        vtkTransform* const back = motion.emplace_back(vtkTransform::New()).get();
        // Turn and shift share the y axis, so their order doesn't matter.
        back->RotateY(-vtkMath::DegreesFromRadians(turn));
        back->Translate(0, -Lift * std::cos(turn), 0);
    }
    if (Status s = xVolumeLibrary::SweptVolume(distances, motion, swept, false, job); !s) return s;
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(swept, 0, surface.get(), xVolumeLibrary::Inside::Below);
    if (!surface->HasPolys()) return Fail(Failure::Kind::NoResult, "The mesh is too thin to be swept");
    out->ShallowCopy(surface.get());
    return {};
}

}  // namespace xLibiglLibrary
