/*
 * Sweeps a closed outline around the upright axis into a closed mesh. Every outline point that
 * differs from the one before becomes a round of 120 points, or a single point on the axis, and
 * neighbouring rounds are joined by triangles, the last one with the first. AddArc helps callers
 * to put roundings into such outlines.
 */
#include "VexelCAD/library/bars/Revolve.h"

#include <numbers>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/SignedVolume.h"

using ml::vec3f;

namespace bars {

xPolyDataPtr Revolve(const Outline& outline, const ml::frame& place) {
    constexpr long long Around = 120;
    constexpr double Same = 1e-5;
    struct Round {
        long long first;
        bool isTip;  ///< on the axis
        long long At(long long i) const { return isTip ? first : first + i % Around; }
    };
    std::vector<vec3f> points;
    std::vector<Round> rounds;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto& [radius, height] = outline[i];
        // The first point is compared with the last one, so an outline that repeats its start is
        // fine too.
        const ml::plane::point& last = outline[(i + outline.size() - 1) % outline.size()];
        if (std::hypot(radius - last[0], height - last[1]) < Same) continue;
        const bool isTip = radius < Same;
        rounds.push_back({static_cast<long long>(points.size()), isTip});
        for (long long k = 0; k < (isTip ? 1 : Around); ++k) {
            const double angle = 2 * std::numbers::pi * static_cast<double>(k) / Around;
            points.push_back(place.Out({radius * std::cos(angle), radius * std::sin(angle), height}));
        }
    }
    std::vector<ml::triangle_ids> triangles;
    for (std::size_t i = 0; i < rounds.size(); ++i) {
        const Round &low = rounds[i], &high = rounds[(i + 1) % rounds.size()];
        for (long long k = 0; k < Around; ++k) {
            // Two triangles fill each field between two rounds; at a tip one of them would have no
            // area and is left out, and between two tips both are.
            if (!low.isTip) triangles.push_back({low.At(k), low.At(k + 1), high.At(k + 1)});
            if (!high.isTip) triangles.push_back({low.At(k), high.At(k + 1), high.At(k)});
        }
    }
    xPolyDataPtr body = MakeMesh(points, triangles);
    // The outline may run either way round, so the facing is settled only here.
    FaceOutwards(*body);
    return body;
}

void AddArc(Outline& outline, const ml::plane::point& middle, double radius, double from, double to) {
    constexpr int Steps = 8;
    // Starts at 1, because the caller's outline already has the arc's first point.
    for (int i = 1; i <= Steps; ++i) {
        const double angle = from + (to - from) * i / Steps;
        outline.push_back({middle[0] + radius * std::cos(angle), middle[1] + radius * std::sin(angle)});
    }
}

}  // namespace bars
