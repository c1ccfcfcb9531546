#include <QByteArray>

#include "VexelCAD/io/meshes/TextCursor.h"
#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {
namespace {

constexpr std::size_t kHeader = 80, kStart = 84, kFacet = 50, kVertices = 12;
using Corners = std::array<ml::vec3f, 3>;

std::size_t FacetCount(Bytes file) {
    std::uint32_t count = 0;
    if (file.size() >= kStart) std::memcpy(&count, file.data() + kHeader, sizeof count);
    return count;
}

/// Every three points are a triangle.
Result<MeshFile> WeldSoup(const vtkSmartPointer<vtkPoints>& points) {
    const long count = static_cast<long>(points->GetNumberOfPoints() / 3);
    const auto polys = ml::vtk::memory::make_uninitialized_polys(count);
    const auto triangles = ml::vtk::range::triangles(polys);
    ml::alg::parallel_for(count, [&](long i) { triangles[i] = {3 * i, 3 * i + 1, 3 * i + 2}; });
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(polys);
    return Finish(std::move(mesh), true);
}

Result<MeshFile> ReadBinary(Bytes file) {
    const std::size_t count = FacetCount(file);
    const auto points = MakePoints(3 * count);
    ml::vec3f* const corners = ml::vtk::range::points(points).data();
    ml::alg::parallel_for(static_cast<long>(count), [&](long i) {
        std::memcpy(static_cast<void*>(corners + 3 * i), file.data() + kStart + i * kFacet + kVertices,
                    sizeof(Corners));
    });
    return WeldSoup(points);
}

struct Piece {
    std::vector<ml::vec3f> vertices;
    std::optional<std::size_t> afterFacet;  ///< how many vertices there were when the first facet ended
    bool isGood = true;
};

bool Is(std::string_view word, std::string_view name) {
    return std::equal(word.begin(), word.end(), name.begin(), name.end(), [](char a, char b) { return (a | 32) == b; });
}

Piece ReadPiece(std::string_view text) {
    Piece piece;
    for (TextCursor line(text); !line.AtEnd(); line.SkipLine()) {
        const std::string_view word = line.Word();
        if (Is(word, "vertex")) {
            ml::vec3f& p = piece.vertices.emplace_back();
            piece.isGood = piece.isGood && line.Number(p.x) && line.Number(p.y) && line.Number(p.z);
        } else if (Is(word, "endfacet")) {
            if (!piece.afterFacet) piece.afterFacet = piece.vertices.size();
            piece.isGood = piece.isGood && (piece.vertices.size() - *piece.afterFacet) % 3 == 0;
        }
    }
    return piece;
}

Result<MeshFile> ReadText(std::string_view text) {
    const std::vector<std::string_view> cut = CutText(text);
    std::vector<Piece> pieces(cut.size());
    ml::alg::parallel_for(
        static_cast<long>(cut.size()), [&](long i) { pieces[i] = ReadPiece(cut[i]); }, 1);
    std::vector<std::size_t> starts{0};
    for (const Piece& piece : pieces) {
        if (!piece.isGood) return Damaged("a coordinate isn't a number, or a facet isn't a triangle");
        if (piece.afterFacet && (starts.back() + *piece.afterFacet) % 3 != 0)
            return Damaged("a facet isn't a triangle");
        starts.push_back(starts.back() + piece.vertices.size());
    }
    const auto points = MakePoints(starts.back() / 3 * 3);
    const auto all = ml::vtk::range::points(points);
    ml::alg::parallel_for(
        static_cast<long>(pieces.size()),
        [&](long i) {
            const auto& vertices = pieces[i].vertices;
            const std::size_t room = starts[i] < all.size() ? all.size() - starts[i] : 0;
            std::copy_n(vertices.begin(), std::min(room, vertices.size()), all.begin() + static_cast<long>(starts[i]));
        },
        1);
    return WeldSoup(points);
}

}  // namespace

Result<MeshFile> ReadStl(Bytes file) {
    // Some programs begin binary files with "solid" too, so the size decides.
    if (const std::size_t count = FacetCount(file); count > 0 && file.size() == kStart + count * kFacet)
        return ReadBinary(file);
    if (GetStreamDataType(file.data(), std::min<std::size_t>(file.size(), 256), std::min<std::size_t>(file.size(), 256),
                          .05))
        return Damaged("its length doesn't fit the number of triangles that it states");
    return ReadText({file.data(), file.size()});
}

QByteArray WriteStl(xPolyData* mesh) {
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    const std::size_t size = kStart + kFacet * triangles.size();
    if (triangles.empty() || points.empty() || size > static_cast<std::size_t>(std::numeric_limits<int>::max()))
        return {};
    QByteArray file = QByteArray("Quvero (Binary STL)").leftJustified(kHeader, ' ');
    const auto count = static_cast<std::uint32_t>(triangles.size());
    file.append(reinterpret_cast<const char*>(&count), sizeof count);
    file.append(static_cast<int>(size - kStart), '\0');
    char* const bytes = file.data();
    ml::alg::parallel_for(static_cast<long>(count), [&](long i) {
        const Corners corners{points[triangles[i][0]], points[triangles[i][1]], points[triangles[i][2]]};
        ml::vec3f normal = cross(corners[1] - corners[0], corners[2] - corners[0]);
        if (const float length = std::sqrt(dot(normal, normal)); length > 0) normal = normal / length;
        std::memcpy(bytes + kStart + i * kFacet, &normal, sizeof normal);
        std::memcpy(bytes + kStart + i * kFacet + kVertices, &corners, sizeof corners);
    });
    return file;
}

}  // namespace xFileUtils
