/*
 * Turns a whole tooth, given as a crown mesh, the closed line of its neck and a direction, into
 * the shape its crown will sit on, and cuts or clears meshes along such a line. PrepareTooth trims
 * the crown with AboveNeck, has a post made from that and lets Cover widen it before it becomes a
 * surface; RootIn leads such a mesh down into a model. CoverNeck and GroundUnder build their
 * surfaces from the same even ring that PrepareTooth starts with, and CutAtNeck subtracts what
 * GroundUnder returns. No state is kept between calls, and failures come back through Result.
 */
#include "VexelCAD/library/thimbles/Preparation.h"

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/bottoms/FindLeast.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/segmentation/ExtractCrown.h"

namespace thimbles {

using ml::vec3d;
using ml::vec3f;

namespace {

/// The neck as a smooth ring, anticlockwise as seen from outside.
abutments::Ring EvenRing(std::span<const vec3f> neck, const vec3f& direction) {
    // The step is a fortieth of the closed length, so a neck of 30 mm is resampled every 0.75 mm,
    // and the smoothing acts alike on small and large teeth.
    constexpr float Controls = 40;
    constexpr int Smoothed = 3;
    abutments::Ring ring =
        ml::crest::smooth_closed(ml::crest::resample_closed(neck, ml::crest::closed_length(neck) / Controls), Smoothed);
    const vec3f middle(ml::crest::middle_of(ring));
    // The cross products of successive spokes add up to twice the enclosed area, with the sign of
    // the turn about the direction. A negative sum means clockwise.
    float turn = 0;
    for (std::size_t i = 0; i < ring.size(); ++i)
        turn += dot(cross(ring[i] - middle, ring[(i + 1) % ring.size()] - middle), direction);
    if (turn < 0) std::ranges::reverse(ring);
    return abutments::Sample(ring);
}

/// Pushes the post out where the wall over what it sits on needs that.
void Cover(abutments::Rings& post, const abutments::Ring& margin, const vec3f& direction, const Core& core) {
    const abutments::Frame frame(abutments::Middle(margin), direction);
    const auto tree = core.seat->polygon_tree();
    const float wall = core.wall + 0.02f;  // its triangles are flat
    // Heights count from the middle of the margin, and both limits start at 0, so low is at most 0
    // and high at least 0. All pushing goes along rays from the axis at the lowest height.
    double low = 0, high = 0;
    for (const vec3f& p : margin) low = std::min(low, frame.In(p).z), high = std::max(high, frame.In(p).z);
    const vec3d from(frame.Out({0, 0, low}));
    // How much farther out along its ray a point has to be. The search starts at the point or at
    // the last hit, whichever is farther, and goes on while the seat is nearer than the wall. With
    // a wall of 0.52, a point at 3 and a last hit at 3.2 square to the ray, one step leads to
    // 3.73, which is clear, and the lack is 0.73.
    const auto lackOf = [&](const vec3f& p) {
        constexpr double Far = 20, Step = 0.01;
        const vec3d way = ml::normalized(vec3d(p) - from);
        const auto hits = tree->hits({from, way}, 0, Far);
        // Beside the top the way passes what is covered, and the wall has to go on there. The shoulder keeps its shape.
        if (hits.empty() && frame.In(p).z < high + wall) return 0.;
        const double before = distance(vec3d(p), from);
        double reach = std::max(before, hits.empty() ? 0 : hits.back().t);
        // Where the surface runs along the ray the distance grows slowly. Step keeps the search
        // moving, and the count ends it.
        for (int step = 0; step < 20; ++step) {
            const auto near = tree->closest(vec3f(from + way * reach), wall * wall);
            if (!near) break;
            reach += wall - std::sqrt(near.distance2) + Step;
        }
        return reach - before;
    };
    // Points are remembered by address, so no ring of the post may be resized from here on.
    std::set<const vec3f*> pushed;
    const auto push = [&](vec3f& p, double by) {
        if (by <= 0) return;
        p += vec3f(ml::normalized(vec3d(p) - from) * by);
        pushed.insert(&p);
    };
    for (abutments::Ring& ring : post)
        for (vec3f& p : ring) push(p, lackOf(p));
    // Between its points, too.
    constexpr int Passes = 4;
    constexpr double Seen = 0.02;
    bool isCovered = false;
    // A lack at the middle of a quad moves all four of its corners, which changes the quads beside
    // it, hence the repeated passes. They end early once a pass finds nothing to push.
    for (int pass = 0; pass < Passes && !isCovered; ++pass) {
        isCovered = true;
        for (std::size_t row = 0; row + 1 < post.size(); ++row)
            for (std::size_t i = 0; i < post[row].size(); ++i) {
                const std::size_t next = (i + 1) % post[row].size();
                const std::array corners{&post[row][i], &post[row][next], &post[row + 1][i], &post[row + 1][next]};
                const double lack = lackOf((*corners[0] + *corners[1] + *corners[2] + *corners[3]) / 4.f);
                if (lack < Seen) continue;
                isCovered = false;
                for (vec3f* const corner : corners) push(*corner, lack);
            }
    }
    // What it sits on may lean. The wall below is as wide then, or the crown wouldn't come off.
    for (std::size_t i = 0; i < margin.size(); ++i) {
        constexpr double Ledge = 0.1;
        const vec3d edge = frame.In(margin[i]);
        // Goes from the last row to the first and carries the widest pushed radius along, capped
        // at the margin's less 0.1. With a pushed point at 3.4 and the margin at 3.2, a lower
        // point at 2.8 moves out to 3.1 at its own height, while the pushed one stays. Every ring
        // needs a point for each index of the margin.
        double widest = 0;
        for (std::size_t row = post.size(); row-- > 0;) {
            vec3f& p = post[row][i];
            vec3d own = frame.In(p);
            const double wide = std::hypot(own.x, own.y);
            if (pushed.count(&p)) widest = std::max(widest, std::min(wide, std::hypot(edge.x, edge.y) - Ledge));
            if (wide >= widest || wide == 0) continue;
            own.x *= widest / wide, own.y *= widest / wide;
            p = frame.Out(own);
        }
    }
}

/// From their rims to their middles, for one tooth on average. A bridge has several.
vec3d OutOfGum(xPolyData* teeth) {
    // Each piece counts by its area, so small scraps hardly turn the result. A piece without a rim
    // has no foot to measure from and is left out.
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(teeth, pieces, false);
    vec3d out;
    double whole = 0;
    for (const xPolyDataPtr& piece : pieces) {
        std::vector<std::pair<int, int>> rim;
        xMeshLibrary::BoundaryEdges(piece.get(), rim);
        vec3d foot;
        for (const auto& [a, b] : rim) foot += vec3d(piece->Points()[a]) / static_cast<double>(rim.size());
        const double area = piece->ComputeArea();
        if (!rim.empty()) out += (vec3d(piece->GetPointsCenter()) - foot) * area, whole += area;
    }
    return whole > 0 ? out / whole : out;
}

}  // namespace

constexpr float Spread = 0.2f;  // of the first smoothing, in mm; that of others grows with the root of their number

// Four smoothings give 0.4 mm, nine give 0.6 mm.
float RoundnessOf(int smoothings) {
    return Spread * std::sqrt(static_cast<float>(smoothings));
}

// Rounds to the nearest number, so 0.4 leads back to 4, while 0.5 comes to 6.25 and gives 6.
int SmoothingsOf(float roundness) {
    return static_cast<int>(std::lround(roundness * roundness / (Spread * Spread)));
}

Result<vec3f> FindDirection(xPolyData* teeth, const vec3f& start, Job& job) {
    if (!teeth || !teeth->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no tooth to be prepared.");
    const auto points = teeth->Points();
    constexpr double Usual = 2.5;  // mm; the lower a crown, the less its middle tells
    // The start direction weighs as much as 2.5 mm of crown: if the middle lies 5 mm over the rim,
    // the teeth count twice as much. Normalizing it first keeps the caller's length out of that
    // ratio.
    const vec3d axis = ml::normalized(ml::normalized(vec3d(start)) * Usual + OutOfGum(teeth));
    if (!(length(axis) > 0)) return Fail(Failure::Kind::BadInput, "The tooth has no direction.");
    std::vector<vec3d> areas;
    double whole = 0;
    for (const auto& [a, b, c] : teeth->Triangles()) {
        // A cross product is twice the area of its triangle, here and in the sum, so the factor
        // doesn't shift the balance of the two costs.
        areas.push_back(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])));
        whole += length(areas.back());
    }
    // Triangles that face away count with their area as seen along the direction. A lean of 10
    // degrees costs about 0.015 of the whole surface, so it pays only where it saves more overhang
    // than that.
    const auto cost = [&](const vec3d& direction) {
        double overhang = 0;
        for (const vec3d& area : areas) overhang += std::max(0., -dot(area, direction));
        return overhang + whole * (1 - dot(direction, axis));
    };
    const vec3f found(crowns::FindLeast(axis, cost, job));
    // The search hands back a plain direction, so the job itself has to be asked whether it was
    // cancelled.
    if (job.IsCancelled()) return Cancelled();
    return found;
}

