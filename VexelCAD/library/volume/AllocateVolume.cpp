/*
 * Gives VTK image volumes their dimensions, origin and spacing, and then memory for their voxels.
 * The order matters, because AllocateVoxels takes the count from the dimensions already set. For a
 * volume around a mesh, LayOutMeshVolumeOffset works out the grid, and floats are allocated only
 * if it returns a spacing above 0.
 */
#include "VexelCAD/library/volume/AllocateVolume.h"

#include <cmath>

#include "VexelCAD/library/ml/buffer.h"

namespace xVolumeLibrary {
namespace {

/// As vtkImageData::AllocateScalars. Large volumes get memory whose first use is many times faster.
void AllocateVoxels(vtkImageData* volume, int scalarType, int components) {
    constexpr long Large = 1 << 20;
    const long count = volume->GetNumberOfPoints() * components;
    const auto array = vtkSmartPointer<vtkDataArray>::Take(vtkDataArray::CreateDataArray(scalarType));
    // With one component, a cube of 101 points a side still goes to VTK, one of 102 doesn't. Bits
    // are packed, so their size can't be counted in bytes per value.
    if (!array || scalarType == VTK_BIT || count < Large) {
        volume->AllocateScalars(scalarType, components);
        return;
    }
    array->SetNumberOfComponents(components);
    // The array takes over the block and releases it with free(), so the memory has to allow that.
    // The array's size is given in values, not bytes.
    array->SetVoidArray(ml::allocate_large(count * array->GetDataTypeSize()), count, 0,
                        vtkAbstractArray::VTK_DATA_ARRAY_FREE);
    array->SetName("ImageScalars");
    volume->GetPointData()->SetScalars(array);
}

}  // namespace

void AllocateImageData(vtkImageData* source, vtkImageData* destination, int scalarType, int components) {
    destination->SetDimensions(source->GetDimensions());
    destination->SetOrigin(source->GetOrigin());
    destination->SetSpacing(source->GetSpacing());
    AllocateVoxels(destination, scalarType, components);
}
void AllocateImageData(vtkImageData* source, vtkImageData* destination) {
    AllocateImageData(source, destination, source->GetScalarType(), source->GetNumberOfScalarComponents());
}

// Given bounds go before those of the mesh, which may be null then. When {0, 0} is returned, the
// volume is left as it was.
std::pair<double, double> LayOutMeshVolumeOffset(vtkPolyData* mesh, vtkImageData* volume, float offset,
                                                 const float* margins, int samples, const double* bounds) {
    double box[6];
    if (bounds)
        std::copy_n(bounds, 6, box);
    else if (mesh && mesh->GetNumberOfPoints() > 0 && mesh->GetNumberOfPolys() > 0)
        mesh->GetBounds(box);
    else
        return {0, 0};

    const float least = std::abs(offset);
    double longest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        // Six margins are read, low and high for each axis, and each is raised to at least the
        // size of the offset.
        double *low = box + 2 * axis, *high = low + 1;
        *low -= margins[2 * axis] > least ? margins[2 * axis] : least;
        *high += margins[2 * axis + 1] > least ? margins[2 * axis + 1] : least;
        longest = std::max(longest, *high - *low);
    }
    if (!(longest > 0) || !std::isfinite(longest)) return {0, 0};

    // Five samples are set aside for the room around the box, two steps below and three above. A
    // longest side of 10 with 105 samples gives a spacing of 0.1 and, but for rounding, 10.5 / 0.1
    // = 105 points on that axis.
    const double spacing = longest / (samples >= 7 ? samples - 5 : 1);
    double origin[3];
    int size[3];
    for (int axis = 0; axis < 3; ++axis) {
        origin[axis] = box[2 * axis] - 2 * spacing;
        const double top = box[2 * axis + 1] + 3 * spacing;
        size[axis] = static_cast<int>(std::ceil((top - origin[axis]) / spacing));
    }
    volume->SetOrigin(origin);
    volume->SetSpacing(spacing, spacing, spacing);
    volume->SetDimensions(size);
    return {spacing, longest + 5 * spacing};
}

std::pair<double, double> AllocateMeshVolumeOffset(vtkPolyData* mesh, vtkImageData* volume, float offset,
                                                   const float* margins, int samples, const double* bounds) {
    const auto sizes = LayOutMeshVolumeOffset(mesh, volume, offset, margins, samples, bounds);
    if (sizes.first > 0) AllocateVoxels(volume, VTK_FLOAT, 1);
    return sizes;
}

int EstimateVolumeSamples(vtkPolyData* mesh, double spacing, int most) {
    if (mesh->GetNumberOfPoints() == 0) return 0;
    double b[6];
    mesh->GetBounds(b);
    const double samples = std::round(std::max({b[1] - b[0], b[3] - b[2], b[5] - b[4]}) / spacing);
    // Compared before the cast, so a spacing of 0, whose quotient doesn't fit an int, ends at the
    // upper limit.
    return samples < most ? static_cast<int>(samples) : most;
}

}  // namespace xVolumeLibrary
