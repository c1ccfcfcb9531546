/*
 * Turns a volume into a triangle mesh at one value and tidies up the result. MeshReconstruct first
 * settles which side is inside, then packs the comparison of the voxels with the value into bits,
 * tile by tile, and hands these with a voxel reader to the surface extraction.
 * MeshVolumeReconstruct runs it on a surface of its own and sends that through FinishSurface,
 * which drops pieces before it reduces triangles. The caller's mesh gives the triangle count to
 * aim for, so it's replaced last.
 */
#include "VexelCAD/library/volume/MeshReconstruct.h"

#ifdef __SSE__
#include <xmmintrin.h>
#endif

#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/volume/iso_surface.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

// Counts the voxels on the volume's six faces. Rows on a y or z face are walked in full, the
// others only at their two ends: 3 x 3 x 3 voxels give 26 counts, as just the middle one is
// skipped. A tie returns false, so the higher values are inside then.
bool IsInsideBelow(vtkImageData* volume, float value) {
    long below = 0, all = 0;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(const T* voxels) {
            const ml::voxel::grid grid(volume);
            const auto& [nx, ny, nz] = grid.size;
            for (int z = 0; z < nz; ++z)
                for (int y = 0; y < ny; ++y) {
                    const bool face = z == 0 || y == 0 || z == nz - 1 || y == ny - 1;
                    // The step is at least 1, or a volume one voxel wide would loop here for ever.
                    for (int x = 0; x < nx; x += face ? 1 : std::max(1, nx - 1), ++all)
                        below += static_cast<double>(voxels[grid.index(x, y, z)]) < value;
                }
        },
        volume);
    return 2 * below < all;
}

/// The bits of eight voxels in a row.
template <class T>
unsigned EightBelow(const T* row, float value) {
    // Bit x stands for row[x]. A NaN leaves its bit at 0, as it isn't less than anything.
    unsigned bits = 0;
    for (int x = 0; x < 8; ++x) bits |= static_cast<unsigned>(static_cast<double>(row[x]) < value) << x;
    return bits;
}
#ifdef __SSE__
unsigned EightBelow(const float* row, float value) {
    // Being no template, this overload wins for float voxels. It has to give the same bits as the
    // loop above: the first four voxels in bits 0 to 3, the next four in bits 4 to 7. Rows may
    // start anywhere in memory, hence the unaligned loads.
    const __m128 limit = _mm_set1_ps(value);
    return _mm_movemask_ps(_mm_cmplt_ps(_mm_loadu_ps(row), limit)) |
           _mm_movemask_ps(_mm_cmplt_ps(_mm_loadu_ps(row + 4), limit)) << 4;
}
#endif

/// Tiles reach beyond the end of the volume; there everything goes on as it is.
template <class T>
ml::buffer<ml::voxel::tile_bits> BitsBelow(const ml::voxel::grid& grid, const ml::voxel::tiles& tiles, const T* voxels,
                                           float value) {
    // Each z layer of a tile is one 64 bit word, with voxel (x, y) at bit x + 8 * y. A task owns
    // one row of tiles along x, so no two threads write to the same word.
    ml::buffer<ml::voxel::tile_bits> bits(tiles.count());
    ml::alg::parallel_for(
        1L * tiles.blocks[1] * tiles.blocks[2],
        [&](long i) {
            ml::voxel::tile_bits* line = &bits[i * tiles.blocks[0]];
            const int y0 = 8 * static_cast<int>(i % tiles.blocks[1]), z0 = 8 * static_cast<int>(i / tiles.blocks[1]);
            // The rows are merged in with |=, so the words have to start at 0.
            std::fill_n(line, tiles.blocks[0], ml::voxel::tile_bits{});
            for (int z = 0; z < 8; ++z)
                for (int y = 0; y < 8; ++y) {
                    const T* row =
                        voxels + grid.index(0, std::min(y0 + y, grid.size[1] - 1), std::min(z0 + z, grid.size[2] - 1));
                    int x = 0;
                    for (; x + 8 <= grid.size[0]; x += 8)
                        line[x / 8][z] |= std::uint64_t{EightBelow(row + x, value)} << 8 * y;
                    if (x == grid.size[0]) continue;
                    T rest[8];
                    // The last voxel is repeated to fill up eight. With 10 voxels in a row the
                    // second tile gets voxels 8 and 9, then six more copies of 9, and nothing is
                    // read past the row's end.
                    for (int k = 0; k < 8; ++k) rest[k] = row[std::min(x + k, grid.size[0] - 1)];
                    line[x / 8][z] |= std::uint64_t{EightBelow(rest, value)} << 8 * y;
                }
        },
        4);
    return bits;
}

