#include "VexelCAD/library/waxups/PartWaxup.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/teeth/ToothText.h"

using ml::vec3d;
using ml::vec3f;

namespace waxups {

namespace {

constexpr double Crumb = 0.05;                      ///< share of the area below which a piece is dirt
constexpr double LargestHole = 2;                   ///< across; what a larger one lacks can't be guessed
constexpr double Slice = 0.15;                      ///< half of what two parts have in common
constexpr double Side = 9, High = 20, Beyond = 15;  ///< of a tooth, generously

Status Refuse(const Site& site, const std::string& why) {
    return Fail(Failure::Kind::BadInput, "Tooth " + ToothText(site.tooth).toStdString() + ": " + why);
}

std::string Millimetres(double length) {
    return std::to_string(static_cast<int>(std::ceil(length))) + " mm";
}

vec3d Middle(std::span<const vec3f> points) {
    vec3d sum;
    for (const vec3f& p : points) sum += vec3d(p);
    return sum / static_cast<double>(std::max<std::size_t>(points.size(), 1));
}

/// A site and where it is.
struct place {
    const Site* site;
    vec3d at, up;
    int piece = -1;
};

std::vector<xPolyDataPtr> Pieces(xPolyData* scan) {
    xPolyDataPtr clean = MakePolyData();
    xMeshLibrary::CopyMesh(scan, clean.get(), false, false);
    ml::vtk::poly::merge_points(clean.get(), clean.get(), false);
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(clean.get(), pieces, false);
    const double all = clean->ComputeArea();
    std::erase_if(pieces, [&](const xPolyDataPtr& piece) { return piece->ComputeArea() < Crumb * all; });
    return pieces;
}

/// The piece that ends nearest to the margin. It may not end far above.
Status FindCrown(place& tooth, const std::vector<xPolyDataPtr>& pieces) {
    double nearest = 1e9;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const auto tree = pieces[i]->polygon_tree();
        double worst = 0;
        for (const vec3f& p : tooth.site->margin)  // what the wax covers may be narrower
            if (!tree->first_hit({vec3d(p), tooth.up}, 0, High))
                worst = std::max(worst, std::sqrt(static_cast<double>(tree->closest(p).distance2)));
        if (worst < nearest) nearest = worst, tooth.piece = static_cast<int>(i);
    }
    if (nearest <= tooth.site->reach) return {};
    return Refuse(*tooth.site, "The waxup doesn't reach its margin: it ends up to " + Millimetres(nearest) +
                                   " away. Scan all of it.");
}

/// Where a pontic would stand in a row with the prepared teeth, between two of them or beyond the last one, and along
/// the row. Nothing when there are too few to tell.
std::optional<std::pair<vec3d, vec3d>> FindInRow(const std::vector<place>& places, std::size_t i) {
    constexpr double Width = 8;  // of a tooth at the end of the row
    std::vector<std::size_t> prepared;
    for (std::size_t k = 0; k < places.size(); ++k)
        if (!places[k].site->margin.empty()) prepared.push_back(k);
    if (prepared.size() < 2) return {};
    const auto after = std::ranges::upper_bound(prepared, i);
    if (after != prepared.begin() && after != prepared.end()) {
        const std::size_t first = *(after - 1);
        const double part = static_cast<double>(i - first) / static_cast<double>(*after - first);
        return {{places[first].at * (1 - part) + places[*after].at * part, places[*after].at - places[first].at}};
    }
    const bool before = after == prepared.begin();
    const std::size_t last = before ? prepared[0] : prepared.back(),
                      next = before ? prepared[1] : prepared[prepared.size() - 2];
    const double away = static_cast<double>(before ? last - i : i - last);
    const vec3d way = ml::normalized(places[last].at - places[next].at);
    return {{places[last].at + way * (Width * away), way}};
}

/// Where the arch bends they stand out of the row.
Status FindPontic(std::vector<place>& places, std::size_t i, const std::vector<xPolyDataPtr>& pieces) {
    place& pontic = places[i];
    const auto found = FindInRow(places, i);
    if (!found) return Refuse(*pontic.site, "A pontic needs a prepared tooth on each side.");
    const auto& [start, way] = *found;
    const vec3d across = ml::normalized(cross(pontic.up, way));
    std::size_t most = 0;
    for (std::size_t k = 0; k < pieces.size(); ++k) {
        const auto tree = pieces[k]->polygon_tree();
        vec3d sum;
        std::size_t hits = 0;
        for (double aside = -Side; aside <= Side; aside += 0.5) {
            const vec3d at = start + across * aside;
            if (!tree->first_hit({at - pontic.up * Side, pontic.up}, 0, High)) continue;
            sum += at;
            ++hits;
        }
        if (hits <= most) continue;
        most = hits;
        pontic.at = sum / static_cast<double>(hits);
        pontic.piece = static_cast<int>(k);
    }
    return most > 0 ? Status() : Refuse(*pontic.site, "The waxup doesn't cover this place.");
}

/// Whether the piece ends there because it was scanned on its model: towards the gum, in its lower half.
bool IsBelow(std::span<const vec3f> rim, const vec3d& middle, xPolyData* piece, const vec3d& up) {
    vec3d across;
    for (std::size_t i = 0; i < rim.size(); ++i)
        across += cross(vec3d(rim[i]) - middle, vec3d(rim[(i + 1) % rim.size()]) - middle);
    constexpr double Level = 0.7;
    return std::abs(dot(across, up)) > Level * length(across) && dot(middle - vec3d(piece->GetPointsCenter()), up) < 0;
}

/// Closes what a scanner misses. `own`: the places that the piece covers. What was hidden from below is drawn taut from
/// rim to rim: crowns are opened there again, and pontics end at the gum.
Status Close(xPolyData* piece, const std::vector<const place*>& own, Job& job) {
    std::vector<xPolyDataPtr> rims;
    xMeshLibrary::BoundaryEdges(piece, rims);
    for (const xPolyDataPtr& rim : rims) {
        const vec3d middle = Middle(rim->Points());
        double across = 0;
        for (const vec3f& p : rim->Points()) across = std::max(across, 2 * ml::distance(vec3d(p), middle));
        if (across <= LargestHole) continue;
        const place& near =
            **std::ranges::min_element(own, {}, [&](const place* one) { return ml::distance(one->at, middle); });
        // The opening for a single tooth lies at its margin.
        if (own.size() > 1 ? !IsBelow(rim->Points(), middle, piece, near.up) : dot(middle - near.at, near.up) > 1)
            return Refuse(*near.site, "The scan of the waxup has a hole of " + Millimetres(across) +
                                          " here. Close it, or scan the waxup again.");
    }
    if (rims.empty()) return {};
    const Status filled = xMeshLibrary::FillAllHoles(piece, {.taut = true}, job);
    if (job.IsCancelled()) return Cancelled();
    if (filled && xMeshLibrary::IsMeshClosed(piece)) return {};
    return Refuse(*own.front()->site, "The waxup can't be closed. Mend its scan first.");
}

/// An upright cut across the arch.
struct cut {
    vec3d at, along;
};

/// What lies between two cuts, as far to the sides as a tooth goes.
xPolyDataPtr Between(const cut& from, const cut& to, const vec3d& up) {
    std::array<vec3f, 8> corners;
    auto corner = corners.begin();
    for (const cut& end : {from, to}) {
        const vec3d side = ml::normalized(cross(up, end.along));
        for (const auto& [a, b] : {std::pair(-1., -1.), {1., -1.}, {1., 1.}, {-1., 1.}})
            *corner++ = vec3f(end.at + side * (a * Side) + up * (b * High));
    }
    return MakeBlock(corners);
}

Result<xPolyDataPtr> Common(xPolyData* piece, xPolyData* block, Job& job) {
    xPolyDataPtr part = MakePolyData();
    xMeshLibrary::CopyMesh(piece, part.get(), false, false);
    if (const Status done = xMeshLibrary::Combine(part.get(), block, BooleanIntersection, job); !done)
        return tl::unexpected(done.error());
    return part;
}

/// Where the wax between two places is thinnest.
Result<cut> FindThinnest(xPolyData* piece, const place& from, const place& to, const vec3d& up, Job& job) {
    const vec3d way = to.at - from.at, along = ml::normalized(way - up * dot(way, up));
    const auto joint = Common(piece, Between({from.at, along}, {to.at, along}, up).get(), job);
    if (!joint) return tl::unexpected(joint.error());
    cut best{from.at + way / 2., along};
    double least = 1e9;
    for (double part = 0.25; part <= 0.75; part += 0.02) {
        const vec3d at = from.at + way * part;
        const double area = bridges::SectionArea(joint->get(), at, along);
        if (area < least) least = area, best.at = at;
    }
    return best;
}

/// A part for each place in the piece, which stand in their order.
Result<std::vector<xPolyDataPtr>> Divide(xPolyDataPtr piece, const std::vector<const place*>& row, Job& job) {
    std::vector<xPolyDataPtr> parts;
    if (row.size() == 1) {
        parts.push_back(std::move(piece));
        return parts;
    }
    vec3d up;
    for (const place* one : row) up += one->up;
    up = ml::normalized(up);
    std::vector<cut> cuts;
    for (std::size_t i = 1; i < row.size(); ++i) {
        const auto thinnest = FindThinnest(piece.get(), *row[i - 1], *row[i], up, job);
        if (!thinnest) return tl::unexpected(thinnest.error());
        cuts.push_back(*thinnest);
    }
    cuts.insert(cuts.begin(), {row.front()->at - cuts.front().along * Beyond, cuts.front().along});
    cuts.push_back({row.back()->at + cuts.back().along * Beyond, cuts.back().along});
    for (std::size_t i = 0; i < row.size(); ++i) {
        cut from = cuts[i], to = cuts[i + 1];
        from.at -= from.along * Slice;
        to.at += to.along * Slice;
        auto part = Common(piece.get(), Between(from, to, up).get(), job);
        if (!part) return tl::unexpected(part.error());
        xMeshLibrary::ExtractBiggestMesh(part->get(), part->get(), nullptr, false);
        if (!xMeshLibrary::IsMeshClosed(part->get()))
            return tl::unexpected(Refuse(*row[i]->site, "The waxup can't be parted from its neighbours.").error());
        parts.push_back(std::move(*part));
    }
    return parts;
}

/// Wax that goes on to teeth which nobody has chosen would become part of this one.
Status HoldOneTooth(xPolyData& part, const place& tooth) {
    constexpr double Widest = 11;  // mm, from the middle of a molar, with room to spare
    for (const vec3f& p : part.Points()) {
        const vec3d way = vec3d(p) - tooth.at;
        if (length(way - tooth.up * dot(way, tooth.up)) > Widest)
            return Refuse(*tooth.site, "The waxup goes on to a tooth beside it. Choose that one, too.");
    }
    return {};
}

}  // namespace

