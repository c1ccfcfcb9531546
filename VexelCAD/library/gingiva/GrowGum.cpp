/*
 * Builds a gum body on a jaw with the surgical guide builder. GrowGum turns the outlines into
 * guide areas and passes a callback that reshapes the volume of signed distances, negative inside
 * the body. Each neck and outline becomes a Ring, which holds a frame of its own and a Chart of
 * precomputed distances; Visit hands these to ShapeGum voxel by voxel. ShapeGum joins the gum of
 * the necks, trims it to the outlines, merges it into the volume and last clears the crowns.
 * LayOutline is a separate step that lays a closed line on the jaw.
 */
#include "VexelCAD/library/gingiva/GrowGum.h"

#include <vtkImageData.h>
#include <vtkPoints.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/grid.h"

namespace gingiva {

using ml::vec3d;
using ml::vec3f;

namespace {

/// How far beside a neck's line the gum is shaped for it.
constexpr float Around = 4.5f;

/// How far outside a closed curve in the plane a place is, below 0 inside, and how high the nearest part of it lies.
using Beside = std::array<float, 2>;
// Walks the whole curve for one place, which is why Chart keeps the results. An empty curve gives
// a distance of 1e9 and a height of 0.
Beside FindBeside(std::span<const vec3f> curve, float x, float y) {
    float nearest = 1e9f, height = 0;
    bool inside = false;
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const vec3f &a = curve[i], way = curve[(i + 1) % curve.size()] - a;
        const float size = way.x * way.x + way.y * way.y;
        // The nearest place is held within the segment; a segment without length, from a repeated
        // point, counts as its start.
        const float part = size > 0 ? std::clamp(((x - a.x) * way.x + (y - a.y) * way.y) / size, 0.f, 1.f) : 0;
        const float away = std::hypot(a.x + way.x * part - x, a.y + way.y * part - y);
        if (away < nearest) nearest = away, height = a.z + way.z * part;
        // Each edge crossed to the right of the place flips the side. The first condition rules
        // out level edges, so the division is never by 0. In a unit square the centre crosses one
        // edge and gets -0.5.
        if ((a.y > y) != (a.y + way.y > y) && x < a.x + (y - a.y) / way.y * way.x) inside = !inside;
    }
    return {inside ? -nearest : nearest, height};
}

/// The same, looked up. Outside the chart it is as at its border.
class Chart {
public:
    // The two extra columns and rows make up for the truncation and give the last cell a
    // neighbour. A span of 1 with a step of 0.25 gets 6 columns, which reach to 1.25.
    Chart(std::span<const vec3f> curve, vec3f low, vec3f high, float step)
        : m_low(low),
          m_step(step),
          m_columns(static_cast<int>((high.x - low.x) / step) + 2),
          m_rows(static_cast<int>((high.y - low.y) / step) + 2),
          m_values(static_cast<std::size_t>(m_columns) * m_rows) {
        ml::alg::parallel_for(m_rows, [&](long row) {
            for (int column = 0; column < m_columns; ++column)
                m_values[row * m_columns + column] = FindBeside(curve, low.x + static_cast<float>(column) * step,
                                                                low.y + static_cast<float>(row) * step);
        });
    }
    Beside At(float x, float y) const {
        // Staying a little below the last column keeps the right neighbour in the array: with 6
        // columns u ends at 4.999, so columns 4 and 5 are read. The same goes for rows.
        const float u = std::clamp((x - m_low.x) / m_step, 0.f, static_cast<float>(m_columns) - 1.001f);
        const float v = std::clamp((y - m_low.y) / m_step, 0.f, static_cast<float>(m_rows) - 1.001f);
        const int column = static_cast<int>(u), row = static_cast<int>(v);
        const Beside* const at = &m_values[static_cast<std::size_t>(row) * m_columns + column];
        Beside value;
        for (int k = 0; k < 2; ++k)
            value[k] = std::lerp(std::lerp(at[0][k], at[1][k], u - static_cast<float>(column)),
                                 std::lerp(at[m_columns][k], at[m_columns + 1][k], u - static_cast<float>(column)),
                                 v - static_cast<float>(row));
        return value;
    }

private:
    vec3f m_low;
    float m_step;
    int m_columns, m_rows;
    std::vector<Beside> m_values;
};

/// The gum beside a neck in section, outwards and upwards from the neck's line, closed far inside the tooth and below.
std::vector<vec3f> MakeProfile(const Shape& shape) {
    const float wide = shape.GingivaExtension, high = shape.GingivaThickness, far = 4 * Around;
    // With an extension of 2 and a thickness of 1 the curve passes (0, 0), (1, 0.5), (2, -0.5),
    // (0.5, -0.5) and (3, -2): it bulges out, turns back in below and then spreads downwards.
    const std::array<vec3f, 5> at{
        vec3f(), {wide / 2, 0.5f, 0}, {wide, -0.5f, 0}, {wide / 4, -high / 2, 0}, {1.5f * wide, -2 * high, 0}};
    // A zero vector stays zero instead of becoming NaN.
    const auto unit = [](const vec3f& v) { return length(v) > 0 ? v / length(v) : v; };
    std::array<vec3f, 5> tangents{unit(at[1] - at[0]) * 0.5f};
    // Goes in ascending order because each tangent takes in the one before. That one has length
    // 0.5, so it counts half as much as the direction ahead.
    for (int i = 1; i < 4; ++i) tangents[i] = unit(unit(at[i + 1] - at[i]) + tangents[i - 1]) * 0.5f;
    tangents[4] = {0, -1, 0};
    std::vector<vec3f> profile;
    constexpr int Steps = 8;
    for (int i = 0; i < 4; ++i)
        for (int step = 0; step < Steps; ++step) {
            // Weights of a cubic Hermite curve. At t = 0 they give the point itself; t = 1 is left
            // out because the next piece starts there, and the last point is added after the loop.
            const float t = static_cast<float>(step) / Steps, tt = t * t, ttt = tt * t;
            profile.push_back(at[i] * (2 * ttt - 3 * tt + 1) + tangents[i] * (ttt - 2 * tt + t) +
                              at[i + 1] * (3 * tt - 2 * ttt) + tangents[i + 1] * (ttt - tt));
        }
    profile.push_back(at[4]);
    // These corners close the section 18 mm to the left and below. The chart ends 4.5 mm to the
    // left and 2 mm below the curve, so the two far walls are not taken for the nearest surface.
    // The edge back to the first point runs level with the neck.
    profile.push_back({at[4].x, at[4].y - far, 0});
    profile.push_back({-far, at[4].y - far, 0});
    profile.push_back({-far, 0, 0});
    return profile;
}

/// A closed line, seen along a direction: a neck along its tooth, or an outline on the jaw out of the gum.
class Ring {
public:
    explicit Ring(const Collar& collar) : m_frame(ml::frame::upright({}, normalized(collar.up))) {
        for (const vec3f& p : collar.neck) m_frame.origin += vec3d(p) / static_cast<double>(collar.neck.size());
        constexpr std::size_t Enough = 100;
        // Charting costs one pass over the line for each cell, so long lines are thinned: 250
        // points become 125. At most 199 remain.
        const std::size_t step = std::max<std::size_t>(collar.neck.size() / Enough, 1);
        std::vector<vec3f> line;
        for (std::size_t i = 0; i < collar.neck.size(); i += step) {
            const vec3f p = line.emplace_back(m_frame.In(collar.neck[i]));
            for (int k = 0; k < 3; ++k) m_low[k] = std::min(m_low[k], p[k]), m_high[k] = std::max(m_high[k], p[k]);
        }
        const vec3f aside(Around, Around, 0);
        constexpr float Step = 0.1f;
        // The chart can only be laid out once the bounds are complete. Its margin is the one Visit
        // uses, so lookups from there stay within the chart.
        m_chart.emplace(line, m_low - aside, m_high + aside, Step);
    }