/// Leaves one connected piece.
void KeepPiece(xPolyData* mesh, const float* seed) {
    // Pieces hang together by shared point ids, so two that merely touch stay apart. Size is
    // counted in triangles, by the label of the first corner, which the other two share.
    const auto triangles = mesh->Triangles();
    const long count = static_cast<long>(triangles.size());
    std::vector<int> labels(mesh->GetNumberOfPoints());
    ml::graph::detail::disjoint_sets sets(static_cast<int>(labels.size()));
    ml::alg::parallel_for(count, [&](long i) {
        const auto& [a, b, c] = triangles[i];
        sets.unite(static_cast<int>(a), static_cast<int>(b));
        sets.unite(static_cast<int>(b), static_cast<int>(c));
    });
    std::vector<int> sizes(ml::graph::detail::number_components(sets, labels.data()));
    for (const auto& t : triangles) ++sizes[labels[t[0]]];
    // Of equally large pieces the one with the lowest label wins.
    int kept = static_cast<int>(std::max_element(sizes.begin(), sizes.end()) - sizes.begin());
    if (seed)
        if (const auto nearest = mesh->polygon_tree()->closest(ml::vec3f(seed)))
            kept = labels[triangles[nearest.id][0]];
    if (sizes[kept] == count) return;
    std::vector<unsigned char> keep(count), used(labels.size());
    ml::alg::parallel_for(count, [&](long i) { keep[i] = labels[triangles[i][0]] == kept; });
    ml::alg::parallel_for(static_cast<long>(used.size()), [&](long i) { used[i] = labels[i] == kept; });
    ml::vtk::poly::subset_polys(mesh, mesh, ml::alg_r::mapping_from_mask(keep), ml::alg_r::mapping_from_mask(used),
                                false);
}

/// Towards 1.1 times the triangles that are wanted, but keeps a quarter at least.
Status Decimate(xPolyData* mesh, long long wanted, Job& job) {
    // With 1000 wanted and 2000 there, 1 - 0.55 asks for a reduction of 0.45, which leaves about
    // 1100. With 100 wanted it would be 0.945 and is held at 0.75. With 1900 wanted it's negative,
    // and the surface is left alone.
    const double reduction =
        std::min(0.75, 1 - 1.1 * static_cast<double>(wanted) / static_cast<double>(mesh->GetNumberOfPolys()));
    if (wanted <= 0 || reduction <= 0) return {};
    const auto done = xMeshLibrary::Decimate(mesh, mesh, static_cast<float>(reduction), 1, true, job);
    return done ? Status{} : tl::unexpected(done.error());
}

}  // namespace

void MeshReconstruct(vtkImageData* volume, float value, xPolyData* out, Inside inside) {
    // Emptied first, so that a volume with several components ends in an empty mesh, not in the
    // old one.
    out->ResetAll();
    // The triangles face the lower values, unless they are turned.
    const bool turned = inside == Inside::ByBorder ? IsInsideBelow(volume, value) : inside == Inside::Below;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(const T* voxels) {
            if (!voxels || volume->GetNumberOfScalarComponents() != 1) return;
            const ml::voxel::grid grid(volume);
            ml::voxel::tiles tiles(grid.size);
            tiles.fill();
            const auto below = BitsBelow(grid, tiles, voxels, value);
            const auto at = [&](int tile, const std::array<int, 3>& voxel) {
                const auto [x, y, z] = tiles.corner(tile);
                return static_cast<double>(voxels[grid.index(x + voxel[0], y + voxel[1], z + voxel[2])]);
            };
            ml::voxel::iso_surface(tiles, below, grid, value, turned, at, out);
        },
        volume);
}

Status MeshVolumeReconstruct(xPolyData* mesh, vtkImageData* volume, float value, bool decimate, const float* seed,
                             bool keepAll, Inside inside, Job& job) {
    const xPolyDataPtr surface = MakePolyData();
    MeshReconstruct(volume, value, surface.get(), inside);
    if (!surface->HasPolys()) {
        mesh->ResetAll();
        return Fail(Failure::Kind::NoResult, "The volume has no surface at this distance");
    }
    // The mesh still has its old triangles here. It's replaced only on success, so a failed
    // reduction leaves it alone, as a cancel does.
    const Status finished = FinishSurface(surface.get(), mesh->GetNumberOfPolys(), decimate, seed, keepAll, job);
    if (finished) mesh->ShallowCopy(surface.get());
    return finished;
}

// Pieces go first, so that the reduction is measured on the triangles that stay. The surface is
// changed in place and may be only partly finished after a cancel.
Status FinishSurface(xPolyData* surface, long long before, bool decimate, const float* seed, bool keepAll, Job& job) {
    if (job.IsCancelled()) return Cancelled();
    if (!keepAll) KeepPiece(surface, seed);
    if (job.IsCancelled()) return Cancelled();
    return decimate ? Decimate(surface, before, job) : Status{};
}

}  // namespace xVolumeLibrary
