/*
 * Areas in a plane as sets of closed lines, and a grid of signed distances to their borders.
 * PlaneShape leaves the geometry to Clipper, which counts in integers, so lines are turned into
 * steps on the way in and back into millimetres on the way out. Its lines come out of Clipper free
 * of crossings, and their orientation tells outer borders from holes, which WithoutHoles relies
 * on. PlaneDepths draws a finished shape into a grid once, and At then reads from it without going
 * through the lines again.
 */
#include "VexelCAD/library/volume/PlaneShape.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>
#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/VolumeContour.h"

using ClipperLib::IntPoint;
using ClipperLib::Path;
using ClipperLib::Paths;
using ml::vec3d;

namespace {

constexpr double scale = 1e4;  ///< steps a mm

// Rounds to the nearest step: 1.23456 mm becomes 12346, and 1.2346 mm on the way back.
IntPoint ToSteps(const vec3d& p) {
    return {std::llround(p.x * scale), std::llround(p.y * scale)};
}

Path ToPath(const PlaneShape::Line& line) {
    Path path;
    for (const vec3d& p : line) path.push_back(ToSteps(p));
    return path;
}

Paths ToPaths(const std::vector<PlaneShape::Line>& lines) {
    Paths paths;
    for (const PlaneShape::Line& line : lines) paths.push_back(ToPath(line));
    return paths;
}

std::vector<PlaneShape::Line> ToLines(const Paths& paths) {
    std::vector<PlaneShape::Line> lines;
    for (const Path& path : paths) {
        // Fewer than three points enclose no area.
        if (path.size() < 3) continue;
        PlaneShape::Line& line = lines.emplace_back();
        for (const IntPoint& p : path)
            line.emplace_back(static_cast<double>(p.X) / scale, static_cast<double>(p.Y) / scale, 0);
    }
    return lines;
}

}  // namespace

PlaneShape::PlaneShape(const std::vector<Line>& lines) {
    // With the even-odd rule a line within another cuts a hole, whichever way the two run, and
    // where two lines overlap is outside.
    Paths paths = ToPaths(lines);
    ClipperLib::SimplifyPolygons(paths, ClipperLib::pftEvenOdd);
    m_lines = ToLines(paths);
}

PlaneShape PlaneShape::Stroke(const Line& way, double radius) {
    constexpr double Roundness = 0.01;  // mm
    // Clipper wants the tolerance in steps as well: 0.01 mm are 100 of them. It's how far the
    // rounded ends and corners may stray from a true arc.
    ClipperLib::ClipperOffset brush(2, Roundness * scale);
    brush.AddPath(ToPath(way), ClipperLib::jtRound, ClipperLib::etOpenRound);
    Paths covered;
    brush.Execute(covered, radius * scale);
    PlaneShape shape;
    shape.m_lines = ToLines(covered);
    return shape;
}

// Samples `value` on a grid, follows the contour through it and makes a shape of the lines.
// `value` is called from several threads at once, so it mustn't change anything they share.
PlaneShape PlaneShape::Where(const std::function<double(const vec3d&)>& value, const vec3d& low, const vec3d& high,
                             double square) {
    const auto count = [&](int axis) { return std::max(1, static_cast<int>((high[axis] - low[axis]) / square) + 1); };
    // One more pixel on each side for the border: from 0 to 10 with squares of 1 there are 11
    // samples and 13 pixels. Pixel 1 lies at `low`, which is why the origin is a square before it.
    const int width = count(0) + 2, height = count(1) + 2;
    vtkNew<vtkImageData> picture;
    picture->SetDimensions(width, height, 1);
    picture->SetSpacing(square, square, 1);
    picture->SetOrigin(low.x - square, low.y - square, 0);
    picture->AllocateScalars(VTK_FLOAT, 1);
    auto* const pixels = static_cast<float*>(picture->GetScalarPointer());
    ml::alg::parallel_for(
        height,
        [&](long y) {
            for (long x = 0; x < width; ++x) {
                // All lines close within the picture.
                const bool border = x == 0 || y == 0 || x == width - 1 || y == height - 1;
                const vec3d place(low.x + static_cast<double>(x - 1) * square,
                                  low.y + static_cast<double>(y - 1) * square, 0);
                pixels[x + y * width] = border ? -1 : static_cast<float>(value(place));
            }
        },
        1);
    const xPolyDataPtr borders = MakePolyData();
    const int first[]{0, 0, 0};
    xVolumeLibrary::VolumeContour(picture, borders.get(), first, 2);
    std::vector<Line> lines;
    const auto points = borders->Points();
    const auto ids = borders->Lines();
    for (int i = 0; i < ids.size(); ++i) {
        Line& line = lines.emplace_back();
        for (const auto id : ids[i]) line.emplace_back(points[id]);
    }
    // The constructor sorts out which of the lines are holes.
    return PlaneShape(lines);
}

