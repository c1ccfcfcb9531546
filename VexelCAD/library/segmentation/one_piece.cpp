/*
 * Splits the labels into connected pieces, protects the large ones that aren't teeth, and lets the
 * graph library merge what remains double into its surroundings.
 */
#include "VexelCAD/library/segmentation/one_piece.h"

#include <limits>

#include "VexelCAD/library/ml/graph.h"

void MakeTeethOnePiece(ToothLabels& labels, const ml::topology::id_lists& neighbours) {
    constexpr int speck = 100, firstTooth = 11;
    std::vector<int> pieces(labels.size()), own(labels.begin(), labels.end());
    const int count = ml::graph::find_connected_components(std::span(pieces), [&](int id, auto&& push) {
        for (const int other : neighbours[id])
            if (labels[id] == labels[other]) push(other);
    });
    std::vector<int> sizes(count);
    for (const int piece : pieces) ++sizes[piece];
    // The gingiva of cheek and palate, for instance. Each piece keeps a label of its own meanwhile.
    for (std::size_t i = 0; i < own.size(); ++i)
        if (own[i] < firstTooth && sizes[pieces[i]] > speck) own[i] += (pieces[i] + 1) * 256;
    ml::graph::enforce_unique_labels_by_min_merging(own, neighbours, std::numeric_limits<int>::max());
    // Takes the piece's number off again: label 1 in piece 2 became 1 + 3 * 256 = 769, and 769 %
    // 256 is 1.
    for (std::size_t i = 0; i < own.size(); ++i) labels[i] = static_cast<unsigned char>(own[i] % 256);
}