    /// Calls found(voxel, outside, above) for each voxel near the line or within it, at most that far below and above:
    /// how far outside the line it is, and how far above it.
    void Visit(const ml::voxel::grid& g, float below, float above, auto&& found) const {
        const vec3f low = m_low - vec3f(Around, Around, below), high = m_high + vec3f(Around, Around, above);
        std::array<int, 3> first, last;
        for (int axis = 0; axis < 3; ++axis) {
            double least = m_frame.origin[axis], most = least;
            for (const auto& [way, from, to] : {std::tuple(m_frame.x[axis], low.x, high.x),
                                                {m_frame.y[axis], low.y, high.y},
                                                {m_frame.z[axis], low.z, high.z}}) {
                // Each axis of the tilted frame adds its smallest and largest share, which gives
                // the upright box around the tilted one. A share of -0.5 over -2 to 4 adds -2 and
                // 1.
                least += std::min(way * from, way * to);
                most += std::max(way * from, way * to);
            }
            first[axis] = std::max(0, static_cast<int>((least - g.origin[axis]) / g.spacing[axis]));
            last[axis] = std::min(g.size[axis] - 1, static_cast<int>((most - g.origin[axis]) / g.spacing[axis]) + 1);
        }
        // Each voxel is passed once in a visit, so the callback may write to its own voxel without
        // a lock. A ring wholly off the grid leaves no slices.
        ml::alg::parallel_for(std::max(0, last[2] - first[2] + 1), [&](long slice) {
            const int z = first[2] + static_cast<int>(slice);
            for (int y = first[1]; y <= last[1]; ++y)
                for (int x = first[0]; x <= last[0]; ++x) {
                    const vec3f p(m_frame.In(g.at(x, y, z)));
                    // The upright box is larger than the tilted one; its spare corners are dropped
                    // here.
                    if (p.x < low.x || p.y < low.y || p.z < low.z || p.x > high.x || p.y > high.y || p.z > high.z)
                        continue;
                    const auto [outside, height] = m_chart->At(p.x, p.y);
                    found(g.index(x, y, z), outside, p.z - height);
                }
        });
    }

private:
    ml::frame m_frame;
    vec3f m_low{1e9f, 1e9f, 1e9f}, m_high{-1e9f, -1e9f, -1e9f};
    std::optional<Chart> m_chart;
};

/// Two bodies as one, with a fillet where they meet.
float Join(float a, float b, float radius) {
    // Where neither distance is below the radius this is the plain minimum. Closer to both
    // surfaces it falls lower and fills the corner: with a radius of 1, two zeros give 1 - 1.41 =
    // -0.41, which is inside.
    return std::max(radius, std::min(a, b)) - std::hypot(std::max(radius - a, 0.f), std::max(radius - b, 0.f));
}

/// Adds the gum beside the necks to what lies on the jaw, as far as the outlines go, and takes off what would hide the
/// crowns.
void ShapeGum(vtkImageData* volume, const std::vector<Ring>& necks, const std::vector<Ring>& outlines,
              const Shape& shape) {
    constexpr float None = 10, Papilla = 2.5f, High = 15;
    constexpr float Beyond = 0.5f;  ///< the outlines, so that the gum gets to the neighbours
    constexpr float Slope = 2;      ///< in which the gum may rise beside a neck
    const ml::voxel::grid g(volume);
    auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
    const vec3f low(-Around, -2 * shape.GingivaThickness - 2, 0), high(Around, Around, 0);
    const Chart profile(MakeProfile(shape), low, high, 0.05f);
    // None stands for untouched and far away at once. A voxel that no outline reaches keeps this
    // limit, so gum gets no body there.
    std::vector<float> gum(g.count(), None), limit(g.count(), None);
    for (const Ring& neck : necks)
        neck.Visit(g, 2 * shape.GingivaThickness + 10, Around, [&](long voxel, float outside, float above) {
            // The profile's x is the way out from the neck and its y the height above it. The
            // rings take turns, since each joins what the earlier ones left; the wide radius fills
            // the space between neighbouring necks.
            gum[voxel] = Join(gum[voxel], profile.At(outside, above)[0], Papilla);
        });
    for (const Ring& outline : outlines)
        outline.Visit(g, 0, High, [&](long voxel, float outside, float above) {
            // The larger value intersects the widened outline with what lies above it, the smaller
            // one unites the outlines. At 0.3 outside and 1 above, the limit is -0.2, still
            // inside.
            limit[voxel] = std::min(limit[voxel], std::max(outside - Beyond, -above));
        });
    const float fillet = std::max(0.05f, shape.GingivaSmoothness / 3);
    ml::alg::parallel_for(g.count(), [&](long i) {
        if (gum[i] < None) voxels[i] = Join(voxels[i], std::max(gum[i], limit[i]), fillet);
    });
    // Has to come after the joins, which could otherwise fill the crowns again. Within the neck's
    // line what lies above it goes; 1 mm outside the gum may rise 2 mm, so a voxel 4 mm up gets at
    // least (4 - 2) / 2.24 = 0.89. The division turns a height over the slope into a distance from
    // it.
    for (const Ring& neck : necks)
        neck.Visit(g, 0, High, [&](long voxel, float outside, float above) {
            const float most = Slope * std::max(0.f, outside);
            voxels[voxel] = std::max(voxels[voxel], (above - most) / std::hypot(1.f, Slope));
        });
}

/// How far from the jaw the necks are that lie over it.
float FindReach(xPolyData* jaw, const std::vector<Collar>& collars) {
    // Compares squares and takes one root at the end. Places with no jaw within this distance are
    // left out, so a stray neck can't blow up the margins; without collars the result is 0.
    constexpr float Farthest = 12;
    const auto tree = jaw->polygon_tree();
    float reach = 0;
    for (const Collar& collar : collars)
        for (const vec3f& p : collar.neck)
            if (const auto near = tree->closest(p, Farthest * Farthest)) reach = std::max(reach, near.distance2);
    return std::sqrt(reach);
}

/// Where the jaw covers a neck, the crown begins at the jaw.
Collar LiftNeck(const ml::rtree::triangles& jaw, Collar collar) {
    // A place 2 mm under the surface, measured along the tooth, rises by 2.3. Where no surface is
    // met within the depth it stays. The collar is a copy, so the caller's keeps its line.
    constexpr double Deepest = 10, Over = 0.3;
    const vec3d up = normalized(collar.up);
    for (vec3f& p : collar.neck)
        if (const auto hit = jaw.first_hit({vec3d(p), up}, 0, Deepest)) p = vec3f(vec3d(p) + up * (hit.t + Over));
    return collar;
}

}  // namespace

