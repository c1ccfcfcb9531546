#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::crest {

/// Where the clicks say that a closed line runs, and how surely: near a click as well as a hand can aim, between two of
/// them the less the farther they are apart. Fewer than three say nothing.
class click_guide {
public:
    /// In their order around the tooth.
    explicit click_guide(std::span<const vec3f> clicks);

    /// What it says in one section across the line.
    struct place {
        vec3f middle;
        float width2;
        /// What it costs to lie there, in radians of an edge.
        float cost(const vec3f& at) const;
    };
    /// Nothing where it doesn't pass within 3 mm.
    std::optional<place> at(const vec3f& middle, const vec3f& along) const;

private:
    std::vector<vec3f> m_clicks, m_curve;
};

}  // namespace ml::crest
