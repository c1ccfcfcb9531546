/*
 * Builds a wall around a closed loop of points by sweeping a curve along it. Each place of the
 * loop gets a frame of normal, side and top. The normals come from the surface or from the caller,
 * are tilted where the surface is in the way, and are then smoothed along the loop. The tops
 * follow from the smoothed directions, so the tilting has to come first. The curve is either two
 * arcs on one radius or a bead between fillets. The swept rows of points, one row for each place,
 * are joined to closed bands, which become the output.
 */
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/library/shells/xCutSelection.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// One place of the loop: away from the surface, and outwards.
struct Frame {
    vec3f normal, side, top;

    /// The directions as they are at right angles to each other.
    vec3f Across() const { return normalized(side - normal * dot(side, normal)); }
    // `Across` is worked out anew here because normals and sides are smoothed separately and are
    // then no longer at right angles.
    vec3f At(double along, double outward) const {
        return top + normal * static_cast<float>(along) + Across() * static_cast<float>(outward);
    }
};

/// The sum over a window of a closed row, for each place.
std::vector<vec3f> WindowSums(const std::vector<vec3f>& row, int halfWindow) {
    const int count = static_cast<int>(row.size());
    std::vector<vec3f> sums(row.size());
    // The double remainder brings negative places back into the row: with 5 places, i = 0 and k =
    // -2 give -2, then 3. The sums are not divided, so callers have to normalize them or take the
    // mean themselves.
    for (int i = 0; i < count; ++i)
        for (int k = -halfWindow; k <= halfWindow; ++k) sums[i] += row[((i + k) % count + count) % count];
    return sums;
}
// Each pass replaces a direction by the normalized sum over its window. The window is cut to the
// size of the row, so that no place counts twice: a window of 5 on 4 points gives half = 1, which
// is three places.
void SmoothDirections(std::vector<vec3f>& row, int window, int passes) {
    const int half = std::min(window, static_cast<int>(row.size()) - 1) / 2;
    for (int pass = 0; pass < passes; ++pass) {
        row = WindowSums(row, half);
        for (vec3f& v : row) v = normalized(v);
    }
}

/// The curve across the wall, as places (along the normal, outwards) from the arc's top.
struct Profile {
    double radius, halfAngle, subRadius, subSpan;

    // Runs from the end far from the surface to the end near it, with the top at (0, 0). Radius
    // 10, a half angle of 30 degrees and 3 samples give about (5, -1.34), (0, 0) and (-5, -1.34).
    // It needs at least 2 samples, since the step divides by samples - 1.
    std::vector<std::array<double, 2>> Arc(int samples) const {
        std::vector<std::array<double, 2>> places;
        for (int i = 0; i < samples; ++i) {
            const double angle = M_PI / 2 - halfAngle + i * 2 * halfAngle / (samples - 1);
            places.push_back({radius * std::cos(angle), radius * std::sin(angle) - radius});
        }
        return places;
    }
    /// Goes on from the arc's far end about a centre on the same radius.
    std::vector<std::array<double, 2>> SubArc(int samples) const {
        // The centre lies on the line from the arc's centre to its far end, `subRadius` before
        // that end. The first sample therefore falls on the first sample of `Arc`, and the curve
        // goes on without a kink.
        const double x = (radius - subRadius) * std::sin(halfAngle);
        const double y = (radius - subRadius) * std::cos(halfAngle) - radius;
        std::vector<std::array<double, 2>> places;
        for (int i = 0; i < samples; ++i) {
            const double angle = M_PI / 2 - halfAngle - i * subSpan / (samples - 1);
            places.push_back({x + subRadius * std::cos(angle), y + subRadius * std::sin(angle)});
        }
        return places;
    }
    /// Where the wall ends, far from the surface.
    std::array<double, 2> End() const { return SubArc(2).back(); }
};

