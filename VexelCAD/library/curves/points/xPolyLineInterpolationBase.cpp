/*
 * Turns a chain of points into a curve with one parameter. The constructor copies the points and
 * stores, for each but the first, the length or angle up to it as a share of the total. Evaluate
 * finds the piece around a parameter by binary search in these shares and goes linearly between
 * its two ends.
 */
#include "VexelCAD/library/curves/points/xPolyLineInterpolationBase.h"

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/views.h"

using ml::vec3f;

xPolyLineInterpolationBase::xPolyLineInterpolationBase(vtkPoints* points, bool angular, const float* axis,
                                                       const float* center) {
    const auto all = ml::vtk::range::points(points);
    m_points.assign(all.begin(), all.end());
    if (m_points.size() < 2) return;
    m_locations.resize(m_points.size() - 1);
    vec3f middle;
    if (center)
        middle = vec3f(center);
    else
        xMeshLibrary::PointsCenter(points, middle.data());
    const auto outward = [&](const vec3f& p) {
        const vec3f up(axis), d = p - middle;
        return normalized(d - up * dot(d, up));
    };
    double total = 0;
    for (std::size_t i = 1; i < m_points.size(); ++i) {
        const vec3f &from = m_points[i - 1], &to = m_points[i];
        total += angular && axis ? xMathLibrary::AngleBetweenVectors(outward(from).data(), outward(to).data())
                                 : distance(from, to);
        m_locations[i - 1] = static_cast<float>(total);
    }
    // Where nothing tells the points apart, they are spread evenly.
    for (std::size_t i = 0; i < m_locations.size(); ++i)
        m_locations[i] = total > 0 ? static_cast<float>(m_locations[i] / total)
                                   : static_cast<float>(i + 1) / static_cast<float>(m_locations.size());
    // Rounding could leave the last share just below 1, and a parameter between the two would then
    // count as beyond the end.
    m_locations.back() = 1;
}

void xPolyLineInterpolationBase::Evaluate(float t, float* point, float* tangent) const {
    if (m_points.empty()) return;
    const long last = static_cast<long>(m_points.size()) - 1;
    if (last == 0 && t != 0 && t != 1) return;
    long piece = 0;
    vec3f p = t == 0 ? m_points.front() : m_points.back();
    if (t == 1) {
        piece = std::max(0L, last - 1);
    } else if (t != 0) {
        // The first share not below t ends the piece. Pieces of length 3 and 1 give the shares
        // 0.75 and 1, so t = 0.9 falls in piece 1 with s = 0.15 / 0.25 = 0.6. A negative t gets
        // piece 0 and a negative s.
        piece = std::lower_bound(m_locations.begin(), m_locations.end(), t) - m_locations.begin();
        if (piece == last || t != t) return;
        const float from = piece > 0 ? m_locations[piece - 1] : 0, to = m_locations[piece];
        const float s = to > from ? (t - from) / (to - from) : 0;
        p = m_points[piece] + (m_points[piece + 1] - m_points[piece]) * s;
    }
    std::copy_n(p.data(), 3, point);
    if (tangent && last > 0) std::copy_n(normalized(m_points[piece + 1] - m_points[piece]).data(), 3, tangent);
}

// The index must be below the number of points; it isn't checked.
void xPolyLineInterpolationBase::Evaluate(long long index, float& t) const {
    t = index == 0 ? 0 : m_locations[index - 1];
}
