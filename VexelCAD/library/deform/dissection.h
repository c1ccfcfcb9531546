#pragma once

#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace ml::graph {

/// A part of a graph in an order that keeps elimination cheap: its own elements come after those of both children,
/// which aren't connected with each other.
struct dissection_part {
    int begin, end;  ///< its elements' places in the order
    int left = -1, right = -1;
    int first;  ///< where the places of its whole subtree begin
};

struct dissection {
    std::vector<int> order;              ///< the element at each place
    std::vector<dissection_part> parts;  ///< children before parents; the last is the root
};

/// Cuts a graph, given by what is next to each element, into parts of at most `smallest` elements and what separates
/// them.
dissection dissect(const topology::id_lists& adjacent, int smallest);

}  // namespace ml::graph
