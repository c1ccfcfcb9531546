#pragma once

#include <vector>

#include "VexelCAD/library/margins/crest_graphs.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::crest {

/// The points of a mesh as ways along one kind of crest see them.
struct crest_ground {
    crest_ground(const surface& mesh, const graphs& found, kind k);

    kind which;
    /// What a step onto each point costs for its length: 1 where the surface is flat, a fraction on crests.
    std::vector<float> costs;
    /// Where the crest passes each point; the point itself away from crests.
    std::vector<vec3f> places;

    /// Crests that are long and sharp enough to be meant: for each place the mesh point there, and the number of its
    /// line.
    rtree::points tree;
    std::vector<int> vertices, line;
    /// The mesh point on the crest that a click means, or -1: a near one, and rather a strong crest than a weak one.
    int snap(const vec3f& to, float reach) const;
    /// The place of a crest that a click means, as a number for `place`, or -1.
    int find(const vec3f& click, float reach) const;
    const vec3f& place(int found) const { return m_candidates[found]; }
    /// The two ends of the line that a click means, or two places far apart on a closed one; empty without a line.
    std::vector<int> ends_of_line(const vec3f& near, float reach) const;

private:
    void add(const surface& mesh, const lines& found, bool sharp);
    std::vector<vec3f> m_candidates;
    std::vector<float> m_strengths;
    int m_lines = 0;
};

}  // namespace ml::crest
