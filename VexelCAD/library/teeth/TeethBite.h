#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/TeethRow.h"

namespace teeth {

/// How the teeth of both jaws meet. Made once for a setup, whose teeth keep their order in the list.
class TeethBite {
public:
    /// `meshes`: the teeth where they stand now.
    TeethBite(std::span<const RowTooth> teeth, std::span<const PlacedMesh> meshes);

    /// Moves the teeth of one jaw up or down until each touches the other jaw without cutting into it. Those without
    /// an antagonist stay with their row. Neighbours stay in contact.
    void Close(std::span<RowTooth> teeth, bool upperMoves) const;
    /// Moves and tilts one jaw's row as a whole until it rests on the other jaw, as a denture does. Single teeth then
    /// settle only a little, so that no steps come between them.
    void CloseRow(std::span<RowTooth> teeth, bool upperMoves) const;
    /// How far a tooth can go in a direction until it touches one of the other jaw; below 0 when it has to go back.
    double FreeWay(std::span<const RowTooth> teeth, std::size_t moved, const ml::vec3d& way) const;

private:
    void Settle(std::span<RowTooth> teeth, bool upperMoves, double most) const;

    struct Body {
        std::vector<ml::vec3f> points;  ///< of the chewing half, in the tooth's frame
        std::shared_ptr<const ml::rtree::triangles> surface;
    };
    std::vector<Body> m_bodies;
};

}  // namespace teeth
