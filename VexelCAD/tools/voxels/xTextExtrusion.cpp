/*
 * Turns a text into a mesh of solid letters that follow a curve on an object. UpdateContour sets
 * the curve and has to come before Update, which makes each letter around the origin, finds its
 * place by the length along the curve, and moves its points there. m_ways runs parallel to m_curve
 * and holds the length up to each point. A closed curve wraps around and may be reversed to suit
 * the direction; an open one runs from its start and limits the text.
 */
#include "VexelCAD/tools/voxels/xTextExtrusion.h"

#include <vtkTransform.h>

#include <QFont>
#include <QPainterPath>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/plane/triangulate.h"
#include "VexelCAD/tools/voxels/PickSurface.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Letters are drawn so many pixels high, which decides how finely their curves are divided.
constexpr int pixels = 64;
/// Of a letter's full height to the size that the user chooses.
constexpr double emPerSize = 1.185;

struct Letter {
    xPolyDataPtr mesh;  ///< null for blanks
    double width = 0;
};

/// From z = -depth / 2 to depth / 2, with the middle of its width at x = 0.
Letter MakeLetter(const QString& text, const QFont& font, double size, double depth) {
    QPainterPath path;
    path.addText(0, 0, font, text);
    const double scale = size * emPerSize / pixels;
    if (path.isEmpty()) return {nullptr, size / 2};
    const QRectF box = path.boundingRect();
    std::vector<ml::plane::point> points;
    std::vector<ml::plane::segment> segments;
    for (const QPolygonF& outline : path.toSubpathPolygons()) {
        // A closed polygon repeats its first point at the end, which is left out here: 5 points
        // give 4, and the modulo leads the last segment back to the first.
        const int first = static_cast<int>(points.size()), count = outline.size() - outline.isClosed();
        for (int i = 0; i < count; ++i) {
            // Qt's y points down, so it is negated. The baseline comes to -size / 2, so that the
            // letters stand around the curve and not on it.
            points.push_back({(outline[i].x() - box.center().x()) * scale, -outline[i].y() * scale - size / 2});
            segments.push_back({first + i, first + (i + 1) % count});
        }
    }
    ml::plane::triangulation flat;
    if (flat.run(points, segments, {.what = ml::plane::keep::wound, .split_crossings = true}) != ml::plane::outcome::ok)
        return {nullptr, box.width() * scale};
    // Crossing outlines add points, and the triangles number them after the given ones. They have
    // to be in before count is taken.
    points.insert(points.end(), flat.added().begin(), flat.added().end());

    vtkNew<vtkPoints> corners;
    vtkNew<vtkCellArray> triangles;
    const int count = static_cast<int>(points.size());
    // First all points of the bottom, then all of the top: point i has its twin at i + count.
    for (const double z : {-depth / 2, depth / 2})
        for (const auto& [x, y] : points) corners->InsertNextPoint(x, y, z);
    const auto add = [&](vtkIdType a, vtkIdType b, vtkIdType c) { triangles->InsertNextCell({a, b, c}); };
    for (int i = 0; i < static_cast<int>(flat.triangles().size()); ++i) {
        const auto& [a, b, c] = flat.triangles()[i];
        // The bottom is turned over, so that both faces look outwards.
        add(a, c, b);
        add(a + count, b + count, c + count);
        for (int side = 0; side < 3; ++side) {
            // A side without a neighbour lies on the outline and gets a wall of two triangles.
            // With 10 points, the side from 2 to 3 gives 2, 3, 13 and 2, 13, 12.
            if (flat.neighbour(i, side) >= 0) continue;
            const int from = flat.triangles()[i][side], to = flat.triangles()[i][(side + 1) % 3];
            add(from, to, to + count);
            add(from, to + count, from + count);
        }
    }
    Letter letter{MakePolyData(), box.width() * scale};
    letter.mesh->SetPoints(corners);
    letter.mesh->SetPolys(triangles);
    return letter;
}

}  // namespace

void xTextExtrusion::UpdateContour(const vec3d& point, const vec3d& normal) {
    UpdateContour({});
    m_closed = true;
    if (!m_object || !m_object->GetMesh()->HasPointsPolys()) return;
    vec3d p, n;
    // The plane goes into the object's own coordinates, where its mesh is; the chosen curve comes
    // back to the world below.
    m_object->GetInverseTransform()->TransformPoint(point.data(), p.data());
    m_object->GetInverseTransform()->TransformNormal(normal.data(), n.data());
    const auto points = m_object->GetMesh()->Points();
    std::vector<float> heights(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()),
                          [&](long i) { heights[i] = static_cast<float>(dot(vec3d(points[i]) - p, n)); });
    const auto cuts =
        ml::vtk::poly::make_embedded_graph<float>(m_object->GetMesh(), heights, 0, ml::csg::classification::below);
    double nearest = 1e300;
    int chosen = -1;
    for (int i = 0; i < cuts.paths.size(); ++i)
        for (const auto id : cuts.paths[i])
            if (const double away = distance2(vec3d(cuts.points[id]), p); away < nearest) {
                nearest = away;
                chosen = i;
            }
    if (chosen < 0) return;
    std::vector<vec3f> curve;
    for (const auto id : cuts.paths[chosen])
        m_object->GetTransform()->TransformPoint(cuts.points[id].data(), curve.emplace_back().data());
    UpdateContour(std::move(curve));
    // The other overload has just cleared it.
    m_closed = true;
}

