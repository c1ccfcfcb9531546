/*
 * Reads OFF files, binary or text, into a mesh. The binary form is read in sequence with a cursor
 * whose state is checked at the end. For text, the starts of all lines that matter are found
 * first, so that point and face lines can be parsed in parallel by index. The counts in the header
 * are compared with the lines at hand before anything is allocated or indexed.
 */
#include "VexelCAD/io/blocks/cursor.h"
#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/io/meshes/lines.h"
#include "VexelCAD/io/meshes/polygons.h"
#include "VexelCAD/io/stl/TextCursor.h"

namespace xFileUtils {
namespace {

constexpr std::string_view kBinary = "OFF BINARY\n";

Result<MeshFile> ReadBinary(Bytes file) {
    ReadCursor in(file.subspan(kBinary.size()));
    const auto pointCount = in.Get<std::int32_t>(), faceCount = in.Get<std::int32_t>();
    // A third count follows those of points and faces; it isn't needed but has to be stepped over.
    in.Get<std::int32_t>();
    const Bytes coordinates = in.Take(pointCount, sizeof(ml::vec3f));
    // Checked before the points are allocated, so a count larger than the file can't ask for
    // memory.
    if (!in.Good()) return Damaged("it ends too early");
    const auto points = MakePoints(static_cast<std::size_t>(pointCount));
    CopyBytes(coordinates.data(), coordinates.size(), points->GetVoidPointer(0));
    std::vector<Polygons> polygons(1);
    // Testing the cursor in both loops ends them when the data does, whatever the counts say.
    for (std::int32_t i = 0; i < faceCount && in.Good(); ++i) {
        for (int left = in.Get<std::uint16_t>(); left > 0 && in.Good(); --left)
            polygons[0].corners.push_back(in.Get<std::int32_t>());
        polygons[0].End();
    }
    if (!in.Good()) return Damaged("it ends too early");
    return Finish(MakeMesh(points, polygons), false);
}

}  // namespace

Result<MeshFile> LoadOFFFromStreamData(Bytes file) {
    const std::string_view text(file.data(), file.size());
    if (text.starts_with(kBinary)) return ReadBinary(file);
    const ml::buffer<const char*> lines = FindLines(text, '#');
    const char* const end = text.data() + text.size();
    if (lines.empty()) return Damaged("it is empty");
    TextCursor head(lines[0], end);
    const std::string_view kind = head.Word();
    if (!kind.ends_with("OFF")) return Damaged("it doesn't begin as an OFF file");
    // Some files have the counts in the first line.
    const std::size_t first = head.AtLineEnd() ? 2 : 1;
    if (first == 2 && lines.size() > 1) head = TextCursor(lines[1], end);
    std::size_t pointCount = 0, faceCount = 0;
    if (!head.Number(pointCount) || !head.Number(faceCount)) return Damaged("it doesn't say how large it is");
    const std::size_t left = lines.size() - std::min(first, lines.size());
    // Subtracting instead of adding the counts keeps huge values from overflowing. With 16 lines
    // and the points from index 2, 14 are left, just enough for 8 points and 6 faces.
    if (pointCount > left || faceCount > left - pointCount) return Damaged("it ends too early");

    const auto points = MakePoints(pointCount);
    const auto all = ml::vtk::range::points(points);
    std::vector<ml::vec3f> colors(kind == "COFF" ? pointCount : 0);
    // Many threads clear these flags. A bad coordinate rejects the file, while a bad or missing
    // colour only drops the colours of all points.
    std::atomic<bool> good{true}, colored{!colors.empty()};
    ml::alg::parallel_for(static_cast<long>(pointCount), [&](long i) {
        TextCursor line(lines[first + i], end);
        if (!line.Number(all[i].x) || !line.Number(all[i].y) || !line.Number(all[i].z)) good = false;
        if (colors.empty()) return;
        ml::vec3f& color = colors[i];
        if (!line.Number(color.x) || !line.Number(color.y) || !line.Number(color.z)) colored = false;
    });
    const auto polygons = ReadPolygons(faceCount, [&](long i, Polygons& to) {
        TextCursor line(lines[first + pointCount + i], end);
        int corners = 0, id = 0;
        bool read = line.Number(corners);
        // Whatever follows the ids on a face line is ignored. A failed read still adds an id, but
        // then the whole file is rejected.
        for (; read && corners > 0; --corners) {
            read = line.Number(id);
            to.corners.push_back(id);
        }
        to.End();
        return read;
    });
    if (!good || !polygons) return Damaged("a value isn't a number");
    xPolyDataPtr mesh = MakeMesh(points, *polygons);
    if (colored) AddColors(mesh.get(), ToBytes(colors));
    // Text files pass true here and binary ones false; in obj.cpp this argument is the weld
    // option.
    return Finish(std::move(mesh), true);
}

}  // namespace xFileUtils