PlaneShape PlaneShape::WithoutHoles() const {
    PlaneShape filled;
    for (const Line& line : m_lines)
        if (ClipperLib::Orientation(ToPath(line))) filled.m_lines.push_back(line);
    return filled;
}

PlaneShape PlaneShape::Within(const PlaneShape& other) const {
    ClipperLib::Clipper clipper;
    clipper.AddPaths(ToPaths(m_lines), ClipperLib::ptSubject, true);
    clipper.AddPaths(ToPaths(other.m_lines), ClipperLib::ptClip, true);
    Paths both;
    clipper.Execute(ClipperLib::ctIntersection, both, ClipperLib::pftEvenOdd, ClipperLib::pftEvenOdd);
    PlaneShape shape;
    shape.m_lines = ToLines(both);
    return shape;
}

PlaneShape PlaneShape::PiecesAt(const Line& places) const {
    ClipperLib::Clipper clipper;
    clipper.AddPaths(ToPaths(m_lines), ClipperLib::ptSubject, true);
    ClipperLib::PolyTree tree;
    clipper.Execute(ClipperLib::ctUnion, tree, ClipperLib::pftEvenOdd, ClipperLib::pftEvenOdd);
    Paths kept;
    // Walks outer borders and holes alike. Holes are the children of the border around them; an
    // island within a hole comes up as a piece of its own.
    for (const ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext()) {
        if (node->IsHole()) continue;
        const bool holds = std::ranges::any_of(places, [&](const vec3d& place) {
            const IntPoint at = ToSteps(place);
            // PointInPolygon gives 0 outside, 1 inside and -1 on the line. So a place on the outer
            // border or on the rim of a hole still counts as held, and only one truly inside a
            // hole doesn't.
            return ClipperLib::PointInPolygon(at, node->Contour) != 0 &&
                   std::ranges::none_of(node->Childs, [&](const ClipperLib::PolyNode* hole) {
                       return ClipperLib::PointInPolygon(at, hole->Contour) == 1;
                   });
        });
        if (!holds) continue;
        kept.push_back(node->Contour);
        // The holes go along with their piece, but islands in them are kept only if a place lies
        // on them.
        for (const ClipperLib::PolyNode* const hole : node->Childs) kept.push_back(hole->Contour);
    }
    PlaneShape shape;
    shape.m_lines = ToLines(kept);
    return shape;
}

