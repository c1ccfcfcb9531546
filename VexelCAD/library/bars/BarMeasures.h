#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// What decides whether a bar holds, in mm and degrees.
namespace bars {

/// An implant that carries the bar.
struct Connection {
    std::vector<ml::vec3f> margin;  ///< of its abutment
    ml::vec3f axis;                 ///< of unit length
};

struct Range {
    float least = 0, most = 0;
};

struct Measures {
    Range angulation;     ///< between the axes of any two implants
    Range span;           ///< from margin to margin of neighbours, seen from above
    Range cantilever;     ///< how far both ends reach beyond the last margins
    Range height, width;  ///< of its cross-sections, without its ends
};

/// `line`: the middle of the bar from end to end. `connections`: in their order along it, two at least. Nothing when
/// the bar doesn't lie along the line.
std::optional<Measures> Measure(xPolyData* bar, const std::vector<ml::vec3f>& line,
                                const std::vector<Connection>& connections, const ml::vec3f& up);

}  // namespace bars
