/*
 * Chooses a turn for each body in a chain by dynamic programming. For each way that a body can
 * stand, the cheapest way of the one before it is remembered, with the cost of the whole chain up
 * to there; the choices are then read back from the last body to the first. Only bodies next to
 * each other in the list are compared.
 */
#include "VexelCAD/library/scanbodies/TurnScanBodies.h"

#include <array>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"

namespace {

using Cost = std::array<std::size_t, 2>;  ///< touching triangles of neighbours, and then of the scan

struct Way {
    teeth::ToothPose pose;
    std::shared_ptr<const ml::rtree::triangles> surface;
    Cost cost{};
    std::size_t before = 0;  ///< the neighbour's way that goes with it
};

std::vector<Way> WaysOf(const TurnableScanBody& body, const ml::rtree::triangles& scan) {
    // A step of 120 degrees gives three ways, at 0, 120 and 240; a step of 0 gives the one as it
    // stands.
    const long count = body.step > 0 ? std::max(1L, std::lround(360 / body.step)) : 1;
    std::vector<Way> ways(static_cast<std::size_t>(count));
    ml::alg::parallel_for(
        count,
        [&](long i) {
            Way& way = ways[i];
            way.pose = body.pose * teeth::Rotation({0, 0, 1}, static_cast<double>(i) * body.step, {});
            way.surface = teeth::PlacedTooth(body.mesh, way.pose)->polygon_tree();
            way.cost[1] = way.surface->close_pairs(scan, 0).size();
        },
        1);
    return ways;
}

}  // namespace

void TurnApart(std::vector<TurnableScanBody>& bodies, xPolyData& scan) {
    std::vector<std::vector<Way>> all;
    for (const TurnableScanBody& body : bodies) {
        std::vector<Way> ways = WaysOf(body, *scan.polygon_tree());
        if (!all.empty())
            ml::alg::parallel_for(
                std::ssize(ways),
                [&](long i) {
                    Way& way = ways[i];
                    // The sum below overwrites `way.cost`, while each `k` needs the body's own
                    // touches with the scan.
                    const Cost own = way.cost;
                    for (std::size_t k = 0; k < all.back().size(); ++k) {
                        const Way& other = all.back()[k];
                        const Cost sum{other.cost[0] + other.surface->close_pairs(*way.surface, 0).size(),
                                       other.cost[1] + own[1]};
                        // Arrays compare by their first number first, so one touch less between
                        // neighbours outweighs any number with the scan. Among equals the earliest
                        // way stays.
                        if (k == 0 || sum < way.cost) way.cost = sum, way.before = k;
                    }
                },
                1);
        all.push_back(std::move(ways));
    }
    if (all.empty()) return;
    std::size_t best = std::ranges::min_element(all.back(), {}, &Way::cost) - all.back().begin();
    // `before` is an index into the ways of the body before, so it is followed only after this
    // body has been written.
    for (std::size_t i = bodies.size(); i-- > 0; best = all[i][best].before) {
        bodies[i].steps = static_cast<int>(best);
        bodies[i].pose = all[i][best].pose;
    }
}
