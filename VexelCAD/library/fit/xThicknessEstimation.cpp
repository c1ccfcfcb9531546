/*
 * Measures a wall at each vertex by shooting a cone of rays into the body and averaging the hit
 * distances near their median. EstimateThickness stores the values, their range and one texture
 * coordinate a point; the two texture methods paint the strips which these coordinates look up.
 * The threshold strip is scaled by the range of the last estimate, so it has to be painted again
 * after a new estimate or a new minimum.
 */
#include "VexelCAD/library/fit/xThicknessEstimation.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;

namespace {

/// Directions spread evenly over a cone around z, its axis first.
std::vector<vec3d> Cone(int count, double angle) {
    count = std::max(count, 1);
    std::vector<vec3d> directions;
    for (int i = 0; i < count; ++i) {
        constexpr double GoldenAngle = 2.39996322972865332;
        // Equal steps in z cover equal areas of the sphere, so the rays are evenly dense. For 120
        // degrees z runs from 1 to 0.5. The lower bound on the divisor keeps a single ray on the
        // axis instead of dividing by 0.
        const double z = 1 + i / std::max(count - 1., 1.) * (std::cos(angle / 2) - 1);
        const double r = std::sqrt(std::max(1 - z * z, 0.));
        directions.emplace_back(std::cos(i * GoldenAngle) * r, std::sin(i * GoldenAngle) * r, z);
    }
    return directions;
}

struct hit {
    double distance, weight;
};

/// The mean of the distances near the median, since some rays pass into other parts of the body.
double Thickness(std::vector<hit>& hits) {
    // Reorders the hits and needs at least one, since the middle one is read right away; the
    // caller handles an empty list.
    const auto middle = hits.begin() + static_cast<long>(hits.size() / 2);
    const auto nearer = [](const hit& a, const hit& b) { return a.distance < b.distance; };
    std::nth_element(hits.begin(), middle, hits.end(), nearer);
    double median = middle->distance;
    // After nth_element what stands before the middle is no farther than it, so the largest there
    // is the other middle value: 2, 4, 6, 9 give (6 + 4) / 2 = 5.
    if (hits.size() % 2 == 0) median = (median + std::max_element(hits.begin(), middle, nearer)->distance) / 2;
    double mean = 0, spread = 0, sum = 0, weights = 0;
    for (const hit& h : hits) mean += h.distance / static_cast<double>(hits.size());
    for (const hit& h : hits) spread += (h.distance - mean) * (h.distance - mean) / static_cast<double>(hits.size());
    spread = std::sqrt(spread) + 1e-6;
    for (const hit& h : hits)
        if (std::abs(h.distance - median) <= spread) {
            sum += h.distance * h.weight;
            weights += h.weight;
        }
    return weights > 0 ? sum / weights : median;
}

struct stop {
    double at;
    vec3d color;
};

// Needs at least one stop, in ascending order. Stops may lie outside 0 to 1; beyond the first or
// last one its colour goes on. Halfway between red at 0 and yellow at 0.25 the bytes are 255, 127,
// 0.
void Fill(vtkImageData* strip, int texels, const std::vector<stop>& stops) {
    strip->SetDimensions(texels, 1, 1);
    strip->AllocateScalars(VTK_UNSIGNED_CHAR, 3);
    auto* out = static_cast<unsigned char*>(strip->GetScalarPointer());
    for (int i = 0; i < texels; ++i) {
        const double at = i / std::max(texels - 1., 1.);
        const auto next = std::find_if(stops.begin(), stops.end(), [&](const stop& s) { return s.at > at; });
        vec3d color = next == stops.begin() ? next->color : std::prev(next)->color;
        if (next != stops.begin() && next != stops.end())
            color += (next->color - color) * ((at - std::prev(next)->at) / (next->at - std::prev(next)->at));
        for (int k = 0; k < 3; ++k) *out++ = static_cast<unsigned char>(color[k] * 255);
    }
    strip->Modified();
}

constexpr vec3d Red(1, 0, 0), Yellow(1, 1, 0), Green(0, 1, 0), Cyan(0, 1, 1), Blue(0, 0, 1);

}  // namespace

