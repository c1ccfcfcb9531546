/*
 * Turns a drawing or a list of points into a custom cross-section. ReadLines gives loose lines,
 * Chain puts them in order, and ImportCrossSection finds the plane they lie in, shifts them if
 * need be and joins their ends exactly. What isn't one flat closed outline ends in the same
 * BadFile failure, while a failed read passes on its own error.
 */
#include "VexelCAD/catalogues/ImportCrossSection.h"

#include <QFileInfo>
#include <algorithm>

#include "VexelCAD/io/drawings/ReadDrawing.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"

using ml::vec3f;

namespace {

using Line = std::vector<vec3f>;
// Ends nearer than Gap count as joined, and a drawing no thicker than Flat counts as flat.
constexpr float Gap = 0.02f, Flat = 0.01f;  // mm

Result<std::vector<Line>> ReadLines(const QString& path) {
    if (QFileInfo(path).suffix().toLower() != "txt") return ReadDrawing(path);
    vtkNew<vtkPoints> points;
    return xFileUtils::TXTPointsLoad(path, points).map([&] {
        const auto read = ml::vtk::range::points(points);
        return std::vector<Line>{Line(read.begin(), read.end())};
    });
}

/// One after the other, each from where the last one ends. False when they don't make one chain.
bool Chain(std::vector<Line>& lines) {
    std::erase_if(lines, [](const Line& line) { return line.size() < 2; });
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const vec3f end = lines[i - 1].back();
        // Searches just the lines not yet placed. The first line keeps its direction, and the
        // others are turned to follow it.
        const auto next = std::find_if(lines.begin() + i, lines.end(), [&](const Line& line) {
            return distance(line.front(), end) < Gap || distance(line.back(), end) < Gap;
        });
        if (next == lines.end()) return false;
        if (distance(next->front(), end) >= Gap) std::reverse(next->begin(), next->end());
        std::swap(lines[i], *next);
    }
    // A single line may still be open here; the caller closes it.
    return !lines.empty() && (lines.size() == 1 || distance(lines.front().front(), lines.back().back()) < Gap);
}

}  // namespace

Result<xParametricCrossSection> ImportCrossSection(const QString& path) {
    auto lines = ReadLines(path);
    if (!lines) return tl::unexpected(lines.error());
    const auto refuse = [] { return Fail(Failure::Kind::BadFile, "The drawing isn't one flat closed outline."); };
    if (!Chain(*lines)) return refuse();
    vec3f low = lines->front().front(), high = low;
    for (const Line& line : *lines)
        for (const vec3f& p : line)
            for (const int axis : {0, 1, 2}) {
                low[axis] = std::min(low[axis], p[axis]);
                high[axis] = std::max(high[axis], p[axis]);
            }
    // Some draw in another plane than the ground's.
    const vec3f size = high - low;
    // The thinnest direction, with z preferred on a tie. Sizes of 30, 0 and 12 give 1, so x and z
    // become the outline's axes.
    const int across = size.z <= size.x && size.z <= size.y ? 2 : size.y <= size.x ? 1 : 0;
    if (size[across] > Flat) return refuse();
    const int x = across == 0 ? 1 : 0, y = across == 2 ? 1 : 2;
    // Judged by the bounding box: from 5 to 15 in x the origin lies outside, and the outline is
    // centred to run from -5 to 5.
    const bool isBeside = low[x] > 0 || high[x] < 0 || low[y] > 0 || high[y] < 0;
    const vec3f middle = isBeside ? (low + high) * 0.5f : vec3f();
    xParametricCrossSection section{.shape = TCrossSectionShape::Custom};
    for (const Line& line : *lines) {
        bars::Outline& curve = section.objects.emplace_back();
        for (const vec3f& p : line) curve.push_back({p[x] - middle[x], p[y] - middle[y]});
    }
    // Each begins exactly where the one before ends, and the last one closes the outline.
    for (std::size_t i = 1; i < section.objects.size(); ++i) section.objects[i].front() = section.objects[i - 1].back();
    // Ends that nearly meet are made equal. A single line whose ends lie further apart gets its
    // first point once more instead.
    if (section.objects.size() > 1 || distance(lines->front().front(), lines->front().back()) < Gap)
        section.objects.back().back() = section.objects.front().front();
    else
        section.objects.back().push_back(section.objects.front().front());
    // The piece itself is dropped; it is made just to see whether the outline can be used.
    if (!bars::MakePiece(section.GetOutline(), 1)) return refuse();
    return section;
}
