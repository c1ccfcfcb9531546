/*
 * Splits the voxels that aren't below 0 into pieces joined through faces, and copies out or
 * removes single pieces. The constructor collects the runs of each row, joins touching runs of
 * neighbouring rows with a union-find, and numbers the pieces by falling size. It leaves the runs
 * sorted by piece, which EachRun needs for its binary search. Extract and Remove walk these runs
 * instead of searching the volume again, so piece numbers stay the same after a removal.
 */
#include "VexelCAD/document/volumes/VolumeComponents.h"

#include <vtkImageData.h>

#include <limits>
#include <numeric>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace {

/// How far written values stay away from 0 at least, so that the surface runs between the voxels.
double Tolerance(vtkImageData* volume) {
    const double* const range = volume->GetScalarRange();
    // A float volume from -10 to 10 gets 0.01. Integers get at least 1, the smallest step away
    // from 0 that they can hold.
    const double small = 1e-3 * std::max(std::abs(range[0]), std::abs(range[1]));
    return volume->GetScalarType() >= VTK_FLOAT ? small : std::max(1., small);
}

}  // namespace

VolumeComponents::VolumeComponents(vtkImageData* volume) : m_volume(volume) {
    const int width = volume->GetDimensions()[0], height = volume->GetDimensions()[1];
    const int rows = height * volume->GetDimensions()[2];
    std::vector<std::vector<Run>> found(rows);
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            // Each row fills only its own list, so the threads share nothing that is written, and
            // the runs can be strung together in row order afterwards.
            ml::alg::parallel_for(
                rows,
                [&](long row) {
                    const auto* const line = voxels + row * width;
                    for (int x = 0; x < width; ++x) {
                        if (line[x] < 0) continue;
                        const int begin = x;
                        while (x < width && !(line[x] < 0)) ++x;
                        found[row].push_back({static_cast<int>(row), begin, x, 0});
                    }
                },
                64);
        },
        volume);
    // The runs of a row go from first[row] to before first[row + 1]. Rows with 2, 0 and 1 runs
    // give 0, 2, 2, 3.
    std::vector<int> first(rows + 1);
    for (int row = 0; row < rows; ++row) {
        first[row + 1] = first[row] + static_cast<int>(found[row].size());
        m_runs.insert(m_runs.end(), found[row].begin(), found[row].end());
    }

    std::vector<int> parent(m_runs.size());
    std::iota(parent.begin(), parent.end(), 0);
    const auto root = [&](int run) {
        while (parent[run] != run) run = parent[run] = parent[parent[run]];
        return run;
    };
    // Walks two rows side by side and moves on from the run that ends first, as it can't meet
    // anything further along. Ends are exclusive: 0 to 3 and 3 to 5 share no voxel face and stay
    // apart.
    const auto join = [&](int row, int before) {
        for (int a = first[row], b = first[before]; a < first[row + 1] && b < first[before + 1];) {
            if (m_runs[a].begin < m_runs[b].end && m_runs[b].begin < m_runs[a].end) parent[root(a)] = root(b);
            m_runs[a].end < m_runs[b].end ? ++a : ++b;
        }
    };
    for (int row = 0; row < rows; ++row) {
        // Rows are numbered y + height * z. The first row of a layer has no neighbour in y, and
        // the first layer has none in z.
        if (row % height > 0) join(row, row - 1);
        if (row >= height) join(row, row - height);
    }

    std::vector<int> number(m_runs.size(), -1);
    for (std::size_t i = 0; i < m_runs.size(); ++i) {
        Run& run = m_runs[i];
        int& piece = number[root(static_cast<int>(i))];
        if (piece < 0) {
            piece = GetCount();
            // Starts inside out, so that the first run sets all six limits.
            m_pieces.emplace_back().extent = {width, -1, height, -1, rows, -1};
        }
        run.piece = piece;
        auto& [voxels, extent] = m_pieces[piece];
        voxels += run.end - run.begin;
        const int y = run.row % height, z = run.row / height;
        extent = {std::min(extent[0], run.begin), std::max(extent[1], run.end - 1), std::min(extent[2], y),
                  std::max(extent[3], y),         std::min(extent[4], z),           std::max(extent[5], z)};
    }
    std::vector<int> order(m_pieces.size()), place(m_pieces.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, [&](int a, int b) { return m_pieces[a].voxels > m_pieces[b].voxels; });
    std::vector<Piece> sorted;
    for (const int piece : order) {
        // The inverse of `order`. Pieces of 5, 2 and 9 voxels give the order 2, 0, 1 and the
        // places 1, 2, 0. Equal sizes keep the order in which they were found.
        place[piece] = static_cast<int>(sorted.size());
        sorted.push_back(m_pieces[piece]);
    }
    m_pieces.swap(sorted);
    for (Run& run : m_runs) run.piece = place[run.piece];
    // Rows stay in order within each piece.
    std::ranges::stable_sort(m_runs, {}, &Run::piece);
}