// Compares each crown point with the neck point nearest to it as seen along the direction, and
// keeps the triangles whose corners all lie higher. Whole triangles go, so the new border follows
// their edges and not the neck itself. The neck mustn't be empty.
xPolyDataPtr AboveNeck(xPolyData* crown, std::span<const vec3f> neck, const vec3f& direction) {
    const crowns::upright frame(direction, ml::crest::middle_of(neck));
    std::vector<vec3f> below, heights(neck.begin(), neck.end());
    frame.In(heights);
    for (const vec3f& p : heights) below.emplace_back(p.x, p.y, 0.f);
    const ml::rtree::points near(below);
    crowns::sheet free(crown);
    std::vector<char> above;
    for (const vec3f& p : free.points) {
        const vec3f own = frame.In(p), flat(own.x, own.y, 0);
        // With a neck point 1 mm high at radius 4, a crown point at radius 2 has to be higher than
        // 0.5, and from radius 4 outwards higher than 1.
        const int id = near.closest(flat).id;
        // Within the neck its heights even out.
        above.push_back(own.z > heights[id].z * std::min(1.f, length(flat) / length(below[id])));
    }
    std::erase_if(free.triangles, [&](const ml::triangle_ids& triangle) {
        return std::ranges::any_of(triangle, [&](auto id) { return !above[id]; });
    });
    return crowns::OutsideOf(free, {}).ToMesh();  // without the points of what went
}

