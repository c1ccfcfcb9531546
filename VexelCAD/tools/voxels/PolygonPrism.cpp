#include "VexelCAD/tools/voxels/PolygonPrism.h"

#include <vtkLinearTransform.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/library/cut/BiLinear2DInterpolation.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/library/volume/xUtil.h"

using ml::vec3d;
using ml::voxel::moved;

PolygonPrism::PolygonPrism(const std::vector<vec3d>& corners, vec3d origin, vec3d normal, double reach, double spacing)
    : m_origin(origin), m_normal(normalized(normal)) {
    vtkNew<vtkPoints> points;
    for (const vec3d& p : corners) points->InsertNextPoint(p.data());
    m_polygon->SetPolygon(points, origin.data(), normal.data(), false, 0.);
    m_polygon->GeneratePolygonSDF(reach, spacing);
    const double* const matrix = vtkLinearTransform::SafeDownCast(m_polygon->GetTransform())->GetMatrix()->GetData();
    std::copy_n(matrix, 16, m_toPlane);
}

void PolygonPrism::SetHeights(double low, double high) {
    m_low = low;
    m_high = high;
}

double PolygonPrism::GetDistance(const vec3d& place) const {
    vtkImageData* const distances = m_polygon->GetPolygonSDF();
    const vec3d on = moved(m_toPlane, place);
    const float at[] = {static_cast<float>(on.x), static_cast<float>(on.y)};
    const int* const size = distances->GetDimensions();
    const long long steps[]{1, size[0]};
    const double beside =
        xMathLibrary::BiLinear2DInterpolation(at, static_cast<const float*>(distances->GetScalarPointer()),
                                              distances->GetOrigin(), distances->GetSpacing(), size, steps);
    const double height = GetHeight(place);
    return std::max({beside, height - m_high, m_low - height});
}

void PolygonPrism::Apply(Edit edit, const xVolumeLabel& label, vtkImageData& volume, const VoxelExtent& extent,
                         double offset, Job& job) const {
    if (extent.IsEmpty()) return;
    const double slope = label.GetValuesPerMm(), flip = label.GetFlipIntensities() ? -1 : 1;
    const double* const matrix = label.GetTransform()->GetMatrix()->GetData();
    const vec3d origin(volume.GetOrigin()), spacing(volume.GetSpacing());
    const int* const size = volume.GetDimensions();
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            ml::alg::parallel_for(extent.Size(2), [&](long layer) {
                if (job.IsCancelled()) return;
                const long z = extent[4] + layer;
                for (int y = extent[2]; y <= extent[3]; ++y)
                    for (int x = extent[0]; x <= extent[1]; ++x) {
                        T& voxel = voxels[x + size[0] * (y + z * size[1])];
                        const double value = flip * static_cast<double>(voxel);
                        if (edit != Edit::Add && !(value > 0)) continue;  // nothing is there
                        const double away =
                            GetDistance(moved(matrix, {origin.x + x * spacing.x, origin.y + y * spacing.y,
                                                       origin.z + static_cast<double>(z) * spacing.z}));
                        const double next = edit == Edit::Add      ? std::max(value, -away * slope)
                                            : edit == Edit::Remove ? std::min(value, (away - offset) * slope)
                                                                   : std::min(value, (-away - offset) * slope);
                        if (next != value) voxel = xArrayLibrary::Saturate<T>(flip * next);
                    }
            });
        },
        &volume);
    volume.Modified();
}