/// Joins one row of points a place of the loop to a band around it.
xPolyDataPtr Band(const std::vector<vec3f>& points, int samples, bool reversed) {
    const auto count = static_cast<long long>(points.size()), s = static_cast<long long>(samples);
    std::vector<ml::triangle_ids> triangles;
    for (long long row = 0; row < count; row += s)
        for (long long k = 1; k < s; ++k) {
            // a and b lie in this row, c and d at the same samples of the row before. The
            // remainder joins the first row to the last: with 12 points and 3 samples, row 0 and k
            // = 1 give a = 0, b = 1, c = 9 and d = 10. The number of points has to be a multiple
            // of `samples`.
            const long long a = row + k - 1, b = row + k, c = (row + count - s) % count + k - 1, d = c + 1;
            triangles.push_back(reversed ? ml::triangle_ids{c, b, a} : ml::triangle_ids{a, b, c});
            triangles.push_back(reversed ? ml::triangle_ids{d, b, c} : ml::triangle_ids{c, b, d});
        }
    xPolyDataPtr band = MakePolyData();
    vtkNew<vtkPoints> coordinates;
    coordinates->SetNumberOfPoints(count);
    std::ranges::copy(points, ml::vtk::range::points(coordinates).begin());
    band->SetPoints(coordinates);
    band->SetPolys(ml::vtk::memory::make_polys(triangles));
    return band;
}

/// A half circle between two quarter circles that curve the other way, with straight ends.
std::vector<std::array<double, 2>> BeadProfile(const xCutSelection::BorderParams& p, double height) {
    // Heights count from where the half circle begins. For a bead of 1 and a fillet of 0.5, `last`
    // is 2.5, and the curve goes outwards by -0.5 at height -0.5, 0 at 0, 1 at 1, 0 at 2 and -0.5
    // at 2.5.
    const double bead = p.CircularBeadRadius, fillet = p.CircularFilletRadius, last = 2 * bead + fillet;
    constexpr double Step = 0.1;
    std::vector<double> heights;
    for (const double part : {1., 0.25})
        if (p.CircularStartExtension > 0) heights.push_back(-fillet - part * p.CircularStartExtension);
    for (int k = 0; k < std::ceil((last + fillet) / Step); ++k) heights.push_back(-fillet + k * Step);
    // The steps above stop short of `last`, so it is added by itself and the fillet ends at its
    // exact height.
    heights.push_back(last);
    for (const double part : {0.25, 1.})
        if (p.CircularEndExtension > 0) heights.push_back(last + part * p.CircularEndExtension);
    const auto outward = [&](double h) {
        // Rounding can make the difference slightly negative at the ends of an arc, and the root
        // would then not be a number.
        const auto arc = [](double r, double x) { return std::sqrt(std::max(r * r - x * x, 0.)); };
        if (h < -fillet || h >= last) return -fillet;
        if (h < 0) return -arc(fillet, fillet + h);
        return h < 2 * bead ? arc(bead, h - bead) : -arc(fillet, h - last);
    };
    std::vector<std::array<double, 2>> places;
    // The caller's `height` is the normal offset plus the bead radius, so the bead's outermost
    // point comes to lie at (0, 0), the top of the frame.
    for (const double h : heights) places.push_back({h - height + p.CircularNormalOffset, outward(h) - bead});
    return places;
}

/// Tilts the direction of a wall until it stands clear of the surface beside it.
class Clearance {
public:
    // Without polygons there is no tree: `Tilt` then gives back the normal as it is and `Hit`
    // finds nothing.
    Clearance(xPolyData* obstacle, int samples)
        : m_tree(obstacle->HasPointsPolys() ? obstacle->polygon_tree() : nullptr), m_samples(samples) {}

    /// `end` is the wall's end as seen from `foot`.
    vec3f Tilt(vec3f normal, const vec3f& tangent, const vec3f& foot, vec3f end) const {
        if (!m_tree || m_samples < 1) return normal;
        // Normal and end turn together about the tangent, one degree at a time, so that the next
        // test sees the wall as it would stand. The limit ends the search after half a turn.
        for (int degrees = 0; degrees < 180 && Hits(foot, end, tangent); ++degrees) {
            normal = turned(normal, tangent, M_PI / 180);
            end = turned(end, tangent, M_PI / 180);
        }
        return normal;
    }
    std::optional<vec3f> Hit(const vec3f& from, const vec3f& to) const {
        if (!m_tree) return {};
        const auto hit = m_tree->first_hit({vec3d(from), vec3d(to - from)}, 0, 1);
        return hit ? std::optional(vec3f(hit.point)) : std::nullopt;
    }

private:
    // Looks to both sides of the wall as far as the tested point is from the foot, so a wedge of
    // 45 degrees on either side has to be free. With 4 samples and a wall of length 8, the second
    // point lies 4 from the foot and looks 4 to each side.
    bool Hits(const vec3f& foot, const vec3f& end, const vec3f& tangent) const {
        const vec3f aside = normalized(cross(end, tangent));
        for (int j = 1; j <= m_samples; ++j) {
            const float part = static_cast<float>(j) / static_cast<float>(m_samples);
            const vec3f at = foot + end * part;
            const vec3f reach = aside * (length(end) * part);
            if (Hit(at, at + reach) || Hit(at, at - reach)) return true;
        }
        // The wall's own foot stands on the surface.
        const auto hit = Hit(foot + end, foot);
        // Seen from the end, a free wall meets the surface only at its foot, at full length. Hits
        // within the last thousandth count as the foot.
        return hit && distance(*hit, foot + end) < 0.999f * length(end);
    }

