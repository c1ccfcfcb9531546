#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/rtree.h"

/// Plain surfaces, as the steps of making a crown hand them on.
namespace crowns {

/// Point ids; the last leads back to the first.
using loop = std::vector<int>;

struct sheet {
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;

    sheet() = default;
    explicit sheet(xPolyData* mesh);
    xPolyDataPtr ToMesh() const;

    /// Points of its own for a row of places; returns their ids.
    loop Add(std::span<const ml::vec3f> places);
    std::vector<ml::vec3f> At(const loop& ids) const;
    /// Closes the gap between two loops that run side by side. The band faces the one who sees both run
    /// anticlockwise, `inner` within `outer`.
    void Join(const loop& inner, const loop& outer);
    /// The same for loops whose points belong together one by one.
    void JoinPairs(const loop& inner, const loop& outer);
};

/// The longest border, with the surface on its left; empty for a closed mesh.
loop LongestBorder(const sheet& surface);
int CountBorders(const sheet& surface);
/// The length of the longest border but one; 0 without.
float SecondBorder(const sheet& surface);

/// What is seen of a closed body from outside: without the triangles that it has from its insides.
sheet OutsideOf(const sheet& body, const std::vector<xPolyData*>& insides);

/// Unit vectors, for its points.
std::vector<ml::vec3f> NormalsOf(const sheet& surface);

/// The pieces of a closed curve, to find what is near to it.
ml::rtree::segments ClosedLine(std::span<const ml::vec3f> curve);

/// For the points of a closed curve that runs anticlockwise about z: the level way out of it, which turns evenly.
std::vector<ml::vec3f> Outwards(std::span<const ml::vec3f> curve);

/// A frame with the origin at `middle` and z along a direction.
class upright {
public:
    upright(const ml::vec3f& direction, const ml::vec3d& middle);
    ml::vec3f In(const ml::vec3f& p) const { return ml::vec3f(m_frame.In(p)); }
    ml::vec3f Out(const ml::vec3f& p) const { return m_frame.Out(ml::vec3d(p)); }
    void In(std::span<ml::vec3f> points) const;
    void Out(std::span<ml::vec3f> points) const;

private:
    ml::frame m_frame;
};

}  // namespace crowns
