/*
 * Builds a triangulated outline that follows a point set more closely than its convex hull. The
 * hull's edges wait in a queue, and each is bent inwards to a nearby point where that is allowed,
 * which gives two shorter edges to try again. The resulting ring is filled with triangles. An
 * offset adds a second round over the widened border, and the version with a direction flattens
 * the points to a plane first and places the result back in space.
 */
#include "VexelCAD/library/holes/TriangulateConcaveHull2D.h"

#include <vtkPoints.h>

#include <algorithm>
#include <deque>
#include <list>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/holes/fill_rings.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"

namespace xConcave {
namespace {

using point = std::array<double, 2>;

double square(const point& a, const point& b) {
    return (a[0] - b[0]) * (a[0] - b[0]) + (a[1] - b[1]) * (a[1] - b[1]);
}

double square_to_segment(const point& p, const point& a, const point& b) {
    const double dx = b[0] - a[0], dy = b[1] - a[1], size = dx * dx + dy * dy;
    // The clamp keeps the nearest place on the segment, and a segment without length counts as its
    // first point. From (3, 4) to the segment (0, 0) to (2, 0), t is cut from 1.5 to 1, which
    // gives 1 + 16 = 17.
    const double t = size > 0 ? std::clamp(((p[0] - a[0]) * dx + (p[1] - a[1]) * dy) / size, 0., 1.) : 0;
    return square(p, {a[0] + t * dx, a[1] + t * dy});
}

// Twice the signed area of the triangle: positive when c lies to the left of the way from a to b.
double turn(const point& a, const point& b, const point& c) {
    return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

bool cross(const point& a, const point& b, const point& c, const point& d) {
    // Segments that share an end don't count as crossing. Without this a new edge could be refused
    // because of the ring edges that it starts from.
    if (a == c || a == d || b == c || b == d) return false;
    return (turn(a, b, c) > 0) != (turn(a, b, d) > 0) && (turn(c, d, a) > 0) != (turn(c, d, b) > 0);
}

/// Points by columns and rows of a grid, which can be taken out.
class grid {
public:
    // Needs at least one point, as the bounds start from the first.
    explicit grid(const std::vector<point>& points) {
        m_low = m_high = points[0];
        for (const point& p : points)
            for (int i = 0; i < 2; ++i) {
                m_low[i] = std::min(m_low[i], p[i]);
                m_high[i] = std::max(m_high[i], p[i]);
            }
        // Aims at four points a cell: 400 points give 10 by 10 cells. The number per side stays
        // between 1 and 1000.
        m_size = std::clamp(static_cast<int>(std::sqrt(static_cast<double>(points.size()) / 4)), 1, 1000);
        m_cells.resize(static_cast<std::size_t>(m_size) * m_size);
        for (const point& p : points) m_cells[cell(p)].push_back(p);
    }
    void erase(const point& p) {
        auto& c = m_cells[cell(p)];
        // Takes out one point with these coordinates; another at the same place remains.
        if (const auto it = std::ranges::find(c, p); it != c.end()) c.erase(it);
    }
    /// The points not farther than `reach` from a segment, nearest first.
    std::vector<std::pair<double, point>> near(const point& a, const point& b, double reach2) const {
        const double reach = std::sqrt(reach2);
        int from[2], to[2];
        for (int i = 0; i < 2; ++i) {
            // Searches the cells under the segment's box widened by the reach. These can hold
            // points farther away, so each one's distance is still tested.
            from[i] = index(std::min(a[i], b[i]) - reach, i);
            to[i] = index(std::max(a[i], b[i]) + reach, i);
        }
        std::vector<std::pair<double, point>> found;
        for (int y = from[1]; y <= to[1]; ++y)
            for (int x = from[0]; x <= to[0]; ++x)
                for (const point& p : m_cells[static_cast<std::size_t>(y) * m_size + x])
                    if (const double d = square_to_segment(p, a, b); d <= reach2) found.emplace_back(d, p);
        std::ranges::sort(found);
        return found;
    }

private:
    int index(double value, int axis) const {
        const double size = m_high[axis] - m_low[axis];
        const double at = size > 0 ? (value - m_low[axis]) / size * m_size : 0;
        // The upper bound would fall just outside: with 5 cells from 0 to 10, the value 4 gives
        // cell 2 and 10 gives 5, cut to 4. Values beyond the bounds land in the outermost cells.
        return static_cast<int>(std::clamp(at, 0., m_size - 1.));
    }
    std::size_t cell(const point& p) const {
        return static_cast<std::size_t>(index(p[1], 1)) * m_size + index(p[0], 0);
    }

    point m_low, m_high;
    int m_size;
    std::vector<std::vector<point>> m_cells;
};

}  // namespace

// `hull` holds indices into `points` in their order round the hull.
std::vector<point> concaveman(const std::vector<point>& points, const std::vector<long long>& hull, double concavity,
                              double lengthThreshold) {
    // A list, because the queue keeps iterators to its elements and these must survive insertions.
    std::list<point> ring;
    for (const long long id : hull) ring.push_back(points[id]);
    if (points.size() <= hull.size() || ring.size() < 3) return {ring.begin(), ring.end()};
    grid left(points);
    for (const point& p : ring) left.erase(p);

    using place = std::list<point>::iterator;
    const auto after = [&](place p) { return ++p == ring.end() ? ring.begin() : p; };
    const auto before = [&](place p) { return p == ring.begin() ? std::prev(ring.end()) : std::prev(p); };
    const auto free = [&](const point& a, const point& b) {
        // Looks at the whole ring, so each test costs time in proportion to its present length.
        for (place p = ring.begin(); p != ring.end(); ++p)
            if (cross(a, b, *p, *after(p))) return false;
        return true;
    };
    std::deque<place> queue;
    for (place p = ring.begin(); p != ring.end(); ++p) queue.push_back(p);
    while (!queue.empty()) {
        const place edge = queue.front();
        queue.pop_front();
        const point a = *edge, b = *after(edge);
        const double size = square(a, b);
        if (size < lengthThreshold * lengthThreshold) continue;
        // An edge of length 10 with a concavity of 2 gives 100 / 4 = 25, so points up to 5 away
        // are considered. A larger concavity keeps the outline closer to the hull.
        const double reach = size / (concavity * concavity);
        const point previous = *before(edge), next = *after(after(edge));
        for (const auto& [distance, p] : left.near(a, b, reach)) {
            // The point must be nearer to this edge than to both adjacent ones, and the new edges
            // mustn't cross the ring. A second point at the place of a or b is passed over too, as
            // its distance of 0 isn't below the 0 to the adjacent edge.
            if (distance >= square_to_segment(p, previous, a) || distance >= square_to_segment(p, b, next) ||
                !free(a, p) || !free(b, p))
                continue;
            if (std::min(square(p, a), square(p, b)) <= reach) {
                // The edge from a to b becomes a to p and p to b, and both are queued. Each
                // insertion uses up a point of the grid, so the loop comes to an end.
                const place added = ring.insert(std::next(edge), p);
                left.erase(p);
                queue.push_back(edge);
                queue.push_back(added);
            }
            // Only the first candidate that passes is tried. If it is too far from both ends, the
            // edge stays for good.
            break;
        }
    }
    return {ring.begin(), ring.end()};
}

}  // namespace xConcave

namespace xMeshLibrary {

using namespace ml::holes;
using ml::vec3d;
using ml::vec3f;

void TriangulateConcaveHull2D(vtkPoints* points, xPolyData* mesh, double lengthThreshold, double concavity) {
    // Concavity is a divisor later on; written this way the test turns NaN away as well.
    if (!points || !mesh || points->GetNumberOfPoints() < 3 || !(concavity > 0)) return;
    const auto flat = flatten_xy(points);
    vtkNew<vtkPoints> convex, level;
    for (const auto& p : flat) level->InsertNextPoint(p[0], p[1], 0);
    if (flat.size() > 3)
        GrahamScanConvexHull2D(level, convex);
    else
        convex->DeepCopy(level);
    if (convex->GetNumberOfPoints() < 3) return;
    std::vector<long long> hull;
    // Turns the hull's coordinates back into indices. `level` was filled in the order of `flat`,
    // so they fit both.
    PointOnMeshIds(level, convex, hull);
    const auto outline = xConcave::concaveman(flat, hull, concavity, lengthThreshold);
    std::vector<ml::plane::segment> sides;
    add_ring(sides, 0, static_cast<int>(outline.size()));
    const auto triangles = fill_rings(outline, sides);
    // The mesh hasn't been touched up to here, so it stays as it was when the filling fails.
    if (triangles.empty()) return;
    vtkNew<vtkPoints> own;
    for (const auto& p : outline) own->InsertNextPoint(p[0], p[1], 0);
    mesh->ResetPointCellData();
    mesh->SetPoints(own);
    mesh->SetPolys(make_polys(triangles));
}

void ConcaveHull2D(vtkPoints* points, xPolyData* hull, float offset, double lengthThreshold, double concavity) {
    if (!points || !hull || points->GetNumberOfPoints() < 3) return;
    TriangulateConcaveHull2D(points, hull, lengthThreshold, concavity);
    // With a negative or negligible offset the hull of the first round is the result.
    if (offset < 1.1920929e-7f || !hull->HasPointsPolys()) return;
    const xPolyDataPtr outline = MakePolyData();
    BoundaryEdges(hull, outline.get());
    ExtractLongestCurve(outline.get(), false);
    ExtractCurve(outline.get(), 0, outline.get());
    const float up[3] = {0, 0, 1};
    vtkNew<vtkPoints> wider;
    CurveOffsetInAxisPlane(outline->GetPoints(), wider, offset, up, false, 0, 0, 5);
    // The second round runs over the widened curve alone and replaces the first hull. If the curve
    // has fewer than three points, the first hull remains.
    if (wider->GetNumberOfPoints() >= 3) TriangulateConcaveHull2D(wider, hull, lengthThreshold, concavity);
}

void ConcaveHull2D(vtkPoints* points, const std::variant<double*, float*>& direction, xPolyData* hull, float offset,
                   double lengthThreshold, double concavity) {
    if (!points || !hull) return;
    vec3d middle;
    PointsCenter(points, middle.data());
    const flat_frame frame(std::visit([](auto* d) { return vec3d(d); }, direction), middle);
    vtkNew<vtkPoints> flat;
    for (const vec3f& p : ml::vtk::range::points(points)) {
        // Thresholds and offset therefore apply to distances within the plane, not in space.
        const auto q = frame.flatten(vec3d(p));
        flat->InsertNextPoint(q[0], q[1], 0);
    }
    const xPolyDataPtr result = MakePolyData();
    ConcaveHull2D(flat, result.get(), offset, lengthThreshold, concavity);
    if (!result->HasPointsPolys()) return;
    // Just two coordinates go back, so the hull lies flat in the plane through the middle, and the
    // points' heights above it are lost.
    for (vec3f& p : result->Points()) p = vec3f(frame.place({p.x, p.y}));
    hull->ResetPointCellData();
    hull->SetPoints(result->GetPoints());
    hull->SetPolys(result->GetPolys());
}

}  // namespace xMeshLibrary