    std::shared_ptr<const ml::rtree::triangles> m_tree;
    int m_samples;
};

/// The direction of the surface at each point of the loop, taken over its neighbours too.
std::vector<vec3f> SurfaceNormals(xPolyData* surface, const std::vector<vec3f>& loop) {
    const auto tree = surface->point_tree();
    const auto around = surface->point_poly_connectivity();
    const auto points = surface->Points();
    const auto triangles = surface->Triangles();
    std::vector<vec3f> normals;
    for (const vec3f& p : loop) {
        vec3f sum;
        for (const int t : (*around)[tree->closest(p).id]) {
            const auto& [a, b, c] = triangles[t];
            // The cross product is as long as twice the triangle's area, so larger triangles weigh
            // more in the sum.
            sum += cross(points[b] - points[a], points[c] - points[a]);
        }
        normals.push_back(normalized(sum));
    }
    normals = WindowSums(normals, 1);
    for (vec3f& n : normals) n = normalized(n);
    return normals;
}

}  // namespace

// Either a surface with polygons or a fixed normal has to be given. A fixed normal rules out the
// bead and switches off the tilting. A refused call returns before `output` is touched.
Status xCutSelection::GenerateBorder(xPolyData* surface, xPolyData* output, const BorderParams& params,
                                     const float* fixedNormal, const float* extrudeDirection) const {
    const auto refuse = [] { return Fail(Failure::Kind::BadInput, "No wall can be made of this curve."); };
    if (!m_loop || (!fixedNormal && !(surface && surface->HasPointsPolys()))) return refuse();
    std::vector<vec3f> loop = OpenLoop();
    // Half the chord of the arc. It may not exceed the radius, or the arc sine below has no value:
    // a width of 10, an offset of 2 and a radius of 10 give 6 and a half angle of about 36.9
    // degrees.
    const double longest = (params.Width + params.ThicknessOffset) / 2;
    if (loop.size() < 3 || !(params.Radius > 0) || longest > params.Radius || m_params.BorderArcSamples < 2 ||
        m_params.BorderSubArcSamples < 2)
        return refuse();
    // Turns the direction of the loop round but keeps its first point. The sides are cross
    // products with the tangent, so this decides which way is outwards.
    std::reverse(loop.begin() + 1, loop.end());
    const int count = static_cast<int>(loop.size());

    const bool bead = params.CircularBorder && !fixedNormal;
    // How far the arc bulges over a chord of `Width`. With the top moved outwards by this much and
    // up by half the width, the arc passes through the foot; a positive `ThicknessOffset` carries
    // it on beyond that.
    const double radius = params.Radius,
                 sagitta = radius - std::sqrt(radius * radius - params.Width * params.Width / 4);
    const auto height =
        static_cast<float>(bead ? params.CircularNormalOffset + params.CircularBeadRadius : params.Width / 2);
    const Profile profile{radius, std::asin(longest / radius), params.SubBorderRadius, params.SubBorderAngleSpan};
    const auto top_at = [&](const vec3f& foot, const Frame& f) {
        return foot + f.normal * height + f.Across() * static_cast<float>(sagitta);
    };

    std::vector<vec3f> normals =
        fixedNormal ? std::vector(loop.size(), vec3f(fixedNormal)) : SurfaceNormals(surface, loop);
    std::vector<vec3f> tangents(loop.size()), sides(loop.size()), tops(loop.size());
    const Clearance clearance(m_kept, fixedNormal ? 0 : m_params.BorderCollisionSamples);
    for (int i = 0; i < count; ++i) {
        tangents[i] = normalized(loop[(i + 1) % count] - loop[(i + count - 1) % count]);
        Frame f{normals[i], cross(tangents[i], normals[i]), {}};
        f.top = top_at(loop[i], f);
        const auto [along, outward] = profile.End();
        // `Tilt` turns about the foot, so the end is handed over relative to it.
        normals[i] = clearance.Tilt(normals[i], tangents[i], loop[i], f.At(along, outward) - loop[i]);
    }
    // Each place was tilted on its own, so neighbours can differ abruptly. Sides and tops are
    // derived again afterwards, to match the evened directions.
    SmoothDirections(normals, m_params.BorderAverageWindow, m_params.BorderAveragePasses);
    SmoothDirections(tangents, m_params.BorderAverageWindow, m_params.BorderAveragePasses);
    for (int i = 0; i < count; ++i) {
        sides[i] = normalized(cross(tangents[i], normals[i]));
        tops[i] = top_at(loop[i], {normals[i], sides[i], {}});
    }
    const int topWindow = std::min(m_params.BorderCenterSmoothWindow, count - 1) / 2;
    for (int pass = 0; pass < m_params.BorderCenterSmoothPasses; ++pass) {
        tops = WindowSums(tops, topWindow);
        // The window holds 2 * topWindow + 1 places, so this makes the sum a mean. Positions,
        // unlike directions, must not be normalized.
        for (vec3f& p : tops) p = p / static_cast<float>(2 * topWindow + 1);
    }
    SmoothDirections(sides, m_params.BorderFrameSmoothWindow, m_params.BorderFrameSmoothPasses);
    SmoothDirections(normals, m_params.BorderFrameSmoothWindow, m_params.BorderFrameSmoothPasses);

    const auto sweep = [&](const std::vector<std::array<double, 2>>& places) {
        std::vector<vec3f> points;
        for (int i = 0; i < count; ++i)
            for (const auto& [along, outward] : places)
                points.push_back(Frame{normals[i], sides[i], tops[i]}.At(along, outward));
        return points;
    };
    if (bead) {
        const auto places = BeadProfile(params, height);
        const int samples = static_cast<int>(places.size());
        std::vector<vec3f> points = sweep(places);
        for (auto row = points.begin(); row != points.end(); row += samples) {
            if (m_axis) {
                // With an axis set, the outermost points keep their distance from their neighbours
                // but are moved to lie along the axis.
                row[0] = row[1] - *m_axis * distance(row[0], row[1]);
                row[samples - 1] = row[samples - 2] + *m_axis * distance(row[samples - 1], row[samples - 2]);
            }
            if (!params.PreventCircularCutIntersections || !extrudeDirection) continue;
            const auto hit = clearance.Hit(row[2], row[1]);
            const float gap = hit ? distance(row[2], *hit) : 0;
            // Without a hit the gap is 0, so this also leaves such rows alone and keeps the
            // division below from dividing by zero.
            if (gap < 0.001f) continue;
            const float spacing = std::clamp(static_cast<float>(params.CircularBorderSpacingOffset), 0.f, gap);
            // Places the point between the hit and row[2]: a gap of 2 and an offset of 0.5 put it
            // a quarter of the way, 0.5 from the hit. row[0] hangs on row[1] and has to follow it,
            // which replaces the place it got from the axis.
            row[1] = *hit + (row[2] - *hit) * (spacing / gap);
            row[0] = row[1] - vec3f(extrudeDirection) * static_cast<float>(params.DownwardsExtrude);
        }
        output->ShallowCopy(Band(points, samples, true).get());
        return {};
    }
    std::vector<vec3f> arc = sweep(profile.Arc(m_params.BorderArcSamples));
    // The last sample of each row is the end near the surface; with 8 samples these are the points
    // 7, 15, 23 and so on.
    if (extrudeDirection)
        for (auto i = m_params.BorderArcSamples - 1; i < static_cast<int>(arc.size()); i += m_params.BorderArcSamples)
            arc[i] -= vec3f(extrudeDirection) * static_cast<float>(params.DownwardsExtrude);
    // `Arc` runs towards the surface and `SubArc` away from it, so one of them needs the reversed
    // winding for both bands to face the same way.
    const xPolyDataPtr bands[] = {
        Band(arc, m_params.BorderArcSamples, false),
        Band(sweep(profile.SubArc(m_params.BorderSubArcSamples)), m_params.BorderSubArcSamples, true)};
    xMeshLibrary::MergePolys({bands[0].get(), bands[1].get()}, output, false, false);
    return {};
}