Result<std::vector<xPolyDataPtr>> PartWaxup(xPolyData* scan, std::span<const Site> sites, Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::NotFound, "There is no scan of a waxup.");
    std::vector<xPolyDataPtr> pieces = Pieces(scan);
    std::vector<place> places;
    for (const Site& site : sites)
        places.push_back({&site, Middle(site.margin), ml::normalized(vec3d(site.direction))});
    for (place& one : places)
        if (!one.site->margin.empty())
            if (const Status found = FindCrown(one, pieces); !found) return tl::unexpected(found.error());
    for (std::size_t i = 0; i < places.size(); ++i)
        if (places[i].site->margin.empty())
            if (const Status found = FindPontic(places, i, pieces); !found) return tl::unexpected(found.error());

    std::vector<xPolyDataPtr> parts(sites.size());
    for (std::size_t k = 0; k < pieces.size(); ++k) {
        std::vector<const place*> own;
        for (const place& one : places)
            if (one.piece == static_cast<int>(k)) own.push_back(&one);
        if (own.empty()) continue;
        if (job.IsCancelled()) return Cancelled();
        if (const Status closed = Close(pieces[k].get(), own, job); !closed) return tl::unexpected(closed.error());
        FaceOutwards(*pieces[k]);
        auto divided = Divide(std::move(pieces[k]), own, job);
        if (!divided) return divided;
        for (std::size_t i = 0; i < own.size(); ++i) {
            if (const Status fits = HoldOneTooth(*(*divided)[i], *own[i]); !fits) return tl::unexpected(fits.error());
            parts[own[i]->site - sites.data()] = std::move((*divided)[i]);
        }
    }
    return parts;
}

}  // namespace waxups
