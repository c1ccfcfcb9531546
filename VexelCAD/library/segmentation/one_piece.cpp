#include "VexelCAD/library/segmentation/one_piece.h"

#include <limits>

#include "VexelCAD/library/ml/graph.h"

void MakeTeethOnePiece(ToothLabels& labels, const ml::topology::id_lists& neighbours) {
    constexpr int speck = 100, firstGingiva = 1000;
    std::vector<int> pieces(labels.size()), own(labels.begin(), labels.end());
    const int count = ml::graph::find_connected_components(std::span(pieces), [&](int id, auto&& push) {
        for (const int other : neighbours[id])
            if (labels[id] == labels[other]) push(other);
    });
    std::vector<int> sizes(count);
    for (const int piece : pieces) ++sizes[piece];
    // The gingiva may well be in several pieces, as between teeth and palate. Each keeps a label of its own meanwhile.
    for (std::size_t i = 0; i < own.size(); ++i)
        if (own[i] == 0 && sizes[pieces[i]] > speck) own[i] = firstGingiva + pieces[i];
    ml::graph::enforce_unique_labels_by_min_merging(own, neighbours, std::numeric_limits<int>::max());
    for (std::size_t i = 0; i < own.size(); ++i)
        labels[i] = static_cast<unsigned char>(own[i] >= firstGingiva ? 0 : own[i]);
}
