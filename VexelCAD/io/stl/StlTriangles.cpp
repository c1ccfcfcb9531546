/*
 * Turns STL bytes into triangles and triangles into binary STL bytes. Read tells binary from text
 * by the stated count, the file size and a sample: a binary file stays a view into the caller's
 * memory, a text is parsed in parallel into lists of corners. CopyTo then gathers either form into
 * one array. MakeStl goes the other way and computes the normals itself.
 */
#include "VexelCAD/io/stl/StlTriangles.h"

#include "VexelCAD/io/stl/TextCursor.h"
#include "foundation/archive/ParallelFor.h"

using xFileUtils::TextCursor;

namespace {

// A facet's 50 bytes are 12 for the normal, 36 for three corners and 2 more; the count sits in
// bytes 80 to 83.
constexpr std::size_t kHeader = 80, kStart = 84, kFacet = 50, kCorners = 12;

// Cuts fall at line ends, not at facet ends, so a facet may begin in one piece and end in the
// next.
struct Piece {
    std::vector<StlPoint> corners;
    std::optional<std::size_t> afterFacet;  ///< how many corners there were when the first facet ended
    bool isGood = true;
};

bool Is(std::string_view word, std::string_view name) {
    // Setting bit 32 makes ASCII capitals small, so VERTEX fits too; the name has to be in small
    // letters.
    return std::equal(word.begin(), word.end(), name.begin(), name.end(), [](char a, char b) { return (a | 32) == b; });
}

Piece ReadPiece(std::string_view text) {
    Piece piece;
    for (TextCursor line(text); !line.AtEnd(); line.SkipLine()) {
        const std::string_view word = line.Word();
        if (Is(word, "vertex")) {
            for (float& value : piece.corners.emplace_back()) piece.isGood = piece.isGood && line.Number(value);
        } else if (Is(word, "endfacet")) {
            if (!piece.afterFacet) piece.afterFacet = piece.corners.size();
            // Counted from the first end, as corners before it may belong to a facet of the
            // previous piece: 2, then 5 is good, 2, then 6 isn't.
            piece.isGood = piece.isGood && (piece.corners.size() - *piece.afterFacet) % 3 == 0;
        }
    }
    return piece;
}

tl::unexpected<Failure> Damaged(const char* why) {
    return Fail(Failure::Kind::BadFile, why);
}

StlPoint NormalOf(const StlTriangle& t) {
    const auto edge = [&](int to, int axis) { return t[to][axis] - t[0][axis]; };
    StlPoint normal;
    for (int i = 0; i < 3; ++i) {
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        normal[i] = edge(1, j) * edge(2, k) - edge(1, k) * edge(2, j);
    }
    const float length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
    // A triangle without area gets a zero normal instead of a division by zero.
    for (float& value : normal) value = length > 0 ? value / length : 0;
    return normal;
}

}  // namespace

bool GetStreamDataType(std::span<const char> data, std::size_t sample, double threshold) {
    if (data.empty() || sample == 0) return false;
    const auto isText = [](char c) { return static_cast<signed char>(c) > 31 || c == '\t' || c == '\n' || c == '\r'; };
    const auto text =
        std::count_if(data.begin(), data.begin() + static_cast<long>(std::min(data.size(), sample)), isText);
    return static_cast<double>(sample - static_cast<std::size_t>(text)) / static_cast<double>(sample) >= threshold;
}

Result<StlTriangles> StlTriangles::Read(std::span<const char> file) {
    constexpr std::size_t kSample = 256;
    std::uint32_t count = 0;
    if (file.size() >= kStart) std::memcpy(&count, file.data() + kHeader, sizeof count);
    const std::size_t size = kStart + count * kFacet;
    const bool isBinary = GetStreamDataType(file, std::min(file.size(), kSample), .05);
    // Binary files may begin with "solid" too, and some programs leave a few bytes at the end.
    if (count == 0 || file.size() < size || (file.size() > size && !isBinary))
        return isBinary ? Result<StlTriangles>(Damaged("it is cut off or no STL file")) : ReadText(file);
    // Also reached by a file that looks like text but has just the size its count asks for, such
    // as 134 bytes for one facet.
    StlTriangles triangles;
    triangles.m_count = count;
    triangles.m_facets = file.subspan(kStart, count * kFacet);
    return triangles;
}

Result<StlTriangles> StlTriangles::ReadText(std::span<const char> file) {
    const std::vector<std::string_view> cut = xFileUtils::CutText({file.data(), file.size()});
    std::vector<Piece> pieces(cut.size());
    tbb::parallel_for(std::size_t{0}, cut.size(), [&](std::size_t i) { pieces[i] = ReadPiece(cut[i]); });
    StlTriangles triangles;
    std::size_t corners = 0;
    for (Piece& piece : pieces) {
        // Checked in file order, since the corners before count: 4 in the first piece and 2 up to
        // the first end in the second make two whole facets.
        if (!piece.isGood || (piece.afterFacet && (corners + *piece.afterFacet) % 3 != 0))
            return Damaged("a coordinate isn't a number, or a facet isn't a triangle");
        corners += piece.corners.size();
        triangles.m_corners.push_back(std::move(piece.corners));
    }
    if (corners < 3) return Damaged("it holds no triangles");
    // One or two corners of an unfinished last facet are dropped: 3001 make 1000 triangles.
    triangles.m_count = corners / 3;
    return triangles;
}

void StlTriangles::CopyTo(StlTriangle* target) const {
    if (!m_facets.empty()) {
        tbb::parallel_for(std::size_t{0}, m_count, [&](std::size_t i) {
            std::memcpy(target + i, m_facets.data() + i * kFacet + kCorners, sizeof(StlTriangle));
        });
        return;
    }
    // Where the pieces begin, counted in corners: sizes 4 and 5 give 0, 4, 9, so that tasks write
    // to separate places.
    std::vector<std::size_t> starts{0};
    for (const auto& piece : m_corners) starts.push_back(starts.back() + piece.size());
    tbb::parallel_for(std::size_t{0}, m_corners.size(), [&](std::size_t i) {
        // The last triangle may be cut off.
        const std::size_t end = std::min(starts[i + 1], 3 * m_count);
        // A piece may begin behind the last whole triangle; the difference would wrap around then.
        if (end > starts[i]) std::copy_n(m_corners[i].begin(), end - starts[i], target->data() + starts[i]);
    });
}

QByteArray MakeStl(std::size_t count, const std::function<StlTriangle(std::size_t)>& triangle) {
    const std::size_t size = kStart + count * kFacet;
    // The array is filled by int sizes, which ends at 42949671 triangles.
    if (count == 0 || size > static_cast<std::size_t>(std::numeric_limits<int>::max())) return {};
    QByteArray file = QByteArray("Quvero (Binary STL)").leftJustified(kHeader, ' ');
    const auto stated = static_cast<std::uint32_t>(count);
    file.append(reinterpret_cast<const char*>(&stated), sizeof stated);
    file.append(static_cast<int>(size - kStart), '\0');
    char* const facets = file.data() + kStart;
    // The function given is called from several threads at once and in no fixed order.
    tbb::parallel_for(std::size_t{0}, count, [&](std::size_t i) {
        const StlTriangle corners = triangle(i);
        const StlPoint normal = NormalOf(corners);
        std::memcpy(facets + i * kFacet, &normal, sizeof normal);
        std::memcpy(facets + i * kFacet + kCorners, &corners, sizeof corners);
    });
    return file;
}