xThicknessEstimation::xThicknessEstimation(xPolyData* mesh)
    : m_mesh(mesh),
      m_coordinates(vtkSmartPointer<vtkFloatArray>::New()),
      m_texture(vtkSmartPointer<vtkImageData>::New()),
      m_threshold(vtkSmartPointer<vtkImageData>::New()) {
    SetConeAngle(120);
    m_coordinates->SetNumberOfComponents(2);
}

void xThicknessEstimation::SetConeAngle(float degrees) {
    m_angle = static_cast<float>(degrees * M_PI / 180);
}

Status xThicknessEstimation::EstimateThickness(Job& job) {
    if (!m_mesh || !m_mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The object has no surface.");
    const xPolyDataPtr surface = MakePolyData();  // whose normals are its own
    surface->ShallowCopy(m_mesh);
    surface->ComputeNormals(false);
    const auto points = surface->Points();
    const auto* const normals = reinterpret_cast<const ml::vec3f*>(surface->GetPointNormalsPointer());
    const auto tree = m_mesh->polygon_tree();
    const std::vector<vec3d> cone = Cone(m_rays, m_angle);
    const long count = static_cast<long>(points.size());
    std::vector<float> thickness(points.size());
    std::atomic<long> done = 0;
    ml::alg::parallel_blocks(count, 64, [&](long begin, long end) {
        std::vector<hit> hits;
        for (long i = begin; i < end && !job.IsCancelled(); ++i) {
            const vec3d p(points[i]), n = normalized(vec3d(normals[i]));
            // The helper axis must not be nearly parallel to the normal, or the cross product
            // would shrink towards zero and give no usable direction.
            const vec3d u = normalized(cross(n, std::abs(n.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
            const vec3d v = cross(n, u);
            hits.clear();
            for (const vec3d& d : cone) {
                constexpr double Inside = 0.01;  // the surface around the point doesn't count
                const vec3d way = u * d.x + v * d.y + n * d.z;
                const auto found = tree->first_hit({p - way * Inside, -way}, 0, Most);
                // The distance counts from the point itself, not from the shifted start of the
                // ray. The weight falls from 1 on the axis to 2/3 at 60 degrees from it; the bound
                // keeps rounding from pushing acos out of its range.
                if (found) hits.push_back({length(found.point - p), 1 - std::acos(std::min(d.z, 1.)) / M_PI});
            }
            // Where no ray arrives, the wall is thicker than they are long.
            thickness[i] = hits.empty() ? Most : std::min(Most, static_cast<float>(Thickness(hits)));
        }
        job.Report(static_cast<double>(done += end - begin) / static_cast<double>(count));
    });
    if (job.IsCancelled()) return Cancelled();

    // The members change only from here on, after the last check for a cancel, which is how the
    // previous estimate survives one.
    m_thickness = std::move(thickness);
    const auto [low, high] = std::minmax_element(m_thickness.begin(), m_thickness.end());
    m_range = {*low, *high};
    m_coordinates->SetNumberOfTuples(count);
    // Half a texel: the thinnest and thickest points land on the centres of the outer texels. This
    // depends on the resolution, so it should be set before the estimate and kept for the strips.
    // A body of one thickness gets the middle of the strip.
    const float size = m_range[1] - m_range[0], edge = 0.5f / static_cast<float>(std::max(m_texels, 1));
    for (long i = 0; i < count; ++i) {
        const float at = size > 0 ? (m_thickness[i] - m_range[0]) / size : 0.5f;
        m_coordinates->SetTuple2(i, std::clamp(at, edge, 1 - edge), 0);
    }
    m_coordinates->Modified();
    return {};
}

void xThicknessEstimation::CreateThicknessTexture() {
    Fill(m_texture, m_texels, {{0, Red}, {0.25, Yellow}, {0.5, Green}, {0.75, Cyan}, {1, Blue}});
}

void xThicknessEstimation::CreateMinThicknessTexture() {
    constexpr float Transition = 2;
    // The stops are put on the same scale as the coordinates. With a range of 1 to 9 and a minimum
    // of 2, red ends at 0.125 and green begins at 0.375.
    const float size = std::max(m_range[1] - m_range[0], 1e-6f);
    Fill(m_threshold, m_texels,
         {{(m_least - m_range[0]) / size, Red}, {(m_least + Transition - m_range[0]) / size, Green}});
}