void xTextExtrusion::UpdateContour(std::vector<vec3f> curve) {
    m_curve = std::move(curve);
    m_closed = false;
    m_ways.assign(m_curve.size(), 0);
    for (std::size_t i = 1; i < m_curve.size(); ++i) m_ways[i] = m_ways[i - 1] + distance(m_curve[i], m_curve[i - 1]);
}

vec3d xTextExtrusion::At(double way) const {
    // A long text goes on from the start.
    const double length = m_ways.back();
    // On a closed curve of 40 mm, 43 becomes 3 and -2 becomes 38.
    way = m_closed ? way - length * std::floor(way / length) : std::clamp(way, 0., length);
    // The first point beyond the way, kept between 1 and the last, so that the piece has two ends.
    // With ways 0, 3 and 7, a way of 5 gives next = 2 and part = 0.5.
    const auto next = std::clamp<long>(std::upper_bound(m_ways.begin(), m_ways.end(), way) - m_ways.begin(), 1,
                                       static_cast<long>(m_ways.size()) - 1);
    const double piece = m_ways[next] - m_ways[next - 1], part = piece > 0 ? (way - m_ways[next - 1]) / piece : 0;
    return vec3d(m_curve[next - 1]) * (1 - part) + vec3d(m_curve[next]) * part;
}

double xTextExtrusion::StartAt(const vec3d& anchor, const vec3d& direction) {
    const auto away = [&](const vec3f& p) { return distance2(vec3d(p), anchor); };
    const auto find = [&] { return std::ranges::min_element(m_curve, {}, away) - m_curve.begin(); };
    const double start = m_ways[find()], step = std::min(1., m_ways.back() / 8);
    if (dot(At(start + step) - At(start - step), direction) >= 0) return start;
    UpdateContour({m_curve.rbegin(), m_curve.rend()});
    m_closed = true;
    // The reversal has changed the lengths, so the nearest point is looked up again.
    return m_ways[find()];
}

/// Over the width of a letter, so that small bumps don't tilt it.
xTextExtrusion::Place xTextExtrusion::GetPlace(double way, double width) const {
    const vec3d before = At(way - width / 2), here = At(way), after = At(way + width / 2);
    const vec3d out = normalized(GetSurfaceNormal(*m_object, before) + GetSurfaceNormal(*m_object, here) +
                                 GetSurfaceNormal(*m_object, after));
    const vec3d along = after - before;
    // Without its part along the normal, the direction is square to it, as the axes of a letter
    // have to be.
    return {here, normalized(along - out * dot(along, out)), out};
}

bool xTextExtrusion::Update(const vec3d& anchor, const vec3d& direction) {
    m_mesh->InitializeMesh();
    if (Text.isEmpty() || !m_object || m_curve.size() < 2 || m_ways.back() <= 0) return false;
    QFont font("Roboto");
    font.setBold(true);
    font.setPixelSize(pixels);
    double way = m_closed ? StartAt(anchor, direction) : 0, before = 0;
    std::vector<xPolyDataPtr> letters;
    std::vector<vtkPolyData*> meshes;
    for (int i = 0; i < Text.size(); ++i) {
        Letter letter = MakeLetter(Text.mid(i, 1), font, Size, Depth);
        // From middle to middle: widths of 1 and 0.8 with 0.4 between them give 0.5 + 0.4 + 0.4 =
        // 1.3.
        if (i > 0) way += before / 2 + Spacing + letter.width / 2;
        before = letter.width;
        if (letter.mesh && !m_closed && way > m_ways.back()) return false;
        const Place place = GetPlace(way, std::max<double>(letter.width, Size / 2));
        if (!letter.mesh || length2(place.along) == 0 || length2(place.out) == 0) continue;
        const vec3d x = place.along, z = place.out, y = cross(z, x);
        for (vec3f& p : letter.mesh->Points()) p = vec3f(place.point + x * p.x + y * p.y + z * p.z);
        meshes.push_back(letter.mesh.get());
        // The other list has bare pointers, so this one keeps the meshes alive until they are
        // joined.
        letters.push_back(std::move(letter.mesh));
    }
    if (meshes.empty()) return false;
    ml::vtk::poly::concat(meshes, m_mesh.get(), false);
    m_mesh->Modified();
    return true;
}