// The neck becomes the one control ring of an abutment plan, and the crown above it the shape that
// the post is made from. Cover changes the rings of the post, so it has to run before the surface
// is built.
Result<xPolyDataPtr> PrepareTooth(xPolyData* crown, std::span<const vec3f> neck, const vec3f& direction,
                                  const TAbutmentParams& params, const Core& core) {
    if (!crown || neck.size() < 3) return Fail(Failure::Kind::BadInput, "There is no tooth to be prepared.");
    const vec3f up = normalized(direction);
    if (!(length(up) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    constexpr int WithoutScrew = 1;
    abutments::Plan plan;
    abutments::Ring border = EvenRing(neck, up);
    const vec3f middle = abutments::Middle(border);
    // Smoothing may have moved the ring off the crown, so each point returns to the nearest place
    // on it. The small step inwards is square to the direction and keeps the height.
    for (vec3f& p : border) {
        constexpr float Within = 0.02f;  // so that a crown cut along it gets no nicks
        p = crown->polygon_tree()->closest(p).point;
        const vec3f in = middle - p;
        p += normalized(in - up * dot(in, up)) * Within;
    }
    plan.profile.controls = {border};
    plan.seat = {abutments::Middle(plan.profile.controls.back()), up};
    plan.direction = up;
    plan.type = WithoutScrew;
    plan.params = params;
    // Replaces the caller's kind, in the plan's own copy of the parameters.
    plan.params.Kind = TAbutmentKind::Anatomical;
    const xPolyDataPtr outside = AboveNeck(crown, neck, up);
    if (!outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The crown lies below the neck of its tooth.");
    auto post = abutments::MakeAnatomicalPost(plan, outside.get(), nullptr);
    if (!post) return Fail(Failure::Kind::NoResult, "Nothing would be left of the tooth. Take less off.");
    plan.post = std::move(*post);
    if (core.seat) Cover(plan.post, abutments::Sample(plan.profile.controls.back()), up, core);
    return abutments::MakePostSurface(plan);
}

// Measures how far the model lies below the border, lengthens a copy of the preparation by that
// and a bit more, and closes it. The mesh passed in isn't changed.
Result<xPolyDataPtr> RootIn(xPolyData* model, xPolyData* prepared, const vec3f& direction, Job& job) {
    constexpr float Into = 1.5f, Far = 30;  // mm
    const vec3d down = -ml::normalized(vec3d(direction));
    const auto tree = model->polygon_tree();
    std::vector<float> ways;
    for (const vec3f& p : crowns::BorderOf(prepared)) {
        const auto hits = tree->hits({vec3d(p), down}, 0, Far);
        // An odd number of hits means that the point is already inside the closed model, so its
        // way is 0. Points that meet nothing within reach don't count.
        if (!hits.empty()) ways.push_back(hits.size() % 2 ? 0 : static_cast<float>(hits.front().t));
    }
    if (ways.empty()) return Fail(Failure::Kind::BadInput, "It doesn't stand over the model.");
    // Some of its border may lie beside the ridge.
    const auto middle = ways.begin() + static_cast<std::ptrdiff_t>(ways.size() / 2);
    // The median keeps a few far points from stretching the root: ways of 0, 0.4, 0.6 and 5 give
    // 0.6, and so a length of 2.1 mm.
    std::ranges::nth_element(ways, middle);
    xPolyDataPtr body = MakePolyData();
    body->DeepCopy(prepared);
    xMeshLibrary::ExtrudeMesh(body.get(), *middle + Into, direction.data(), true, true, 1);
    if (const Status closed = xMeshLibrary::FillAllHoles(body.get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    return body;
}

// Repeats the neck ring once per profile row, drawn in and lifted further each time. The first row
// is all zeros, so the surface starts on the even ring itself.
xPolyDataPtr CoverNeck(std::span<const vec3f> neck, const vec3f& direction) {
    constexpr float Ledge = 1.1f, Widest = 0.45f;  // mm, and as a share of the way to the middle
    constexpr float Height = 1.5f;
    // How much of the ledge is behind, how much of the way from there to the middle, and how high.
    constexpr std::array<std::array<float, 3>, 12> Profile{{{0, 0, 0},
                                                            {0.25f, 0, 0.01f},
                                                            {0.5f, 0, 0.02f},
                                                            {0.75f, 0, 0.04f},
                                                            {0.95f, 0, 0.1f},
                                                            {1, 0, 0.25f},
                                                            {1, 0.03f, 0.5f},
                                                            {1, 0.06f, 0.75f},
                                                            {1, 0.12f, 0.9f},
                                                            {1, 0.3f, 0.97f},
                                                            {1, 0.55f, 0.99f},
                                                            {1, 0.8f, 1}}};
    const vec3f up = normalized(direction);
    const abutments::Ring border = EvenRing(neck, up);
    const vec3f middle = abutments::Middle(border), top = middle + up * Height;
    abutments::Rings rings;
    for (const auto& [ledge, in, high] : Profile) {
        abutments::Ring& ring = rings.emplace_back(border);
        for (vec3f& p : ring) {
            // At 4 mm from the middle the full ledge of 1.1 mm leaves 0.725 of the way, or 2.9 mm.
            // At 2 mm it would take more than the widest share, so 0.45 is taken and 1.1 mm are
            // left.
            const float foot = 1 - ledge * std::min(Ledge / distance(p, middle), Widest);
            p = middle + (p - middle) * (foot * (1 - in)) + up * (Height * high);
        }
    }
    return abutments::MakeSurface(rings, nullptr, &top);
}

// Stacks its rings from the bottom up: the foot, the rim outside the neck, the neck, and then
// smaller and smaller copies of it. A point closes each end, as the body is subtracted as a solid.
xPolyDataPtr GroundUnder(std::span<const vec3f> neck, const vec3f& direction) {
    constexpr int Rows = 12;
    constexpr float Beyond = 4, Below = 12;  // mm
    const vec3f up = normalized(direction);
    const abutments::Ring border = EvenRing(neck, up);
    const vec3f middle = abutments::Middle(border), bottom = middle - up * Below;
    abutments::Ring wide = border, foot;
    for (vec3f& p : wide) {
        // Only the part square to the direction counts, so the rim lies as high as the neck beside
        // it.
        const vec3f out = p - middle;
        p += normalized(out - up * dot(out, up)) * Beyond;
        foot.push_back(p - up * Below);
    }
    abutments::Rings rings{foot, wide};
    for (int row = 0; row < Rows; ++row) {
        abutments::Ring& ring = rings.emplace_back(border);
        // Row 0 is the neck and row 11 a twelfth of it. Heights shrink with the radius, the same
        // rule by which AboveNeck judges points within the neck.
        for (vec3f& p : ring) p = middle + (p - middle) * (1 - static_cast<float>(row) / Rows);
    }
    return abutments::MakeSurface(rings, &bottom, &middle);
}

// Subtracts the ground from a closed copy of the crown, then sorts the triangles of the result:
// those on the ground become the bottom, the others the outside. Both come from one mesh, so their
// borders match point for point.
Result<CutCrown> CutAtNeck(xPolyData* crown, std::span<const vec3f> neck, const vec3f& direction, Job& job) {
    constexpr float On = 1e-3f;  // mm
    const xPolyDataPtr ground = GroundUnder(neck, direction);
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::CopyMesh(crown, whole.get(), false, false);
    if (const Status closed = xMeshLibrary::FillAllHoles(whole.get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    const auto cut = SolidChain(std::move(whole), 2, job).Subtract("Neck", ground.get()).KeepLargest("Neck").Take();
    if (!cut) return tl::unexpected(cut.error());
    const crowns::sheet body(cut->get());
    const auto tree = ground->polygon_tree();
    std::vector<char> isCut;
    // All three corners have to touch the ground, since triangles of the side that end at the neck
    // touch it with one or two.
    for (const auto& [a, b, c] : body.triangles) {
        const std::array corners{body.points[a], body.points[b], body.points[c]};
        isCut.push_back(std::ranges::all_of(corners, [&](const vec3f& p) { return bool(tree->closest(p, On * On)); }));
    }
    // Where the crown's side runs along the ground, single triangles of one lie within the other.
    const auto across = (*cut)->polygon_half_edges();
    // A triangle changes over when at least two of its neighbours are of the other kind. Each pass
    // reads the state before it, so the order of the triangles doesn't matter.
    for (int pass = 0; pass < 3; ++pass) {
        const std::vector<char> before = isCut;
        for (std::size_t i = 0; i < before.size(); ++i) {
            int others = 0;
            for (const int id : (*across)[static_cast<int>(i)]) others += id >= 0 && before[id] != before[i];
            if (others > 1) isCut[i] = !before[i];
        }
    }
    crowns::sheet above, below;
    above.points = below.points = body.points;
    for (std::size_t i = 0; i < isCut.size(); ++i) (isCut[i] ? below : above).triangles.push_back(body.triangles[i]);
    // As part of the cut body these face down, away from it. Swapping two corners turns them
    // towards the crown.
    for (ml::triangle_ids& t : below.triangles) std::swap(t[0], t[1]);
    if (above.triangles.empty() || below.triangles.empty())
        return Fail(Failure::Kind::NoResult, "The crown doesn't reach the neck of its tooth.");
    return CutCrown{crowns::OutsideOf(above, {}).ToMesh(), crowns::OutsideOf(below, {}).ToMesh()};
}

// Labels of teeth that stay are cleared in a copy, so these teeth are kept along with the gum.
Result<xPolyDataPtr> TakeTeethOff(xPolyData* scan, const ToothLabels& labels, const std::set<int>& teeth, Job& job) {
    ToothLabels gone = labels;
    for (unsigned char& label : gone)
        if (!teeth.count(label)) label = 0;
    auto gum = ExtractGingiva(scan, gone);
    if (!gum) return gum;
    // Asked of the scan, because the gum has holes wherever teeth were taken out. The outer edge
    // of an open scan is meant to stay open while those are filled.
    const bool isOpen = !xMeshLibrary::IsMeshClosed(scan);
    if (const Status closed = xMeshLibrary::FillAllHoles(gum->get(), {.taut = true, .keepLongest = isOpen}, job);
        !closed)
        return tl::unexpected(closed.error());
    (*gum)->ComputeNormals(false);
    return gum;
}

}  // namespace thimbles
