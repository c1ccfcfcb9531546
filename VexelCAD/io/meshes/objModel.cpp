/*
 * Parses OBJ text in parallel pieces and puts them together as one Model. A piece can't know how
 * many points come before it, so it notes the corners whose ids count from its own start. Once all
 * pieces are read, running totals give each its offset, and a second parallel pass copies the
 * values into place and corrects the noted ids. Ids aren't checked against the range here; users
 * of the model have to do that, as the Splitter in obj.cpp does.
 */
#include "VexelCAD/io/meshes/objModel.h"

#include <QRegularExpression>

#include "VexelCAD/io/stl/TextCursor.h"

namespace xFileUtils::obj {
namespace {

void ReadPoint(TextCursor& line, Piece& piece) {
    std::array<float, 6> values{};
    std::size_t count = 0;
    while (count < values.size() && line.Number(values[count])) ++count;
    if (count < 3) piece.isGood = false;
    // Only six numbers make a colour; with four or five the extra ones are ignored. The resize
    // fills in black for earlier points without one, so a colour has the same index as its point.
    // It has to come before the point is added.
    if (count == 6) {
        piece.colors.resize(piece.points.size());
        piece.colors.emplace_back(values[3], values[4], values[5]);
    }
    piece.points.emplace_back(values[0], values[1], values[2]);
}

/// From the number in a file to an id. Negative ones count back from the newest.
int IdOf(int number, std::size_t known, std::size_t corner, std::vector<std::size_t>& relative) {
    // Ids count from 1 in the file, so 1 becomes 0, and the 0 that stands for a missing coordinate
    // becomes -1. With 5 points known in the piece, -7 gives -2 for now; if 100 points come before
    // the piece, MakeAbsolute makes that 98, a point of an earlier piece.
    if (number >= 0) return number - 1;
    relative.push_back(corner);
    return static_cast<int>(known) + number;
}

void ReadFace(TextCursor& line, Piece& piece) {
    while (!line.AtLineEnd()) {
        int point = 0, coordinate = 0, normal = 0;
        const std::size_t corner = piece.polygons.corners.size();
        if (!line.Number(point)) {
            piece.isGood = false;
            return;
        }
        // Number goes over blanks, so without the test for one the 8 in "7/ 8" would be taken as
        // the coordinate of 7. In "7//3" the coordinate stays 0. The normal is read only to get
        // past it.
        if (line.Take('/') && !line.AtBlank()) {
            line.Number(coordinate);
            if (line.Take('/') && !line.AtBlank()) line.Number(normal);
        }
        piece.polygons.corners.push_back(IdOf(point, piece.points.size(), corner, piece.relativePoints));
        piece.coordinateIds.push_back(IdOf(coordinate, piece.coordinates.size(), corner, piece.relativeCoordinates));
    }
    piece.polygons.End();
}

/// Comments such as "units: meters"; millimetres are what we have anyway.
bool SaysMetres(std::string_view comment) {
    // The word boundary keeps "units: millimeters" from matching. The unit has to be mentioned
    // before the metres.
    static const QRegularExpression pattern(R"(unit.*\bmet(er|re)s?\b)", QRegularExpression::CaseInsensitiveOption);
    return pattern.match(QString::fromUtf8(comment.data(), static_cast<int>(comment.size()))).hasMatch();
}

std::string Rest(const TextCursor& line) {
    TextCursor copy = line;
    return std::string(copy.Rest());
}

Piece ReadPiece(std::string_view text) {
    Piece piece;
    for (TextCursor line(text); !line.AtEnd(); line.SkipLine()) {
        const std::string_view word = line.Word();
        if (word == "v")
            ReadPoint(line, piece);
        else if (word == "f")
            ReadFace(line, piece);
        else if (word == "vt") {
            auto& [u, v] = piece.coordinates.emplace_back();
            // The second number may be missing and is then 0.
            if (!line.Number(u)) piece.isGood = false;
            line.Number(v);
        } else if (word == "usemtl")
            piece.materials.emplace_back(static_cast<int>(piece.polygons.corners.size()), Rest(line));
        else if (word == "mtllib")
            piece.libraries.push_back(Rest(line));
        else if (word.starts_with('#'))
            piece.isInMetres = piece.isInMetres || SaysMetres(std::string(word) + " " + Rest(line));
    }
    return piece;
}

void MakeAbsolute(std::vector<int>& ids, const std::vector<std::size_t>& relative, std::size_t base) {
    for (const std::size_t corner : relative) ids[corner] += static_cast<int>(base);
}

}  // namespace

Result<Model> ReadModel(std::string_view text) {
    const std::vector<std::string_view> cut = CutText(text);
    Model model;
    model.pieces.resize(cut.size());
    ml::alg::parallel_for(
        static_cast<long>(cut.size()), [&](long i) { model.pieces[i] = ReadPiece(cut[i]); }, 1);

    // Entry i is where piece i starts, and the last one is the total: pieces of 3 and 5 points
    // give 0, 3, 8.
    std::vector<std::size_t> points{0}, coordinates{0};
    bool hasColors = false;
    for (const Piece& piece : model.pieces) {
        if (!piece.isGood) return Damaged("a value isn't a number");
        points.push_back(points.back() + piece.points.size());
        coordinates.push_back(coordinates.back() + piece.coordinates.size());
        hasColors = hasColors || std::any_of(piece.colors.begin(), piece.colors.end(),
                                             [](const ml::vec3f& color) { return color != ml::vec3f(); });
        model.isInMetres = model.isInMetres || piece.isInMetres;
    }
    model.points = MakePoints(points.back());
    const auto places = ml::vtk::range::points(model.points);
    model.coordinates.resize(coordinates.back());
    if (hasColors) model.colors.resize(points.back());
    ml::alg::parallel_for(
        static_cast<long>(cut.size()),
        [&](long i) {
            Piece& piece = model.pieces[i];
            const auto start = static_cast<long>(points[i]);
            std::copy(piece.points.begin(), piece.points.end(), places.begin() + start);
            // A piece can have fewer colours than points; the rest stay black from the resize.
            if (hasColors) std::copy(piece.colors.begin(), piece.colors.end(), model.colors.begin() + start);
            std::copy(piece.coordinates.begin(), piece.coordinates.end(),
                      model.coordinates.begin() + static_cast<long>(coordinates[i]));
            MakeAbsolute(piece.polygons.corners, piece.relativePoints, points[i]);
            MakeAbsolute(piece.coordinateIds, piece.relativeCoordinates, coordinates[i]);
            piece.points = {};
            piece.colors = {};
            piece.coordinates = {};
        },
        1);
    return model;
}

}  // namespace xFileUtils::obj
