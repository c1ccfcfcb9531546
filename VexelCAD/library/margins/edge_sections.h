#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "VexelCAD/library/margins/crest_graphs.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::crest {

/// A scan with what walks over it need.
struct scan_surface {
    std::vector<vec3f> points;
    std::vector<triangle_ids> triangles;
    topology::polygon_half_edges beside;
    std::shared_ptr<const rtree::triangles> tree;
    float noise = 0;  ///< standard deviation of the points, in mm
};

/// How far the points of a scan lie beside a smooth surface, as a standard deviation in mm.
float estimate_noise(const surface& scan);

/// Sections through the surface across a line, one at each of its points. They follow the surface as far as it
/// goes, up walls and down grooves, in steps of 0.05 mm.
class edge_sections {
public:
    static constexpr float Step = 0.05f;
    /// With `together` each section is smoothed along the line, over the more of them the noisier the scan and the
    /// fainter the edge: noise goes, while an edge that runs along with the line stays.
    /// An open line doesn't lead from its last point to the first.
    edge_sections(const scan_surface& scan, std::span<const vec3f> line, float reach, bool together,
                  bool closed = true);

    int rows() const { return m_rows; }
    /// From -reach to reach, 0 on the line. Beyond a border of the scan a place is NaN.
    const vec3f& at(int row, int step) const { return m_places[row * (2 * m_half + 1) + step + m_half]; }
    /// By what angle the surface bends away from its outer side there, between the pieces of `window` steps before and
    /// after. NaN near a border.
    float turn(int row, int step, int window) const;
    /// How much more it turns there than beside it: the whole angle at an edge, little on a round back such as the
    /// gum's. Negative in a groove. NaN near a border.
    float corner(int row, int step, int window) const;
    /// The line's direction there.
    const vec3f& along(int row) const { return m_along[row]; }
    /// The mean length of the triangles' sides along the line.
    float spacing() const { return m_spacing; }
    /// Steps of a piece that tells the surface's direction in spite of triangles and noise.
    int window() const;

private:
    void smooth(std::span<const vec3f> line);
    long row_at(long i) const { return m_closed ? (i + m_rows) % m_rows : std::clamp(i, 0L, m_rows - 1L); }
    int m_rows, m_half;
    bool m_closed;
    std::vector<vec3f> m_along, m_places;
    float m_spacing = 0, m_noise;
};

}  // namespace ml::crest
