#include "VexelCAD/library/stackedguides/SplitShell.h"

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
    for (const auto& [origin, way] : parts.Pins)
        if (const auto hit = tree->first_hit({origin, normalized(way)}, 0, nearest)) {
            nearest = hit.t;
            place = vec3f(hit.point);
        }
    return place;
}

/// A shell is cut into an outer and an inner part: the pins' side counts, and else the larger one.
Result<xPolyDataPtr> OnePiece(Result<xPolyDataPtr> body, const std::optional<vec3f>& side) {
    if (!body) return body;
    xPolyDataPtr piece = MakePolyData();
    if (side)
        xMeshLibrary::ExtractClosestMesh(body->get(), piece.get(), side->data(), nullptr, false);
    else
        xMeshLibrary::ExtractBiggestMesh(body->get(), piece.get(), nullptr, false);
    return piece;
}

}  // namespace

Result<GuidePieces> SplitShell(const ShellParts& parts, const GuideLevels& levels, Job& job) {
    const ml::frame& level = levels.Reduction;
    const auto without = [&](Result<xPolyDataPtr> body, const std::string& step) -> Result<xPolyDataPtr> {
        if (!body || !parts.Inside) return body;
        return SolidChain(std::move(*body), 1, job).Subtract(step, parts.Inside).Take();
    };
    const auto layer = [&](xPolyData* shell, double low, double high, const std::string& step) {
        return without(KeepBetween(shell, level, low, high, step, job), step);
    };
    GuidePieces pieces;
    auto base = layer(parts.BaseShell ? parts.BaseShell : parts.Shell, levels.Base, 0, "Fixation Base");
    if (!base) return tl::unexpected(base.error());
    const auto side = MetFirst(base->get(), parts);
    const auto keep = [&](Result<xPolyDataPtr> made, xPolyDataPtr& piece) -> Status {
        auto one = OnePiece(std::move(made), side);
        if (!one) return tl::unexpected(one.error());
        piece = std::move(*one);
        return {};
    };
    if (Status kept = keep(std::move(base), pieces.Base); !kept) return tl::unexpected(kept.error());
    if (Status kept = keep(layer(parts.Shell, levels.Gap, levels.Platform, "Osteotomy Guide"), pieces.Platform); !kept)
        return tl::unexpected(kept.error());
    if (Status kept = keep(layer(parts.Shell, levels.Gap, levels.Carrier, "Carrier Guide"), pieces.Carrier); !kept)
        return tl::unexpected(kept.error());

    xPolyDataPtr below = MakeLayer(parts.Shell, level, -All, levels.Gap), shell = MakePolyData();
    shell->ShallowCopy(parts.Shell);
    const auto outside =
        SolidChain(std::move(below), 1, job).Subtract("Pin Guide", parts.Rest ? parts.Rest : parts.Inside).Take();
    if (!outside) return tl::unexpected(outside.error());
    auto pinGuide = OnePiece(SolidChain(std::move(shell), 1, job).Subtract("Pin Guide", outside->get()).Take(), {});
    if (!pinGuide) return tl::unexpected(pinGuide.error());
    pieces.PinGuide = std::move(*pinGuide);

    auto reduced = OnePiece(KeepBetween(parts.Jaw, level, -All, levels.Gap, "Reduced Model", job), {});
    if (!reduced) return tl::unexpected(reduced.error());
    pieces.ReducedModel = std::move(*reduced);
    return pieces;
}

xPolyDataPtr MakeInside(const std::vector<vec3d>& arch, const GuideLevels& levels, double smaller) {
    constexpr double Backwards = 100;
    constexpr int Steps = 12;
    if (arch.size() < 2) return nullptr;
    const ml::frame& level = levels.Reduction;
    std::vector<vec3d> flat;
    for (const vec3d& place : arch) flat.push_back(place - level.z * dot(place - level.origin, level.z));
    std::vector<vec3d> line = flat;
    if (flat.size() > 2) {
        line = xMeshLibrary::SampleSpline(flat, Steps * static_cast<int>(flat.size()), false, SplineCardinal, true);
        line.push_back(flat.back());
    }
    // Both ends lead away from the front, which lies farthest from the line between them.
    const vec3d chord = normalized(flat.back() - flat.front()), across = cross(level.z, chord);
    double front = 0;
    for (const vec3d& place : line)
        if (const double away = dot(place - flat.front(), across); std::abs(away) > std::abs(front)) front = away;
    if (std::abs(front) < 1) return nullptr;  // they stand in a line, which has no inside
    const vec3d back = across * (front > 0 ? -Backwards : Backwards);
    if (smaller > 0) {
        const std::vector<vec3d> whole = line;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const vec3d along = whole[std::min(i + 1, line.size() - 1)] - whole[i ? i - 1 : 0];
            line[i] += normalized(cross(along, level.z)) * (front > 0 ? smaller : -smaller);
        }
    }
    std::vector<vec3f> outline{vec3f(line.front() + back)};
    for (const vec3d& place : line) outline.emplace_back(place);
    outline.emplace_back(line.back() + back);
    return MakePrism(outline, level, -All / 10, All / 10);
}

}  // namespace stacked
