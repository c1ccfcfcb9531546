#pragma once

#include "VexelCAD/library/margins/click_guide.h"
#include "VexelCAD/library/margins/edge_sections.h"

namespace ml::crest {

/// A place that draws a line towards itself. A firm one holds it.
struct pull {
    vec3f to;
    bool firm;
};

/// The closed line along the strongest edge within `reach` mm of the given one, taken as a whole: a weak piece, or
/// noise beside it, doesn't lead it astray.
std::vector<vec3f> find_edge_beside(const scan_surface& scan, std::span<const vec3f> line, std::span<const pull> pulls,
                                    const click_guide& guide, float reach, kind k);

/// The place on an edge that a click from afar means, seen along the unit vector `sight`: beside an edge the eye sees
/// down the wall below it, or the gum. On a surface without edges it is the click itself, or near it.
vec3f find_edge_in_sight(const scan_surface& scan, const vec3f& click, const vec3f& sight, kind k);

/// What the surface shows around a point of a line.
struct edge_place {
    /// Where the surfaces on both sides would meet. On a mesh whose triangles cut the edge off, that is nearer to the
    /// true edge than any of its points.
    vec3f corner;
    float off = 0;        ///< from the line to the edge, in mm on the surface and above it
    float turn = 0;       ///< angle between both surfaces; 0 where no edge was found within 0.2 mm
    float deviation = 0;  ///< by how many mm noise may have moved the corner
};
std::vector<edge_place> find_edge_at(const scan_surface& scan, std::span<const vec3f> line, kind k);

/// How sharp the surface is along a line and beside it, each taken together over a millimetre of the line.
struct edge_strength {
    float here = 0;       ///< angle in radians
    float elsewhere = 0;  ///< of the strongest other edge that runs along within 2 mm
};
std::vector<edge_strength> compare_edges(const scan_surface& scan, std::span<const vec3f> line,
                                         const click_guide& guide, kind k);

}  // namespace ml::crest
