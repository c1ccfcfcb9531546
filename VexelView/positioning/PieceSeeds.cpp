/*
 * Picks points on a piece of teeth that stand for the root at the site, and others that stand for
 * what is beside it. Everything is measured from the piece's point nearest to the hit: points
 * close to it become foreground, and a ring around the root axis gives the background candidates.
 * The ring is thinned to its lowest layer and sampled evenly, and then the foreground is cut to
 * the same number. The piece must have at least one point.
 */
#include "VexelView/positioning/PieceSeeds.h"

#include <map>

namespace positioning {
namespace {

/// Keeps the lowest layer of the points, seen along an axis: no others within reach are more than 1 mm below them.
class LowerEnvelope {
public:
    explicit LowerEnvelope(double cell) : m_cell(cell) {}

    // The height goes to the grid nodes within one cell of the point. With a cell of 1, (0.2, 0.3)
    // reaches the nodes (0, 0), (1, 0) and (0, 1), but not (1, 1), which is 1.06 away.
    void Add(double x, double y, double height) {
        Visit(x, y, [&](std::pair<int, int> node) {
            const auto [at, fresh] = m_lowest.try_emplace(node, height);
            if (!fresh) at->second = std::min(at->second, height);
        });
    }
    bool Holds(double x, double y, double height) const {
        double lowest = height;
        Visit(x, y, [&](std::pair<int, int> node) {
            if (const auto at = m_lowest.find(node); at != m_lowest.end()) lowest = std::min(lowest, at->second);
        });
        return height - lowest <= 1;
    }

private:
    template <class Body>
    void Visit(double x, double y, Body&& body) const {
        // Unlike a plain cast, floor also rounds down below zero, so -0.3 cells lands in -1.
        const int i = static_cast<int>(std::floor(x / m_cell)), k = static_cast<int>(std::floor(y / m_cell));
        for (int a = i - 1; a <= i + 1; ++a)
            for (int b = k - 1; b <= k + 1; ++b)
                if (std::hypot(x - a * m_cell, y - b * m_cell) <= m_cell) body(std::pair(a, b));
    }

    double m_cell;
    std::map<std::pair<int, int>, double> m_lowest;
};

/// `count` of the points, as far from each other and from `start` as possible.
std::vector<int> SpreadOut(std::span<const ml::vec3f> points, const std::vector<int>& from, const ml::vec3f& start,
                           std::size_t count) {
    if (from.size() <= count) return from;
    std::vector<float> apart;
    for (const int id : from) apart.push_back(ml::distance2(points[id], start));
    std::vector<int> chosen;
    while (chosen.size() < count) {
        const int next = from[std::ranges::max_element(apart) - apart.begin()];
        for (std::size_t i = 0; i < from.size(); ++i) {
            const float d = ml::distance2(points[from[i]], points[next]);
            // `start` decides just the first pick. After that, a point's value is its distance to
            // the nearest chosen one, which is 0 for those already taken.
            apart[i] = chosen.empty() ? d : std::min(apart[i], d);
        }
        chosen.push_back(next);
    }
    return chosen;
}

}  // namespace

PieceSeeds FindSeeds(std::span<const ml::vec3f> piece, const Site& site, const Vec& rayHitPoint, const Vec& distal) {
    const double r = site.crownAverageRadius;
    const Vec heightAxis = ml::normalized(site.rootAxisDir);
    const Vec u = ml::normalized(ml::cross(heightAxis, std::abs(heightAxis.x) > 0.9 ? Vec(0, 1, 0) : Vec(1, 0, 0)));
    const Vec v = ml::cross(heightAxis, u);

    const auto nearest = std::ranges::min_element(
        piece, {}, [hit = ml::vec3f(rayHitPoint)](const ml::vec3f& p) { return ml::distance2(p, hit); });
    const Vec siteSeedPoint(*nearest);
    PieceSeeds seeds;
    std::vector<int> ring;
    LowerEnvelope envelope(r / 8);
    for (int i = 0; i < static_cast<int>(piece.size()); ++i) {
        const Vec to = Vec(piece[i]) - siteSeedPoint;
        const double x = ml::dot(to, u), y = ml::dot(to, v), aside = std::hypot(x, y);
        // With a radius of 4, the foreground lies within 2 of the seed point and the ring 6.4 to 9
        // from the axis. The ring has no limit in height, hence the envelope.
        if (ml::length(to) <= 0.5 * r) {
            seeds.foregroundSeeds.push_back(i);
        } else if (aside >= 1.6 * r && aside <= 2.25 * r && (ml::length2(distal) == 0 || ml::dot(to, distal) > 0)) {
            ring.push_back(i);
            envelope.Add(x, y, ml::dot(to, heightAxis));
        }
    }
    // Needs the whole ring in the envelope, so it can't be merged into the loop above.
    std::erase_if(ring, [&](int i) {
        const Vec to = Vec(piece[i]) - siteSeedPoint;
        return !envelope.Holds(ml::dot(to, u), ml::dot(to, v), ml::dot(to, heightAxis));
    });
    seeds.backgroundSeeds = SpreadOut(piece, ring, *nearest, seeds.foregroundSeeds.size());

    // As many on both sides: the site keeps its outermost ones.
    auto& own = seeds.foregroundSeeds;
    // Nearest first, so the erase drops the innermost: of 40 with 25 beside them, the first 15 go.
    // Without a background, all go.
    std::ranges::stable_sort(own, {}, [&](int i) { return ml::distance2(piece[i], *nearest); });
    own.erase(own.begin(), own.end() - static_cast<long>(std::min(own.size(), seeds.backgroundSeeds.size())));
    return seeds;
}

}  // namespace positioning