template <class Visit>
void VolumeComponents::EachRun(int piece, Visit&& visit) const {
    for (const Run& run : std::ranges::equal_range(m_runs, piece, {}, &Run::piece)) visit(run);
}

vtkSmartPointer<vtkImageData> VolumeComponents::Extract(int piece, double margin) const {
    const VoxelExtent& extent = m_pieces[piece].extent;
    const int* const size = m_volume->GetDimensions();
    std::array<int, 3> around, first;
    double origin[3];
    for (int axis = 0; axis < 3; ++axis) {
        // One voxel at least, so that the piece is closed off on all sides. At 0.5 mm spacing a
        // margin of 2 mm is 4 voxels; a piece that begins at index 1 then starts at -3, before the
        // volume, and the origin moves along.
        around[axis] = std::max(1, static_cast<int>(std::lround(margin / m_volume->GetSpacing()[axis])));
        first[axis] = extent[2 * axis] - around[axis];
        origin[axis] = m_volume->GetOrigin()[axis] + first[axis] * m_volume->GetSpacing()[axis];
    }
    const auto part = vtkSmartPointer<vtkImageData>::New();
    part->SetDimensions(extent.Size(0) + 2 * around[0], extent.Size(1) + 2 * around[1], extent.Size(2) + 2 * around[2]);
    part->SetSpacing(m_volume->GetSpacing());
    part->SetOrigin(origin);
    part->AllocateScalars(m_volume->GetScalarType(), 1);
    const double tolerance = Tolerance(m_volume), lowest = std::min(-tolerance, m_volume->GetScalarRange()[0]);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* out) {
            const T* const voxels = xUtil::CastScalarPointer<T>(m_volume);
            const int* const own = part->GetDimensions();
            const T outside = xArrayLibrary::Saturate<T>(-tolerance), inside = xArrayLibrary::Saturate<T>(tolerance);
            // What lies outside of all pieces keeps its distances, and with them the shape of the surface.
            ml::alg::parallel_for(
                1L * own[1] * own[2],
                [&](long row) {
                    const int y = first[1] + static_cast<int>(row % own[1]),
                              z = first[2] + static_cast<int>(row / own[1]);
                    T* const line = out + row * own[0];
                    // The lowest value remains wherever the volume has nothing to give: beyond its
                    // border and in the voxels of other pieces. Those of this piece get it too,
                    // until the runs are copied, so that step has to come second.
                    std::fill_n(line, own[0], xArrayLibrary::Saturate<T>(lowest));
                    if (y < 0 || y >= size[1] || z < 0 || z >= size[2]) return;
                    const T* const source = voxels + size[0] * (y + 1L * size[1] * z);
                    for (int x = std::max(0, -first[0]); x < own[0] && x + first[0] < size[0]; ++x)
                        if (source[x + first[0]] < 0) line[x] = std::min(source[x + first[0]], outside);
                },
                64);
            EachRun(piece, [&](const Run& run) {
                const int y = run.row % size[1] - first[1], z = run.row / size[1] - first[2];
                // Shifted back by first[0], so that x can stay an index into the whole volume.
                T* const line = out + own[0] * (y + 1L * own[1] * z) - first[0];
                for (int x = run.begin; x < run.end; ++x)
                    line[x] = std::max(voxels[1L * run.row * size[0] + x], inside);
            });
        },
        part);
    return part;
}

void VolumeComponents::Remove(int piece, vtkImageData* from) const {
    const double tolerance = Tolerance(m_volume);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const long width = m_volume->GetDimensions()[0];
            // As far outside as they were inside, so that brushes find smooth values there.
            EachRun(piece, [&](const Run& run) {
                // With a tolerance of 1, 40 becomes -40 and 0 becomes -1. The values come from
                // `from`, but the places from the runs, so both volumes need the same dimensions.
                // A voxel that is already negative there ends at minus the tolerance.
                for (long i = width * run.row + run.begin; i < width * run.row + run.end; ++i)
                    voxels[i] = xArrayLibrary::Saturate<T>(-std::max(static_cast<double>(voxels[i]), tolerance));
            });
        },
        from);
}
