#pragma once

#include <atomic>
#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {

/// Faces with any number of corners, as files have them.
struct Polygons {
    std::vector<int> corners;  ///< point ids, which may be wrong
    std::vector<int> ends;     ///< where each face ends in `corners`; empty while all are triangles
    int faces = 0;

    /// Ends the face whose corners were appended.
    void End();
};

/// Which corners make the triangles that the faces are cut into, by their places in `corners`.
std::vector<std::array<int, 3>> CutIntoTriangles(const Polygons& polygons, std::span<const ml::vec3f> points);

/// The mesh of points and polygons.
xPolyDataPtr MakeMesh(vtkPoints* points, const std::vector<Polygons>& pieces);

/// Calls read(i, polygons) for each face, many at a time. Nothing when one of them returns false.
template <class Read>
std::optional<std::vector<Polygons>> ReadPolygons(std::size_t count, Read&& read) {
    constexpr long kPiece = 1 << 14;
    const long all = static_cast<long>(count);
    std::vector<Polygons> pieces(static_cast<std::size_t>((all + kPiece - 1) / kPiece));
    std::atomic<bool> good{true};
    ml::alg::parallel_for(
        static_cast<long>(pieces.size()),
        [&](long piece) {
            const long end = std::min(all, (piece + 1) * kPiece);
            pieces[piece].corners.reserve(static_cast<std::size_t>(3 * (end - piece * kPiece)));
            for (long i = piece * kPiece; i < end && good; ++i)
                if (!read(i, pieces[piece])) good = false;
        },
        1);
    if (!good) return {};
    return pieces;
}

}  // namespace xFileUtils