std::vector<vec3f> LayOutline(xPolyData* jaw, std::span<const vec3f> places) {
    constexpr int Samples = 12;
    std::vector<vec3f> line =
        xMeshLibrary::SampleSpline(places, Samples * static_cast<int>(places.size()), true, SplineKochanek, false);
    vtkNew<vtkPoints> curve, path;
    for (const vec3f& p : line) curve->InsertNextPoint(p.data());
    // The first sample is repeated so that the projected path also covers the stretch from the
    // last one back to it.
    if (!line.empty()) curve->InsertNextPoint(line.front().data());
    xMeshLibrary::xProjectCurveToMesh().Project(jaw, curve, path);
    line.clear();
    for (vtkIdType i = 0; i < path->GetNumberOfPoints(); ++i) line.emplace_back(path->GetPoint(i));
    return line;
}

Result<xPolyDataPtr> GrowGum(xPolyData* jaw, const std::vector<std::vector<vec3f>>& outlines,
                             const std::vector<Collar>& collars, const Shape& shape, Job& job) {
    constexpr float Room = 3, Voxel = 0.15f;
    constexpr int Most = 350;
    GuideRecipe recipe;
    GuideShape& body = recipe.Shape;
    body.Offset = shape.Offset;
    body.MaxThickness = body.PerimeterThickness = shape.Thickness;
    body.BorderSmoothness = 4;  // near neighbours little room is left for it
    // The volume has to hold the necks as well as the plate, so the larger of the two sets the
    // margin.
    body.Margins.fill(std::max(shape.Thickness, FindReach(jaw, collars)) + Room);
    std::vector<Ring> necks, rings;
    vec3d up;
    const auto tree = jaw->polygon_tree();
    for (const Collar& collar : collars) {
        // Fewer than three points enclose nothing, so such a collar shapes no gum and has no say
        // in the common direction.
        if (collar.neck.size() < 3) continue;
        necks.emplace_back(LiftNeck(*tree, collar));
        up += normalized(collar.up);
    }
    // The outlines are seen along the sum of the necks' directions, which Ring normalizes. Without
    // necks there is no such direction, and Grow stays unset.
    if (!necks.empty()) {
        for (const std::vector<vec3f>& outline : outlines) rings.emplace_back(Collar{outline, up});
        // The callback refers to locals of this function, so it must not be kept beyond the call
        // to MakeSurgicalGuide below.
        body.Grow = [&](vtkImageData* volume) { ShapeGum(volume, necks, rings, shape); };
    }
    std::vector<GuideArea> areas;
    double longest = 0;
    for (const std::vector<vec3f>& outline : outlines) {
        const auto line = vtkSmartPointer<vtkPoints>::New();
        for (const vec3f& p : outline) line->InsertNextPoint(p.data());
        double box[6];
        line->GetBounds(box);
        longest = std::max({longest, box[1] - box[0], box[3] - box[2], box[5] - box[4]});
        areas.push_back({line});
    }
    // An extent of 30 with margins of 5 gives 40 / 0.15, so 266 samples. Beyond 52.5 in total the
    // cap holds and the voxels grow coarser instead.
    body.Samples = std::min(Most, static_cast<int>((longest + 2 * body.Margins[0]) / Voxel));
    return MakeSurgicalGuide(jaw, areas, recipe, job);
}

}  // namespace gingiva