// First measures how far each grid point is from the nearest edge, capped at `reach`, then counts
// crossings along each row to tell inside from outside. Depths are positive inside and negative
// outside.
PlaneDepths::PlaneDepths(const PlaneShape& shape, double reach, double square) : m_reach(reach), m_square(square) {
    if (shape.IsEmpty()) return;
    vec3d high(-1e300, -1e300, 0);
    m_low = {1e300, 1e300, 0};
    for (const PlaneShape::Line& line : shape.GetLines())
        for (const vec3d& p : line)
            for (const int axis : {0, 1}) {
                m_low[axis] = std::min(m_low[axis], p[axis] - reach - square);
                high[axis] = std::max(high[axis], p[axis] + reach + square);
            }
    constexpr double Most = 4000;  // squares along a side
    // Large shapes get coarser squares instead of a huge grid: 100 mm at 0.01 would be 10000
    // squares, so the square grows to 0.025.
    m_square = std::max({square, (high.x - m_low.x) / Most, (high.y - m_low.y) / Most});
    m_width = static_cast<long>((high.x - m_low.x) / m_square) + 2;
    m_height = static_cast<long>((high.y - m_low.y) / m_square) + 2;
    m_depths.assign(m_width * m_height, static_cast<float>(reach));
    std::vector<std::vector<double>> crossings(m_height);
    for (const PlaneShape::Line& line : shape.GetLines())
        for (std::size_t i = 0; i < line.size(); ++i) {
            // From here on lengths are in squares. The last point is joined to the first, as the
            // lines are closed.
            const vec3d a = (line[i] - m_low) / m_square, b = (line[(i + 1) % line.size()] - m_low) / m_square;
            const vec3d way(b.x - a.x, b.y - a.y, 0);
            // The lower limit keeps an edge of no length from dividing by 0; it's measured as a
            // point then.
            const double around = reach / m_square, square2 = std::max(dot(way, way), 1e-12);
            const auto first = [&](double p, double q) { return std::max(0L, std::lround(std::min(p, q) - around)); };
            const auto last = [&](double p, double q, long most) {
                return std::min(most - 1, std::lround(std::max(p, q) + around));
            };
            for (long y = first(a.y, b.y); y <= last(a.y, b.y, m_height); ++y)
                for (long x = first(a.x, b.x); x <= last(a.x, b.x, m_width); ++x) {
                    const vec3d from(static_cast<double>(x) - a.x, static_cast<double>(y) - a.y, 0);
                    const double along = std::clamp(dot(from, way) / square2, 0., 1.);
                    float& depth = m_depths[x + y * m_width];
                    depth = std::min(depth, static_cast<float>(length(from - way * along) * m_square));
                }
            const auto [low, up] = std::minmax(a.y, b.y);
            // The lower end counts and the upper doesn't: an edge from 2 to 5 crosses rows 2, 3
            // and 4. So a corner where the line goes on upwards is counted once, not twice, and a
            // level edge never, which also rules out a way.y of 0.
            for (auto y = static_cast<long>(std::ceil(low)); static_cast<double>(y) < up; ++y)
                crossings[y].push_back(a.x + way.x * (static_cast<double>(y) - a.y) / way.y);
        }
    for (long y = 0; y < m_height; ++y) {
        std::ranges::sort(crossings[y]);
        std::size_t passed = 0;
        for (long x = 0; x < m_width; ++x) {
            while (passed < crossings[y].size() && crossings[y][passed] <= static_cast<double>(x)) ++passed;
            // An even number of crossings to the left means outside. With crossings at 2 and 6, x
            // = 1 has passed none and turns negative, x = 3 has passed one and stays positive, and
            // x = 6 has passed both.
            if (passed % 2 == 0) m_depths[x + y * m_width] *= -1;
        }
    }
}

double PlaneDepths::At(double x, double y) const {
    const double u = (x - m_low.x) / m_square, v = (y - m_low.y) / m_square;
    // The upper limits are strict because the next column and row are read too. A NaN fails the
    // test and ends here as well.
    if (!(u >= 0 && v >= 0 && u < static_cast<double>(m_width - 1) && v < static_cast<double>(m_height - 1)))
        return -m_reach;
    const long i = static_cast<long>(u), j = static_cast<long>(v);
    // Blends the four grid points around the place: at u = 2.25 column 2 counts for 0.75 and
    // column 3 for 0.25.
    const double s = u - static_cast<double>(i), t = v - static_cast<double>(j);
    const float *const low = &m_depths[i + j * m_width], *const up = low + m_width;
    return (1 - t) * ((1 - s) * low[0] + s * low[1]) + t * ((1 - s) * up[0] + s * up[1]);
}
