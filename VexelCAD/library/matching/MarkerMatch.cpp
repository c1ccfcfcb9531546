/*
 * Finds small bright bodies in a volume and the rigid move that lays a set of markers on such
 * spots. FindSpots floods connected voxels and keeps the bodies of fitting size. MatchMarkers runs
 * Search on the markers, on their mirror image and with a wider limit, and compares the results to
 * return a match or name a fault. Search starts from triples with equal side lengths, and Settle
 * refines each start with all markers.
 */
#include "VexelCAD/library/matching/MarkerMatch.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/curves/registration/move.h"

namespace ml::matching {

std::vector<Spot> FindSpots(const Voxels& volume, int threshold) {
    constexpr double longest = 7, least = 0.3;  // mm, mm3
    const auto [width, height, depth] = volume.Size;
    const long row = width, slice = long(width) * height;
    std::vector<char> open(volume.Values.size());
    // Marks the bright voxels that no body has taken yet. `Values` has to hold width * height *
    // depth voxels, as the neighbour steps below rely on it.
    for (std::size_t i = 0; i < open.size(); ++i) open[i] = volume.Values[i] >= threshold;
    const double each = volume.Spacing[0] * volume.Spacing[1] * volume.Spacing[2];
    std::vector<Spot> spots;
    std::vector<long> body;
    for (long start = 0; start < long(open.size()); ++start) {
        if (!open[std::size_t(start)]) continue;
        body.assign(1, start);
        open[std::size_t(start)] = 0;
        // The limits start the wrong way round, so that the first voxel sets both.
        std::array<long, 3> low{width, height, depth}, high{};
        vec3d sum;
        double weights = 0, peak = threshold;
        // `body` is also the queue: it grows while the loop runs, which is why it is walked by
        // index.
        for (std::size_t n = 0; n < body.size(); ++n) {
            const long at = body[n];
            // In slices of 10 by 10 voxels, 234 is x 4, y 3, z 2.
            const std::array<long, 3> place{at % row, at % slice / row, at / slice};
            const std::array<long, 3> steps{1, row, slice};
            // The middle of a small body lies between the voxels; those at its rim are only partly filled.
            const double value = volume.Values[std::size_t(at)], weight = value - threshold + 1;
            peak = std::max(peak, value);
            // A voxel right at the threshold still weighs 1, so the sum can't be zero. With a
            // threshold of 1000, values of 1000 and 1002 weigh 1 and 3.
            weights += weight;
            for (std::size_t a = 0; a < 3; ++a) {
                sum[a] += weight * double(place[a]);
                low[a] = std::min(low[a], place[a]);
                high[a] = std::max(high[a], place[a]);
                for (const long way : {-1L, 1L}) {
                    // Without this, a step from the end of a row would land in the next row.
                    if (place[a] + way < 0 || place[a] + way >= volume.Size[a]) continue;
                    char& next = open[std::size_t(at + way * steps[a])];
                    if (next) body.push_back(at + way * steps[a]);
                    // Cleared when queued, not when visited, or several neighbours could add the
                    // same voxel.
                    next = 0;
                }
            }
        }
        // At a spacing of 0.25 mm it takes 20 voxels to reach 0.3 mm3, and a body may be 28 voxels
        // long on each axis.
        bool small = double(body.size()) * each >= least;
        for (std::size_t a = 0; a < 3; ++a) small &= double(high[a] - low[a] + 1) * volume.Spacing[a] <= longest;
        if (!small) continue;
        Spot& spot = spots.emplace_back(Spot{volume.Origin, peak});
        for (std::size_t a = 0; a < 3; ++a) spot.Place[a] += sum[a] / weights * volume.Spacing[a];
    }
    // Stable, so that spots of equal peak keep their order in the volume.
    std::stable_sort(spots.begin(), spots.end(), [](const Spot& a, const Spot& b) { return a.Peak > b.Peak; });
    return spots;
}

namespace {

using Places = std::span<const vec3d>;

vec3d Moved(const Matrix& m, const vec3d& p) {
    return vec3d(registration::MovePoint(m, vec3f(p)));
}

std::optional<Matrix> Fit(const std::vector<vec3f>& from, const std::vector<vec3f>& to,
                          const std::vector<float>& weights) {
    return registration::fit_landmarks(from, to, weights, registration::freedom::rigid);
}

/// What comes to lie on each other, and the move that fits just that. A marker that was bent away, or whose middle a
/// filling beside it hides, pulls less than the others.
MarkerMatch Settle(Places markers, Places spots, Matrix move, double limit) {
    MarkerMatch match;
    // Each round pairs anew by the last move, since a better one can bring other spots within the
    // limit.
    for (int round = 0; round < 3; ++round) {
        std::vector<vec3f> from, to;
        std::vector<float> weights;
        std::vector<char> taken(spots.size());
        for (const vec3d& marker : markers) {
            const vec3d place = Moved(move, marker);
            std::size_t nearest = spots.size();
            double least = limit;
            for (std::size_t i = 0; i < spots.size(); ++i) {
                const double far = distance(place, spots[i]);
                // A spot serves one marker only, and markers choose in their order. One exactly at
                // the limit still counts.
                if (!taken[i] && far <= least) least = far, nearest = i;
            }
            if (nearest == spots.size()) continue;
            taken[nearest] = 1;
            from.emplace_back(marker);
            to.emplace_back(spots[nearest]);
            // A pair that fits exactly weighs 1, one that is 1 mm off 0.37, one that is 3 mm off
            // 0.05.
            weights.push_back(float(std::exp(-least)));
        }
        // Fewer than three pairs don't fix a turn. The empty result has no pairs, so Search drops
        // it.
        if (from.size() < 3) return {};
        const auto better = Fit(from, to, weights);
        if (!better) return {};
        // `move` is replaced here, so the distance below is measured after the fit, and the next
        // round starts from it.
        match = {move = *better, int(from.size()), 0};
        for (std::size_t i = 0; i < from.size(); ++i)
            match.Distance += distance(registration::MovePoint(move, from[i]), to[i]) / double(from.size());
    }
    return match;
}

bool IsBetter(const MarkerMatch& a, const MarkerMatch& b) {
    // Pairs come before closeness: five at 0.6 mm beat four at 0.1 mm.
    return a.Pairs != b.Pairs ? a.Pairs > b.Pairs : a.Distance < b.Distance;
}

/// The best place, and the best that is another one.
std::array<MarkerMatch, 2> Search(Places markers, Places spots, double limit) {
    std::array<MarkerMatch, 2> best;
    // Many triples lead to the same place. Without this test a near copy of the best would count
    // as a second place and make the match look ambiguous.
    const auto sameAs = [&](const MarkerMatch& a, const MarkerMatch& b) {
        return std::all_of(markers.begin(), markers.end(), [&](const vec3d& marker) {
            return distance(Moved(a.Move, marker), Moved(b.Move, marker)) < 2 * limit;
        });
    };
    const auto enter = [&](const MarkerMatch& found) {
        if (found.Pairs < 3) return;
        if (best[0].Pairs == 0 || sameAs(found, best[0])) {
            if (IsBetter(found, best[0])) best[0] = found;
        } else if (IsBetter(found, best[0])) {
            // The former best has to move down before it is overwritten.
            best[1] = best[0];
            best[0] = found;
        } else if (IsBetter(found, best[1])) {
            best[1] = found;
        }
    };
    // Three markers tell a place. Those near each other or on a line tell it badly.
    constexpr double near = 5, flat = 3;
    const std::size_t count = markers.size();
    for (std::size_t a = 0; a < count; ++a) {
        for (std::size_t b = a + 1; b < count; ++b) {
            const vec3d ab = markers[b] - markers[a];
            if (length(ab) < near) continue;
            // `c` runs over all markers, not just those after `b`, because `a` and `b` have to be
            // the ends of the longest side.
            for (std::size_t c = 0; c < count; ++c) {
                const vec3d ac = markers[c] - markers[a];
                const double bc = distance(markers[b], markers[c]);
                if (c == a || c == b || std::max(length(ac), bc) > length(ab)) continue;  // ab is the longest side
                // This is the height of the triangle over its longest side.
                if (length(cross(ab, ac)) / length(ab) < flat) continue;
                for (std::size_t i = 0; i < spots.size(); ++i) {
                    for (std::size_t j = 0; j < spots.size(); ++j) {
                        // Side lengths are compared before anything is fitted, which rules out
                        // most triples cheaply. Both orders of `i` and `j` are tried, as `a` and
                        // `b` come in one order only.
                        if (i == j || std::abs(distance(spots[i], spots[j]) - length(ab)) > limit) continue;
                        for (std::size_t k = 0; k < spots.size(); ++k) {
                            if (k == i || k == j || std::abs(distance(spots[i], spots[k]) - length(ac)) > limit ||
                                std::abs(distance(spots[j], spots[k]) - bc) > limit)
                                continue;
                            const auto move = Fit({vec3f(markers[a]), vec3f(markers[b]), vec3f(markers[c])},
                                                  {vec3f(spots[i]), vec3f(spots[j]), vec3f(spots[k])}, {1, 1, 1});
                            if (move) enter(Settle(markers, spots, *move, limit));
                        }
                    }
                }
            }
        }
    }
    return best;
}

}  // namespace

std::optional<MarkerMatch> MatchMarkers(Places markers, Places spots, MarkerFault& fault) {
    constexpr double limit = 1;  // mm
    // Half of the markers, rounded up, but at least three: 4 need 3, 7 need 4.
    const int enough = std::max(3, int(markers.size() + 1) / 2);
    const auto [best, other] = Search(markers, spots, limit);
    std::vector<vec3d> mirrored(markers.begin(), markers.end());
    // One flipped axis is enough, since any other mirror image differs from this one only by a
    // turn and a shift.
    for (vec3d& marker : mirrored) marker.x *= -1;
    const MarkerMatch turned = Search(mirrored, spots, limit)[0];
    // Markers in one plane fit either way; the move is right then.
    const bool isMirrored =
        turned.Pairs >= enough && (turned.Pairs > best.Pairs || (turned.Pairs == best.Pairs && best.Distance > 0.2 &&
                                                                 turned.Distance < best.Distance / 2));
    // At 3 mm, markers that have shifted against each other pair up again, which tells them from
    // markers that are missing.
    const MarkerMatch wide = Search(markers, spots, 3 * limit)[0];
    if (isMirrored) {
        fault = MarkerFault::Mirrored;
    } else if (wide.Pairs >= enough && wide.Pairs > best.Pairs && wide.Distance > limit) {
        fault = MarkerFault::Apart;
    } else if (best.Pairs < enough) {
        fault = MarkerFault::TooFew;
    } else if (other.Pairs == best.Pairs) {
        // An equal number of pairs elsewhere is enough, even if they fit less closely. `best` has
        // at least three here, so an empty `other` can't tie.
        fault = MarkerFault::Ambiguous;
    } else {
        return best;
    }
    return std::nullopt;
}

}  // namespace ml::matching
