/*
 * Builds a closed body from a flat outline by stacking rings of points along z. MakeLid makes the
 * rings of one curved end; MakePiece uses them mirrored below and shifted by the length above, and
 * the gap between both sets becomes the straight part. Body joins neighbouring rings by index, so
 * each ring has to keep the outline's number and order of points, and it closes the first and last
 * ring with a flat face.
 */
#include "VexelCAD/library/bars/BarPiece.h"

#include <vtkPoints.h>

#include <algorithm>
#include <limits>
#include <map>

#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3d;
using ml::vec3f;
using ml::plane::point;

namespace bars {

namespace {

using Ring = std::vector<vec3f>;
constexpr int LidSteps = 14;

/// The outline itself where nothing would be left.
Outline Inset(const Outline& outline, double distance) {
    vtkNew<vtkPoints> points;
    for (const auto& [x, y] : outline) points->InsertNextPoint(x, y, 0);
    xMeshLibrary::CurveOffset(points, nullptr, static_cast<float>(-distance), 10000, 0.001f);
    Outline inner;
    for (const vec3f& p : ml::vtk::range::points(points)) inner.push_back({p.x, p.y});
    // The offset curve may have another number of points than the outline, so MakeLid looks up the
    // nearest place on it instead of pairing them by index.
    return inner.size() < 3 ? outline : inner;
}

point Nearest(const Outline& curve, const point& from) {
    point best = curve.front();
    double least = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const auto &a = curve[i], &b = curve[(i + 1) % curve.size()];
        const double x = b[0] - a[0], y = b[1] - a[1], square = x * x + y * y;
        // Two equal points in a row have no length; dividing by 1 then gives 0, which is their
        // common place.
        const double along = ((from[0] - a[0]) * x + (from[1] - a[1]) * y) / (square == 0 ? 1 : square);
        const double t = std::clamp(along, 0., 1.);
        const point on{a[0] + t * x, a[1] + t * y};
        const double distance = std::hypot(on[0] - from[0], on[1] - from[1]);
        if (distance < least) least = distance, best = on;
    }
    return best;
}

/// From the outline up to the edge of the flat face.
std::vector<Ring> MakeLid(const Outline& outline, const End& end) {
    const Outline inner = Inset(outline, end.inset);
    std::vector<Ring> rings(LidSteps + 1, Ring(outline.size()));
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto [x, y] = Nearest(inner, outline[i]);
        const vec3d from(outline[i][0], outline[i][1], 0), to(x, y, end.height);
        // The curve starts halfway between the straight way to its target and upright, and arrives
        // level, so it runs smoothly into the flat face. Half length keeps the bulge small.
        const vec3d leaves = normalized(normalized(to - from) + vec3d(0, 0, 1)) * 0.5;
        const vec3d arrives = normalized(vec3d(to.x - from.x, to.y - from.y, 0)) * 0.5;
        for (int j = 0; j <= LidSteps; ++j) {
            const double t = double(j) / LidSteps, t2 = t * t, t3 = t2 * t;
            // Cubic Hermite weights: t = 0 gives exactly `from` and t = 1 `to`. At 0.5 both places
            // weigh 0.5, the two directions 0.125 and -0.125.
            rings[j][i] = vec3f(from * (2 * t3 - 3 * t2 + 1) + leaves * (t3 - 2 * t2 + t) + to * (3 * t2 - 2 * t3) +
                                arrives * (t3 - t2));
        }
    }
    return rings;
}

class Body {
public:
    void Add(const vec3f& a, const vec3f& b, const vec3f& c) {
        const ml::triangle_ids triangle{Id(a), Id(b), Id(c)};
        // Several outline points can share one nearest place on the inner curve. They then get one
        // id, and triangles that shrink to a line are left out.
        if (triangle[0] != triangle[1] && triangle[1] != triangle[2] && triangle[2] != triangle[0])
            m_triangles.push_back(triangle);
    }
    /// Both wind round +z, the second above.
    void Join(const Ring& low, const Ring& high) {
        for (std::size_t i = 0; i < low.size(); ++i) {
            const std::size_t next = (i + 1) % low.size();
            Add(low[i], low[next], high[next]);
            Add(low[i], high[next], high[i]);
        }
    }
    bool Close(const Ring& rim, bool above) {
        Outline flat;
        for (const vec3f& p : rim) flat.push_back({p.x, p.y});
        if (m_face.run_polygon(flat) != ml::plane::outcome::ok) return false;
        // The face's ids count along the rim, whose x and y were triangulated. Swapping two
        // corners turns the lower face downwards.
        for (const auto& [a, b, c] : m_face.triangles()) Add(rim[a], rim[above ? b : c], rim[above ? c : b]);
        return true;
    }
    xPolyDataPtr Take() const { return MakeMesh(m_points, m_triangles); }

private:
    ml::triangle_ids::value_type Id(const vec3f& p) {
        // The size before insertion is the id of the new point. Only exactly equal coordinates are
        // merged; 0 and -0 compare equal here.
        const auto [known, isNew] = m_ids.try_emplace({p.x, p.y, p.z}, m_points.size());
        if (isNew) m_points.push_back(p);
        return known->second;
    }

    std::vector<vec3f> m_points;
    std::map<std::array<float, 3>, ml::triangle_ids::value_type> m_ids;
    std::vector<ml::triangle_ids> m_triangles;
    ml::plane::triangulation m_face;
};

}  // namespace

// The sum over the edges is twice the area: for the square (0,0), (1,0), (1,1), (0,1) it is 2, so
// the result is 1.
double SignedArea(const Outline& outline) {
    double twice = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto &a = outline[i], &b = outline[(i + 1) % outline.size()];
        twice += a[0] * b[1] - a[1] * b[0];
    }
    return twice / 2;
}

Result<xPolyDataPtr> MakePiece(Outline outline, double length, const End& end) {
    const double area = SignedArea(outline);
    const auto refuse = [] { return Fail(Failure::Kind::BadInput, "The outline doesn't enclose an area."); };
    if (outline.size() < 3 || area == 0) return refuse();
    // Join and Close count on an outline that turns left; otherwise the triangles would face
    // inwards.
    if (area < 0) std::reverse(outline.begin(), outline.end());

    const std::vector<Ring> lid = MakeLid(outline, end);
    // Turned round, the mirrored lid begins at its flat face, so the rings rise without a break:
    // with length 10 and the default end, from -0.5 to 0 and from 10 to 10.5.
    std::vector<Ring> rings(lid.rbegin(), lid.rend());
    for (Ring& ring : rings)
        for (vec3f& p : ring) p.z = -p.z;
    for (Ring ring : lid) {
        for (vec3f& p : ring) p.z += static_cast<float>(length);
        rings.push_back(std::move(ring));
    }
    Body body;
    for (std::size_t i = 1; i < rings.size(); ++i) body.Join(rings[i - 1], rings[i]);
    if (!body.Close(rings.front(), false) || !body.Close(rings.back(), true)) return refuse();
    return body.Take();
}

}  // namespace bars
