/*
 * Cuts a shell by planes of one frame into a base, two guides and a pin guide, and the jaw into
 * its reduced form. The base comes first, because the place where a pin meets it decides which
 * wall of the platform and the carrier is kept. OnePiece then brings each cut of the shell down to
 * one body or fails, and the first error ends the whole split. MakeInside builds a prism from an
 * arch, on the same frame.
 */
#include "VexelCAD/library/stackedguides/SplitShell.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"

using ml::vec3d;
using ml::vec3f;

namespace stacked {

namespace {

constexpr double All = 1000;

/// Where the first pin meets the body that all of them are to hold.
std::optional<vec3f> MetFirst(xPolyData* body, const ShellParts& parts) {
    std::optional<vec3f> place;
    double nearest = All;
    const auto tree = body->polygon_tree();
    // The nearest hit so far limits the next ray, so a later pin wins only if it has a shorter
    // way. Without pins, or if none hits, the place stays empty.
    for (const auto& [origin, way] : parts.Pins)
        if (const auto hit = tree->first_hit({origin, normalized(way)}, 0, nearest)) {
            nearest = hit.t;
            place = vec3f(hit.point);
        }
    return place;
}

/// Whether the ridge stands between two pieces, so that they are the walls of one shell.
bool AreWalls(xPolyData* piece, xPolyData* kept, xPolyData* jaw) {
    constexpr float Widest = 20;  // mm, of a ridge
    struct Way {
        float length;
        vec3f from, to;
    };
    std::vector<Way> ways;
    const auto other = kept->polygon_tree(), ground = jaw->polygon_tree();
    for (const vec3f& p : piece->Points()) {
        // Each point of the piece is paired with the closest place on the kept wall.
        const auto near = other->closest(p);
        ways.push_back({std::sqrt(near.distance2), p, near.point});
    }
    if (std::ranges::max(ways, {}, &Way::length).length > Widest) return false;
    // Only the nearest fifth is judged, and at least one: 21 of 100 points, 1 of 3. They needn't
    // be sorted, just moved to the front.
    const auto nearest = static_cast<long>(ways.size() / 5 + 1);
    std::ranges::nth_element(ways, ways.begin() + nearest - 1, {}, &Way::length);
    // The ray ends at the kept wall, so that jaw behind it doesn't count.
    const long through = std::count_if(ways.begin(), ways.begin() + nearest, [&](const Way& way) {
        return bool(ground->first_hit({vec3d(way.from), normalized(vec3d(way.to - way.from))}, 0, way.length));
    });
    // Out of 21 ways, 11 have to lead through the jaw.
    return 2 * through > nearest;
}

/// A shell is cut into an outer and an inner wall: the pins' side counts, and else the larger one. What else comes off
/// would be missing in the mouth.
Result<xPolyDataPtr> OnePiece(Result<xPolyDataPtr> body, const std::optional<vec3f>& side, xPolyData* jaw,
                              const std::string& name) {
    constexpr double Crumb = 5;  // mm3
    // An error passes through unchanged, so cuts can be handed in without being checked first.
    if (!body) return body;
    xPolyDataPtr piece = MakePolyData(), rest = MakePolyData();
    if (side)
        xMeshLibrary::ExtractClosestMesh(body->get(), piece.get(), side->data(), rest.get(), false);
    else
        xMeshLibrary::ExtractBiggestMesh(body->get(), piece.get(), rest.get(), false);
    std::vector<xPolyDataPtr> others;
    if (rest->HasPointsPolys()) xMeshLibrary::ExtractMeshes(rest.get(), others, false);
    // A part that is neither a crumb nor the opposite wall means that the piece is broken. The
    // others are left out without a word.
    for (const xPolyDataPtr& other : others)
        if (other->ComputeVolume() > Crumb && !AreWalls(other.get(), piece.get(), jaw))
            return Fail(Failure::Kind::BadInput, name + ": the cutting planes cut it into several pieces.");
    return piece;
}

}  // namespace

Result<GuidePieces> SplitShell(const ShellParts& parts, const GuideLevels& levels, Job& job) {
    const ml::frame& level = levels.Reduction;
    // Takes the inner room out of a cut, or hands the cut on as it is where no room is given or
    // the cut failed.
    const auto without = [&](Result<xPolyDataPtr> body, const std::string& step) -> Result<xPolyDataPtr> {
        if (!body || !parts.Inside) return body;
        return SolidChain(std::move(*body), 1, job).Subtract(step, parts.Inside).Take();
    };
    const auto layer = [&](xPolyData* shell, double low, double high, const std::string& step) {
        return without(KeepBetween(shell, level, low, high, step, job), step);
    };
    GuidePieces pieces;
    pieces.ReducedModel = MakePolyData();
    auto base = layer(parts.BaseShell ? parts.BaseShell : parts.Shell, levels.Base, 0, "Fixation Base");
    if (!base) return tl::unexpected(base.error());
    // Has to come before OnePiece, which takes the base over and needs the place to choose between
    // its walls.
    const auto side = MetFirst(base->get(), parts);
    auto whole = OnePiece(std::move(base), side, parts.Jaw, "Fixation Base");
    if (!whole) return tl::unexpected(whole.error());
    pieces.Base = std::move(*whole);
    // Both guides start at Gap while the base ends at 0. With a gap of 0.15 that much stays open
    // between them.
    for (const auto& [high, name, piece] : {std::tuple(levels.Platform, "Osteotomy Guide", &pieces.Platform),
                                            {levels.Carrier, "Carrier Guide", &pieces.Carrier}}) {
        // Platform and Carrier then stay without a mesh.
        if (parts.BaseShell) break;
        auto one = OnePiece(layer(parts.Shell, levels.Gap, high, name), side, parts.Jaw, name);
        if (!one) return tl::unexpected(one.error());
        *piece = std::move(*one);
    }

    xPolyData* const pinShell = parts.PinShell ? parts.PinShell : parts.Shell;
    // The pin guide is made by taking away what it must not have: the shell below Gap, except for
    // the part in the room. What is left is all above Gap, and beneath it only what lies in that
    // room.
    xPolyDataPtr below = MakeLayer(pinShell, level, -All, levels.Gap);
    const auto outside =
        SolidChain(std::move(below), 1, job).Subtract("Pin Guide", parts.Rest ? parts.Rest : parts.Inside).Take();
    if (!outside) return tl::unexpected(outside.error());
    // No side is given here, so the largest part is kept, wherever the pins are.
    auto pinGuide =
        OnePiece(SolidChain(pinShell, 1, job).Subtract("Pin Guide", outside->get()).Take(), {}, parts.Jaw, "Pin Guide");
    if (!pinGuide) return tl::unexpected(pinGuide.error());
    pieces.PinGuide = std::move(*pinGuide);

    const auto reduced = KeepBetween(parts.Jaw, level, -All, levels.Gap, "Reduced Model", job);
    if (!reduced) return tl::unexpected(reduced.error());
    // Smaller parts of the jaw are dropped, whatever their size.
    xMeshLibrary::ExtractBiggestMesh(reduced->get(), pieces.ReducedModel.get(), nullptr, false);
    return pieces;
}

xPolyDataPtr MakeInside(const std::vector<vec3d>& arch, const GuideLevels& levels, double smaller) {
    constexpr double Backwards = 100;
    constexpr int Steps = 12;
    if (arch.size() < 2) return nullptr;
    const ml::frame& level = levels.Reduction;
    std::vector<vec3d> flat;
    // Drops each place onto the level's plane, so that the prism's walls stand upright on it.
    for (const vec3d& place : arch) flat.push_back(place - level.z * dot(place - level.origin, level.z));
    std::vector<vec3d> line = flat;
    // Two places can't bend. From three on they are joined by a curve, with 12 steps asked for per
    // place, which is made to end at the last place itself.
    if (flat.size() > 2) {
        line = xMeshLibrary::SampleSpline(flat, Steps * static_cast<int>(flat.size()), false, SplineCardinal, true);
        line.push_back(flat.back());
    }
    // Both ends lead away from the front, which lies farthest from the line between them.
    const vec3d chord = normalized(flat.back() - flat.front()), across = cross(level.z, chord);
    double front = 0;
    for (const vec3d& place : line)
        if (const double away = dot(place - flat.front(), across); std::abs(away) > std::abs(front)) front = away;
    // Two places always end here, too: their line is its own chord, so `front` stays 0.
    if (std::abs(front) < 1) return nullptr;  // they stand in a line, which has no inside
    const vec3d back = across * (front > 0 ? -Backwards : Backwards);
    if (smaller > 0) {
        // The directions are taken from an unmoved copy, or each shift would bend the next one. At
        // the ends, the place itself stands in for the missing neighbour.
        const std::vector<vec3d> whole = line;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const vec3d along = whole[std::min(i + 1, line.size() - 1)] - whole[i ? i - 1 : 0];
            // With the chord along x, z up and the front at y = 25, the foremost place moves
            // towards smaller y, away from the front.
            line[i] += normalized(cross(along, level.z)) * (front > 0 ? smaller : -smaller);
        }
    }
    std::vector<vec3f> outline{vec3f(line.front() + back)};
    for (const vec3d& place : line) outline.emplace_back(place);
    outline.emplace_back(line.back() + back);
    return MakePrism(outline, level, -All / 10, All / 10);
}

}  // namespace stacked
