/*
 * Binds points to a closed triangle cage by mean value coordinates, so that they follow when it
 * moves. The constructor gives each bound point a row of weights, one a cage corner; FindWeights
 * fills it by adding up AddTriangle over the cage. TransformControlMesh then places each point at
 * the weighted sum of the moved corners, mixed in by its blend.
 */
#include "VexelCAD/library/deform/xMeanValueMeshDeform.h"

#include <vtkPoints.h>

#include <numbers>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

constexpr double Nothing = 1e-9;

struct seen {
    double distance;
    ml::vec3d direction;
};

/// Adds what one triangle gives to the weights of its corners. True when the point lies on it: then `row` is final.
bool AddTriangle(std::span<const seen> corners, const ml::triangle_ids& ids, std::span<double> row) {
    const seen c[3] = {corners[ids[0]], corners[ids[1]], corners[ids[2]]};
    double angle[3], cosine[3], sine[3], half = 0;
    for (int i = 0; i < 3; ++i) {
        // angle[i] is seen from the point between the two corners other than i. Half the chord
        // between unit vectors is the sine of half the angle; the limit of 1 keeps rounding from
        // making asin give NaN.
        const double chord = ml::distance(c[(i + 1) % 3].direction, c[(i + 2) % 3].direction);
        angle[i] = 2 * std::asin(std::min(1., 0.5 * chord));
        half += angle[i] / 2;
    }
    // From inside the triangle the three angles make a full turn, so half their sum is pi. Each
    // corner then gets twice the area that the point spans with the other two, and what earlier
    // triangles added is wiped out.
    if (std::numbers::pi - half < Nothing) {
        std::fill(row.begin(), row.end(), 0);
        double sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += row[ids[i]] = std::sin(angle[i]) * c[(i + 1) % 3].distance * c[(i + 2) % 3].distance;
        for (const long long id : ids) row[id] /= sum;
        return true;
    }
    const double side = ml::dot(c[0].direction, ml::cross(c[1].direction, c[2].direction));
    // The point is in the triangle's plane but outside it, which adds nothing and would lead to
    // divisions by zero below.
    if (std::abs(side) < Nothing) return false;
    for (int i = 0; i < 3; ++i) {
        const double product = std::sin(angle[(i + 1) % 3]) * std::sin(angle[(i + 2) % 3]);
        cosine[i] = std::clamp(2 * std::sin(half) * std::sin(half - angle[i]) / product - 1, -1., 1.);
        sine[i] = std::copysign(std::sqrt(1 - cosine[i] * cosine[i]), side);
        if (std::abs(sine[i]) < Nothing) return false;
    }
    for (int i = 0; i < 3; ++i) {
        const int next = (i + 1) % 3, last = (i + 2) % 3;
        // With corners at distance 1 along three right-handed axes, each angle is pi/2, each
        // cosine 0 and each sine 1, so each corner gets pi/2.
        row[ids[i]] += (angle[i] - cosine[next] * angle[last] - cosine[last] * angle[next]) /
                       (c[i].distance * std::sin(angle[next]) * sine[last]);
    }
    return false;
}

void FindWeights(const ml::vec3f& point, std::span<const ml::vec3f> cage, std::span<const ml::triangle_ids> triangles,
                 std::span<seen> scratch, std::span<double> row) {
    for (std::size_t j = 0; j < cage.size(); ++j) {
        const ml::vec3d way = ml::vec3d(cage[j]) - ml::vec3d(point);
        const double distance = ml::length(way);
        if (distance < Nothing) {
            // No triangle has been added yet, so the rest of the row is still zero and the point
            // follows this corner alone.
            row[j] = 1;
            return;
        }
        scratch[j] = {distance, way / distance};
    }
    for (const ml::triangle_ids& ids : triangles)
        if (AddTriangle(scratch, ids, row)) return;
    double sum = 0;
    for (const double weight : row) sum += weight;
    if (std::abs(sum) >= Nothing)
        for (double& weight : row) weight /= sum;
}

}  // namespace

xMeanValueMeshDeform::xMeanValueMeshDeform(vtkPoints* model, xPolyData* cage, std::vector<float> blend)
    : m_model(model), m_cage(cage), m_blend(std::move(blend)) {
    const auto points = ml::vtk::range::points(model);
    // An empty blend becomes 1 for each point; one that is too short is filled up with 0, which
    // leaves those points unbound.
    m_blend.resize(points.size(), m_blend.empty() ? 1.f : 0.f);
    for (std::size_t i = 0; i < points.size(); ++i)
        if (m_blend[i] > 0) m_bound.push_back(static_cast<int>(i));
    const auto corners = cage->Points();
    const auto triangles = cage->Triangles();
    m_weights.resize(m_bound.size() * corners.size());
    ml::alg::parallel_blocks(static_cast<long>(m_bound.size()), 16, [&](long begin, long end) {
        std::vector<seen> scratch(corners.size());
        for (long i = begin; i < end; ++i)
            FindWeights(points[m_bound[i]], corners, triangles, scratch,
                        std::span(m_weights).subspan(i * corners.size(), corners.size()));
    });
}

void xMeanValueMeshDeform::TransformControlMesh(std::span<const ml::vec3f> displacements) {
    const auto points = ml::vtk::range::points(m_model);
    const auto corners = m_cage->Points();
    // The corners move first, because the sums below read their new places. There must be a
    // displacement for each of them.
    for (std::size_t j = 0; j < corners.size(); ++j) corners[j] += displacements[j];
    ml::alg::parallel_for(
        static_cast<long>(m_bound.size()),
        [&](long i) {
            const double* row = m_weights.data() + i * corners.size();
            ml::vec3d to;
            for (std::size_t j = 0; j < corners.size(); ++j) to += ml::vec3d(corners[j]) * row[j];
            ml::vec3f& point = points[m_bound[i]];
            const double share = m_blend[m_bound[i]];
            point = ml::vec3f(ml::vec3d(point) * (1 - share) + to * share);
        },
        64);
    m_model->Modified();
    m_cage->PointsModified();
}
