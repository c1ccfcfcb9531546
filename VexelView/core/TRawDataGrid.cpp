/*
 * Mirrors, turns, replaces and crops the volume. Flips swap voxels in place because the grid stays
 * the same. The other changes fill a newly allocated buffer, update spacing or origin, and end in
 * Adopt, which installs buffer and dimensions together. Whatever can fail comes before the first
 * change to a member, so an error leaves the old volume in place.
 */
#include <tbb/parallel_for.h>
#include <vtkImageData.h>
#include <vtkTransform.h>

#include <algorithm>
#include <new>

#include "VexelView/core/TRawData.h"

// Gives null when the voxels don't fit into memory. The values are uninitialised, so a caller has
// to fill the whole buffer.
static std::shared_ptr<short[]> Allocate(std::size_t count) {
    return std::shared_ptr<short[]>(new (std::nothrow) short[count]);
}

void TRawData::Adopt(std::shared_ptr<short[]> voxels, const std::array<int, 3>& dims) {
    m_voxels = std::move(voxels);
    m_dims = dims;
    // The mask is indexed by the old grid, so marks can't outlive it.
    m_mask.clear();
    m_modified = true;
    UpdateImage();
    // Saved voxel states belong to the old grid; TUndoList drops this object's operations on this
    // signal.
    emit UndoStatesLost();
}

void TRawData::FlipX() {
    for (int z = 0; z < m_dims[2]; ++z) {
        // The middle row of an odd count stays where it is.
        for (int low = 0, high = m_dims[1] - 1; low < high; ++low, --high) {
            std::swap_ranges(&m_voxels[At(0, low, z)], &m_voxels[At(0, low, z)] + m_dims[0], &m_voxels[At(0, high, z)]);
        }
    }
    m_altered = true;
    emit VoxelsChanged();
}

void TRawData::FlipY() {
    for (std::size_t row = 0; row < VoxelCount(); row += m_dims[0]) {
        std::reverse(&m_voxels[row], &m_voxels[row] + m_dims[0]);
    }
    m_altered = true;
    emit VoxelsChanged();
}

void TRawData::FlipZ() {
    for (int low = 0, high = m_dims[2] - 1; low < high; ++low, --high) {
        std::swap_ranges(&m_voxels[At(0, 0, low)], &m_voxels[At(0, 0, low)] + SliceSize(), &m_voxels[At(0, 0, high)]);
    }
    m_altered = true;
    emit VoxelsChanged();
}

/// A quarter turn in the plane of two axes, which change places.
Status TRawData::Rotate(int a, int b, bool forward) {
    const auto turned = Allocate(VoxelCount());
    if (!turned) {
        return Fail(Failure::Kind::Internal,
                    "Not enough memory! Please save your work because program may become unstable.");
    }
    std::array<int, 3> dims = m_dims;
    std::swap(dims[a], dims[b]);
    // Rows that read the same lines of memory come right behind each other.
    const int outer = a == 0 ? 3 - b : 2, inner = 3 - outer;
    // Slabs write separate rows of the new buffer and only read the old one, so they need no lock.
    tbb::parallel_for(0, dims[outer], [&](int slab) {
        // Maps an index of the turned grid to its offset in the old one. With 4 x 3 voxels per
        // slice and a forward axial turn, target (0, 0) reads source (3, 0) and target (2, 1)
        // reads (2, 2). It relies on m_dims still being the old dimensions, so Adopt has to wait
        // until the loop is done.
        const auto source = [&](std::array<int, 3> i) {
            const int along = i[a];
            i[a] = forward ? m_dims[a] - 1 - i[b] : i[b];
            i[b] = forward ? along : m_dims[b] - 1 - along;
            return std::ptrdiff_t(At(i[0], i[1], i[2]));
        };
        std::array<int, 3> i{};
        i[outer] = slab;
        for (i[inner] = 0; i[inner] < dims[inner]; ++i[inner]) {
            short* to = turned.get() + (i[1] + std::size_t(i[2]) * dims[1]) * dims[0];
            const short* from = &m_voxels[source(i)];
            // The source offset is linear in x, so one step serves the whole row: a forward axial
            // turn moves down one old row per voxel, a sagittal turn gives 1. In a row of one
            // voxel the step is only multiplied by 0.
            const std::ptrdiff_t step = source({1, i[1], i[2]}) - source(i);
            for (int x = 0; x < dims[0]; ++x) to[x] = from[x * step];
        }
    });
    std::swap(m_spacing[a], m_spacing[b]);
    m_altered = true;
    Adopt(turned, dims);
    return {};
}

// Direction 1 turns forward, any other value backward; one of each restores voxels and spacing.
Status TRawData::RotateAxial(int direction) {
    return Rotate(0, 1, direction == 1);
}
Status TRawData::RotateCoronal(int direction) {
    return Rotate(0, 2, direction == 1);
}
Status TRawData::RotateSagittal(int direction) {
    return Rotate(1, 2, direction == 1);
}

Status TRawData::ApplyTransformedVolume(vtkImageData* image, vtkTransform* transform) {
    if (!image || !transform || image->GetScalarType() != VTK_SHORT || image->GetNumberOfScalarComponents() != 1) {
        return Fail(Failure::Kind::BadInput, "There is no volume to take over.");
    }
    const std::size_t count = image->GetNumberOfPoints();
    const auto voxels = Allocate(count);
    if (!voxels) return Fail(Failure::Kind::Internal, "Not enough memory for applying orientation!");
    std::copy_n(static_cast<const short*>(image->GetScalarPointer()), count, voxels.get());

    // Read before the loop overwrites m_spacing, since the image's origin and spacing are in the
    // old volume units.
    const double unit = GetDataSpacing();
    const double* origin = image->GetOrigin();
    transform->PostMultiply();
    // Voxel (0, 0, 0) has to lie at the origin in volume units, so the image's origin moves into
    // the transform here and into m_origin below.
    transform->Translate(-origin[0], -origin[1], -origin[2]);
    TeethSetupImageOrigin = m_origin;
    for (int a = 0; a < 3; ++a) {
        m_origin.v[a] += unit * origin[a];
        m_spacing[a] = unit * image->GetSpacing()[a];
    }
    m_altered = true;
    const int* dims = image->GetDimensions();
    Adopt(voxels, {dims[0], dims[1], dims[2]});
    return {};
}

Status TRawData::TrimVolume(const std::array<int, 3>& lo, const std::array<int, 3>& hi) {
    std::array<int, 3> dims;
    std::size_t count = 1;
    for (int a = 0; a < 3; ++a) {
        if (lo[a] < 0 || hi[a] > m_dims[a] || lo[a] >= hi[a]) {
            return Fail(Failure::Kind::BadInput, "The box to keep doesn't lie inside the volume.");
        }
        dims[a] = hi[a] - lo[a];
        count *= dims[a];
    }
    const auto kept = Allocate(count);
    if (!kept) {
        return Fail(Failure::Kind::Internal,
                    "Not enough memory for saving project file! Disable Trim Mode and try again!");
    }
    short* to = kept.get();
    for (int z = lo[2]; z < hi[2]; ++z) {
        for (int y = lo[1]; y < hi[1]; ++y) to = std::copy_n(&m_voxels[At(lo[0], y, z)], dims[0], to);
    }
    VolumeVector offset;
    TeethSetupImageOrigin = m_origin;
    for (int a = 0; a < 3; ++a) {
        // The origin moves in millimetres, the offset counts volume units: lo 10 at spacing 0.4
        // with a smallest spacing of 0.2 gives 4 mm and 20 units.
        m_origin.v[a] += lo[a] * m_spacing[a];
        offset.v[a] = lo[a] * m_spacing[a] / GetDataSpacing();
    }
    m_altered = true;
    Adopt(kept, dims);
    emit Trimmed(offset);
    return {};
}
