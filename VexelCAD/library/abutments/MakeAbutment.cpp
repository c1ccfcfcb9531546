/*
 * Turns a plan into the solid abutment, and gives the partial surfaces, outlines and measures that
 * go with it. Profile and post are sampled into rings and joined to an outside; MakeSolid cuts the
 * notches and adds walls around the base and the channel, and MakeAbutment then subtracts the base
 * and the screw's way. That order matters: walls are added before anything is hollowed out, and
 * the wall over the base is checked on the finished solid. Errors are passed on as Result. Heights
 * are measured from the platform along the seat's axis, for channels up to their bend and from
 * there along the channel's direction.
 */
#include "VexelCAD/library/abutments/MakeAbutment.h"

#include "VexelCAD/library/abutments/Reach.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr float Beyond = 5;    ///< that channels reach out of the body at both ends
constexpr double Clear = 0.5;  ///< of the platform: from there on a base has a wall over it
constexpr double UsualOverBase = 0.3, LeastOverBase = 0.15;

/// How high the abutment rises along its channel.
float RiseOf(const Plan& plan, const Post& post) {
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    // The way past the bend runs along the channel, the way up to it along the axis: a bend 2
    // above the platform and a farthest point 5 beyond it give 7.
    float reach = 0;
    for (const Ring& ring : post.rings)
        for (const vec3f& p : ring) reach = std::max(reach, dot(p - channel.bend, channel.direction));
    return reach + dot(channel.bend - plan.seat.platform, plan.seat.axis);
}

/// Where the wall around the channel ends, so that it doesn't rise out of the top.
float TubeEnd(const Plan& plan, const Post& post) {
    constexpr float Below = 0.15f, Slack = 0.03f;
    const auto [bend, direction] = FindChannel(plan.seat, plan.channel);
    // The end starts at the top's middle and comes down to any point from the wall's end upwards
    // that lies within the tube's thickness of the channel. The slack keeps points at just that
    // distance from counting.
    float end = dot(post.top - bend, direction);
    for (std::size_t ring = post.wallEnd; ring < post.rings.size(); ++ring)
        for (const vec3f& p : post.rings[ring])
            if (DistanceToChannel(plan.seat, plan.channel, p) < plan.params.TubeThickness - Slack)
                end = std::min(end, dot(p - bend, direction));
    return end - Below + dot(bend - plan.seat.platform, plan.seat.axis);
}

/// The outside below the margin, with its floor.
xPolyDataPtr MakeGumSurface(const Plan& plan) {
    // The top stays open, so only the floor and the flanks can meet a notch or match a triangle in
    // MakeStump.
    return MakeSurface(SampleProfile(plan.seat, plan.profile), &plan.seat.platform, nullptr);
}

Result<xPolyDataPtr> MakeNotched(const Plan& plan, const Notches& notches, Job& job) {
    const xPolyDataPtr gum = MakeGumSurface(plan);
    // Empty places among the notches are skipped. The check comes before the cut, since afterwards
    // the border at the margin could no longer be told apart.
    for (xPolyData* const notch : notches)
        if (notch && !FindMeetings(gum.get(), notch).empty())
            return Fail(Failure::Kind::BadInput, "A notch reaches below the margin. Move it up.");
    return CutNotches(MakeOutside(plan), plan, notches, job);
}

bool Leans(const Plan& plan) {
    return plan.channel.Inclined || plan.channel.Parametric;
}

bool HasTube(const Plan& plan) {
    return plan.type == 0 && plan.params.TubeThickness > 0;
}

/// How deep the base lies in the body, where it stands clear of the platform.
float FindWallOver(xPolyData* base, xPolyData* body, const Seat& seat) {
    const ml::rtree::triangles surface(body->Points(), body->Triangles());
    const Frame frame(seat.platform, seat.axis);
    const vec3d skew(0.0123, 0.0271, 1);  // so that it meets no edge
    float thinnest = 1e9f;
    for (const vec3f& p : base->Points()) {
        // Near the platform the base has no wall over it, so points lower than 0.5 would wrongly
        // count as bare.
        if (frame.In(p).z < Clear) continue;
        // An odd number of hits on the way out means that the point is inside.
        const bool inside = surface.hits({vec3d(p), skew}, 0, 1e3).size() % 2 == 1;
        // A point outside counts as no wall at all. If the base has no point above the limit, the
        // result stays huge and reads as covered.
        thinnest = std::min(thinnest, inside ? std::sqrt(surface.closest(p).distance2) : 0);
    }
    return thinnest;
}

/// The room of the base with the least wall over it, and of an upright channel as high as that has one.
xPolyDataPtr MakeCover(xPolyData* base, const Plan& plan, double tubeEnd) {
    // FindCover adds 0.3 to the base and this takes 0.1 off again, which leaves 0.2. That is 0.05
    // more than the least wall, so the later check in MakeAbutment isn't decided by rounding.
    constexpr double Foot = 0.05, Thinner = UsualOverBase - LeastOverBase - 0.05;
    const Frame frame(plan.seat.platform, plan.seat.axis);
    const Cover cover = FindCover(base, plan.seat);
    // Without a tube the base alone sets the size. With one, a single cylinder takes the larger
    // radius and the larger height of both.
    const double tube = tubeEnd > 0 ? plan.channel.SlotRadii + plan.params.TubeThickness : 0,
                 radius = std::max(cover.radius - Thinner, tube), top = std::max(cover.top - Thinner, tubeEnd);
    Rings rings(2);
    for (int i = 0; i < Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / Columns, x = radius * std::cos(angle),
                     y = radius * std::sin(angle);
        // The foot stays 0.05 above the platform, so the cylinder's floor doesn't fall into the
        // same plane as the body's.
        rings[0].push_back(frame.Out({x, y, Foot}));
        rings[1].push_back(frame.Out({x, y, top}));
    }
    const vec3f below = frame.Out({0, 0, Foot}), above = frame.Out({0, 0, top});
    return MakeSurface(rings, &below, &above);
}

/// With its notches, and with the walls around its channel and its base where these come out of it.
Result<xPolyDataPtr> MakeSolid(const Plan& plan, xPolyData* base, const Notches& notches, Job& job) {
    auto whole = MakeNotched(plan, notches, job);
    if (!whole) return whole;
    // Tested after the notches, as one of them may lay the base bare.
    const bool isBare = base && FindWallOver(base, whole->get(), plan.seat) < LeastOverBase;
    if (!HasTube(plan) && !isBare) return whole;
    const float end =
        HasTube(plan) ? TubeEnd(plan, SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params))
                      : 0;
    SolidChain chain(std::move(*whole), 3, job);
    // An upright tube is built into the cover by passing its end. A leaning one doesn't fit into
    // that upright cylinder, so it passes 0 here and is united by itself below.
    if (isBare) chain.Unite("Base", MakeCover(base, plan, Leans(plan) ? 0 : end).get());
    if (HasTube(plan) && (Leans(plan) || !isBare))
        for (const xPolyDataPtr& tube : MakeScrewChannel(plan.seat, plan.channel, 0, end, plan.params.TubeThickness))
            chain.Unite("Screw Access Protection", tube.get());
    return chain.Take();
}

/// How wide they are at most and at least, seen along the frame's z.
std::pair<float, float> WidthsOf(std::span<const vec3f> points, const Frame& frame) {
    double widest = 0, narrowest = 1e9;
    // Half a turn is enough, since opposite directions see the same width. For each degree the
    // points are projected onto a line, and their spread is the width.
    for (int turn = 0; turn < 180; ++turn) {
        const double angle = turn * std::numbers::pi / 180;
        double least = 1e9, most = -1e9;
        for (const vec3f& p : points) {
            const vec3d own = frame.In(p);
            const double along = own.x * std::cos(angle) + own.y * std::sin(angle);
            least = std::min(least, along), most = std::max(most, along);
        }
        widest = std::max(widest, most - least);
        narrowest = std::min(narrowest, most - least);
    }
    return {static_cast<float>(widest), static_cast<float>(narrowest)};
}

/// The first ring reaches out to the shadow that the others throw onto it from above.
void SpreadBorder(Rings& rings, const Frame& frame, const vec3f& above) {
    constexpr double Beside = 0.05;
    const vec3d way = frame.In(vec3f(frame.origin) + above);
    // Towards a nearly level direction the shadows would run out without end, so the border is
    // left alone.
    if (way.z < 0.1) return;
    std::vector<Reach> shadows;
    for (std::size_t ring = 1; ring < rings.size(); ++ring) {
        std::vector<vec3d> shadow;
        // Each point slides against the direction down to height 0: with a direction of (0.6, 0,
        // 0.8), the point (2, 0, 4) moves by 5 lengths and lands at (-1, 0, 0).
        for (const vec3f& p : rings[ring]) shadow.push_back(frame.In(p) - way * (frame.In(p).z / way.z));
        shadows.emplace_back(shadow);
    }
    for (vec3f& p : rings.front()) {
        const vec3d own = frame.In(p);
        const double radius = std::hypot(own.x, own.y);
        // Starting from the own radius means that the border only grows, while its angle and
        // height stay.
        double wanted = radius;
        for (const Reach& shadow : shadows) wanted = std::max(wanted, shadow.Towards(own) + Beside);
        p = frame.Out({own.x * wanted / radius, own.y * wanted / radius, own.z});
    }
}

std::vector<vec3d> Directions(const Ring& from, const Ring& to) {
    std::vector<vec3d> all;
    // Both rings need the same columns, as line i joins their points i.
    for (std::size_t i = 0; i < from.size(); ++i) all.push_back(normalized(vec3d(to[i] - from[i])));
    return all;
}

/// The opening angle of the cone through two rings, from how much its lines lean towards their common direction.
double ConeAngle(const Ring& from, const Ring& to) {
    const std::vector<vec3d> lines = Directions(from, to);
    vec3d axis;
    for (const vec3d& line : lines) axis += line;
    // The sum of the lines is their common direction, so a tilted post is measured around its own
    // axis and not around the implant's.
    axis = normalized(axis);
    const vec3d middle(Middle(from));
    double lean = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        vec3d out = vec3d(from[i]) - middle;
        out = normalized(out - axis * dot(out, axis));
        // Positive where a line leans inwards on its way up; the mean evens out single columns.
        lean += std::atan2(-dot(lines[i], out), dot(lines[i], axis)) / static_cast<double>(lines.size());
    }
    // The opening is twice the lean, so lines that lean in by 3° give 6°. A shape that widens
    // upwards gives 0.
    return std::max(0., 2 * lean) * 180 / std::numbers::pi;
}

}  // namespace

Seat SeatOn(xPolyData* base, const Seat& implant) {
    const Frame frame(implant.platform, implant.axis);
    double widest = 0, height = 0;
    for (const vec3f& p : base->Points()) {
        const vec3d own = frame.In(p);
        // What lies deeper than 0.5 under the platform is the part within the implant and mustn't
        // set the width.
        widest = std::max(widest, own.z < -0.5 ? 0 : std::hypot(own.x, own.y));
    }
    for (const vec3f& p : base->Points()) {
        const vec3d own = frame.In(p);
        // The shoulder is the highest place within 1% of the full width: at a radius of 2.5,
        // points beyond 2.475 count. The height doesn't go below 0.
        if (std::hypot(own.x, own.y) > 0.99 * widest) height = std::max(height, own.z);
    }
    // A base with nothing to measure leaves the implant's own seat in use.
    if (widest == 0) return implant;
    return {frame.Out({0, 0, height}), implant.axis, static_cast<float>(widest)};
}

xPolyDataPtr MakeBaseStump(xPolyData* base, const Seat& seat, const std::optional<vec3f>& direction) {
    constexpr double Step = 0.1, Close = 0.01, Round = 0.65;
    constexpr int Rounding = 8;
    const ml::rtree::triangles surface(base->Points(), base->Triangles());
    const Frame frame(seat.platform, seat.axis);
    double top = 0;
    for (const vec3f& p : base->Points()) top = std::max(top, frame.In(p).z);
    // Rows are at most 0.1 apart, and there are at least two, as the height is divided by them.
    const int rows = std::max(2, static_cast<int>(std::ceil(top / Step)));
    Rings rings(rows + 1 + Rounding, Ring(Columns));
    for (int i = 0; i < Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / Columns;
        double radius = seat.radius;
        for (int row = 0; row <= rows; ++row) {
            // The rays stay 0.01 away from both ends, where they would graze a flat floor or top.
            const double height = row == 0 ? 0 : std::clamp(top * row / rows, Close, top - Close);
            const vec3d way = vec3d(std::cos(angle), std::sin(angle), 0) * (2. * seat.radius);
            const vec3d from(frame.Out(way + vec3d(0, 0, height))), to(frame.Out({0, 0, height}));
            // The rays come from outside, from twice the seat's radius, so they stop at the outer
            // wall and not at a bore inside. With a seat radius of 2, a hit at t = 0.6 gives 4 *
            // 0.4 = 1.6. Without a hit the radius of the row below goes on, and row 0 keeps the
            // seat's radius.
            if (row > 0)
                if (const auto hit = surface.first_hit({from, to - from}, 0, 1)) radius = 2 * seat.radius * (1 - hit.t);
            rings[row][i] = frame.Out({radius * std::cos(angle), radius * std::sin(angle), height});
        }
        for (int row = 1; row <= Rounding; ++row) {
            const double turn = std::numbers::pi / 2 * row / Rounding;
            // The rows on top follow a quarter circle, 0.65 inwards and 0.65 up. The radius is
            // kept at 0.01 or more, so that the ring doesn't collapse on a thin base.
            const double r = std::max(Close, radius - Round * (1 - std::cos(turn)));
            rings[rows + row][i] = frame.Out({r * std::cos(angle), r * std::sin(angle), top + Round * std::sin(turn)});
        }
    }
    if (direction) SpreadBorder(rings, frame, *direction);
    const vec3f above = frame.Out({0, 0, top + Round});
    // There is no floor: the surface starts open at its border, which SpreadBorder may have
    // widened just before.
    return MakeSurface(rings, nullptr, &above);
}

Cover FindCover(xPolyData* base, const Seat& seat) {
    const Frame frame(seat.platform, seat.axis);
    Cover cover;
    for (const vec3f& p : base->Points())
        if (const vec3d own = frame.In(p); own.z > Clear)
            cover = {std::max(cover.radius, std::hypot(own.x, own.y)), std::max(cover.top, own.z)};
    // Both measures get the usual wall, so a base of radius 1.8 and height 4 needs 2.1 and 4.3.
    return {cover.radius + UsualOverBase, cover.top + UsualOverBase};
}

float HeightOver(xPolyData* base, const Plan& plan) {
    constexpr float Cover = 0.7f;
    // Heights here run along the post's direction, not the implant's axis. A base that reaches 4
    // over a margin at 1.5 needs a post of 4 + 0.7 - 1.5 = 3.2.
    const auto height = [&](const vec3f& p) { return dot(p - plan.seat.platform, plan.direction); };
    const float margin = height(std::ranges::max(Sample(plan.profile.controls.back()), {}, height));
    return height(std::ranges::max(base->Points(), {}, height)) + Cover - margin;
}

void KeepWalls(Plan& plan, xPolyData* base) {
    constexpr double Shoulder = 0.1, Edge = 0.2;  // within the margin, and for the round edge above
    const Frame frame(plan.seat.platform, plan.seat.axis);
    std::vector<vec3d> edge;
    for (const vec3f& p : Sample(plan.profile.controls.back())) edge.push_back(frame.In(p));
    const Reach margin(edge);
    // A leaning channel sets no upright width here, so then only the base counts. With neither,
    // `least` is 0 and nothing moves.
    const double screw = plan.type == 0 && !Leans(plan) ? plan.channel.SlotRadii + plan.params.TubeThickness + Edge : 0,
                 least = std::max(screw, base ? FindCover(base, plan.seat).radius : 0);
    // What is above the wall goes with it.
    const std::size_t wallEnd = plan.params.Kind == TAbutmentKind::Telescopic ? 1 : 2;
    // One shift per column, which outlives the ring: rings above the wall find the shift of the
    // wall's last ring here and move along with it. No ring may have more points than the sampled
    // margin.
    std::vector<double> moved(edge.size());
    for (std::size_t ring = 0; ring < plan.post.size(); ++ring)
        for (std::size_t i = 0; i < plan.post[ring].size(); ++i) {
            vec3d own = frame.In(plan.post[ring][i]);
            const double radius = std::hypot(own.x, own.y);
            // Points move only outwards, and not beyond 0.1 within the margin: with a least radius
            // of 2.5, a margin at 2.4 and a point at 2.0, the limit is 2.3 and the shift 0.3.
            if (ring <= wallEnd) moved[i] = std::max(0., std::min(least, margin.Towards(own) - Shoulder) - radius);
            if (moved[i] == 0 || radius == 0) continue;
            // Scaling x and y keeps the angle and the height of the point.
            own.x *= 1 + moved[i] / radius, own.y *= 1 + moved[i] / radius;
            plan.post[ring][i] = frame.Out(own);
        }
}

xPolyDataPtr MakeProfileSurface(const Plan& plan) {
    const Rings rings = SampleProfile(plan.seat, plan.profile);
    const vec3f top = Middle(rings.back());
    // The lid lies level with the margin's middle and makes this a closed body, unlike
    // MakeGumSurface.
    return MakeSurface(rings, &plan.seat.platform, &top);
}

xPolyDataPtr MakePostSurface(const Plan& plan) {
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    return MakeSurface(post.rings, nullptr, &post.top);
}

xPolyDataPtr MakeOutside(const Plan& plan) {
    Rings rings = SampleProfile(plan.seat, plan.profile);
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    // The post's first ring is left out, because the profile's last ring takes its place; both
    // would lay two rings onto each other there.
    rings.insert(rings.end(), post.rings.begin() + 1, post.rings.end());
    return MakeSurface(rings, &plan.seat.platform, &post.top);
}

float FindThinnestWall(const Plan& plan) {
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    Rings rings = SampleProfile(plan.seat, plan.profile);
    rings.insert(rings.end(), post.rings.begin() + 1, post.rings.end());
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    const bool leans = Leans(plan);
    double thinnest = 1e9;
    // A crown leaves steep places on top of it, too.
    const std::size_t end =
        plan.params.Kind == TAbutmentKind::Anatomical ? rings.size() - post.rings.size() + post.wallEnd : rings.size();
    for (std::size_t ring = 1; ring < end; ++ring)
        for (std::size_t i = 0; i < rings[ring].size(); ++i) {
            // The step from the ring below tells how steep the surface is at this point, so ring 0
            // has no value of its own.
            const vec3f &p = rings[ring][i], way = p - rings[ring - 1][i];
            const float rise = std::abs(dot(way, plan.seat.axis));
            // A leaning channel may come out at the side.
            if (2 * rise * rise < length2(way) || (leans && dot(p - channel.bend, plan.seat.axis) > 0)) continue;
            thinnest = std::min(thinnest, DistanceToChannel(plan.seat, plan.channel, p));
        }
    return static_cast<float>(thinnest);
}

Result<xPolyDataPtr> CutNotches(xPolyDataPtr body, const Plan& plan, const Notches& notches, Job& job) {
    // Notch i goes with parameters i, and what has no partner is left out. Each cut works on the
    // result of the one before.
    for (std::size_t i = 0; i < std::min(notches.size(), plan.notches.size()); ++i) {
        xPolyData* const notch = notches[i];
        if (!notch) continue;
        const TAbutmentNotchParams& params = plan.notches[i];
        const xPolyDataPtr edges = MakePolyData();
        // The curve has to be found before the cut, since the body is moved into the chain and
        // changes there. Without roundness the curve stays empty, and the rounding further down is
        // skipped.
        if (params.CutRoundness > 0)
            if (Status found = xMeshLibrary::IntersectionCurve(body.get(), notch, edges.get()); !found)
                return tl::unexpected(found.error());
        SolidChain chain(std::move(body), 1, job);
        params.Subtract ? chain.Subtract("Abutment Notch", notch) : chain.Unite("Abutment Notch", notch);
        auto cut = chain.Take();
        if (!cut) return cut;
        body = std::move(*cut);
        if (!edges->HasLines()) continue;
        if (Status rounded =
                xMeshLibrary::RoundMeshAlongCurves(body.get(), edges.get(), params.CutRoundness, nullptr, nullptr, job);
            !rounded)
            return tl::unexpected(rounded.error());
    }
    return body;
}

Result<xPolyDataPtr> MakeAbutment(const Plan& plan, xPolyData* base, Job& job, const Notches& notches) {
    constexpr float Slack = 0.01f;
    const bool isOpen = plan.type == 0;
    // A parametric channel has its screw radius at the platform, the others the radius of the
    // slot.
    const float radius = plan.channel.Parametric ? plan.channel.ScrewRadius : plan.channel.SlotRadii;
    // Both tests need only the plan, so they come before the costly boolean operations.
    if (isOpen && radius + plan.params.TubeThickness > plan.seat.radius)
        return Fail(Failure::Kind::BadInput, "The screw channel is too wide for the implant's platform.");
    if (isOpen && FindThinnestWall(plan) < plan.params.TubeThickness - Slack)
        return Fail(Failure::Kind::BadInput,
                    "The wall around the screw channel is too thin. Widen the abutment, or make the channel narrower.");
    auto whole = MakeSolid(plan, base, notches, job);
    if (!whole) return whole;
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    // This repeats the test of MakeSolid on its result: the added cover can be too little where,
    // for example, the base stands out of the platform's room in another way.
    if (base && FindWallOver(base, whole->get(), plan.seat) < LeastOverBase)
        return Fail(Failure::Kind::BadInput,
                    "The implant's base comes through the abutment. Make it higher or wider there.");
    SolidChain chain(std::move(*whole), 4, job);
    chain.Subtract("Base", base);
    if (isOpen) {
        // The channel sticks out by 5 at both ends, so it cuts cleanly through the body and leaves
        // no skin at its mouths.
        for (const xPolyDataPtr& channel :
             MakeScrewChannel(plan.seat, plan.channel, Beyond, RiseOf(plan, post) + Beyond))
            chain.Subtract("Screw Access", channel.get());
    } else if (base) {
        // Only the head of the screw has its room; the abutment is closed above it.
        constexpr float Room = 0.1f;
        const auto height = [&](const vec3f& p) { return dot(p - plan.seat.platform, plan.seat.axis); };
        const float top = height(std::ranges::max(base->Points(), {}, height));
        // Default channel parameters give the plain way of the screw here, and it ends 0.1 above
        // the highest point of the base.
        for (const xPolyDataPtr& channel : MakeScrewChannel(plan.seat, {}, Beyond, top + Room))
            chain.Subtract("Screw Access", channel.get());
    }
    // What lay within the hollow base.
    return chain.KeepLargest("Screw Access").Take();
}

Result<xPolyDataPtr> MakeStump(const Plan& plan, xPolyData* base, const Notches& notches, Job& job) {
    // The post alone is enough when nothing changes its surface: no leaning tube, no notch, and a
    // base that is covered well enough. This avoids the boolean operations.
    if (!(HasTube(plan) && Leans(plan)) && std::ranges::none_of(notches, [](xPolyData* notch) { return notch; }) &&
        (!base || FindWallOver(base, MakeOutside(plan).get(), plan.seat) >= LeastOverBase))
        return MakePostSurface(plan);
    const auto body = MakeSolid(plan, base, notches, job);
    if (!body) return tl::unexpected(body.error());
    constexpr float Same = 0.002f;
    const xPolyDataPtr gum = MakeGumSurface(plan);
    const ml::rtree::triangles below(gum->Points(), gum->Triangles());
    const auto points = (*body)->Points();
    std::vector<vec3f> kept;
    // The new place of each old point, or -1 while no kept triangle has used it. Points that only
    // the gum part uses are thus dropped.
    std::vector<long long> places(points.size(), -1);
    std::vector<ml::triangle_ids> triangles;
    for (const ml::triangle_ids& triangle : (*body)->Triangles()) {
        const auto& [a, b, c] = triangle;
        // Triangles whose centre lies on the surface below the margin belong to the profile; the
        // rest is the stump. The limit is given squared, as the tree compares squared distances.
        if (below.closest((points[a] + points[b] + points[c]) / 3.f, Same * Same)) continue;
        ml::triangle_ids& own = triangles.emplace_back(triangle);
        for (long long& id : own) {
            long long& place = places[id];
            if (place < 0) {
                place = static_cast<long long>(kept.size());
                kept.push_back(points[id]);
            }
            // The ids are rewritten in the new triangle itself: if 7, 9 and 12 come first, they
            // become 0, 1 and 2, and 9 stays 1 in each later triangle.
            id = place;
        }
    }
    return MakeMesh(kept, triangles);
}

std::vector<Ring> FindMeetings(xPolyData* first, xPolyData* second) {
    std::vector<Ring> all;
    const xPolyDataPtr curves = MakePolyData();
    // An intersection that can't be computed gives the same empty list as bodies that don't meet.
    if (!xMeshLibrary::IntersectionCurve(first, second, curves.get())) return all;
    const auto lines = curves->Lines();
    for (int i = 0; i < lines.size(); ++i) {
        Ring& ring = all.emplace_back();
        for (const long long id : lines[i]) ring.push_back(curves->Points()[id]);
    }
    return all;
}

std::pair<Ring, Ring> FindScrewMargins(const Plan& plan) {
    // A closed abutment has no mouths, and without a post there is no outside to cut.
    if (plan.type != 0 || plan.post.empty()) return {};
    const xPolyDataPtr outside = MakeOutside(plan);
    const auto bodies = MakeScrewChannel(plan.seat, plan.channel, Beyond, 4 * Beyond);
    const auto highest = [&](xPolyData* channel, const vec3f& up) {
        const std::vector<Ring> all = FindMeetings(outside.get(), channel);
        return all.empty() ? Ring()
                           : std::ranges::max(all, {}, [&](const Ring& ring) { return dot(Middle(ring), up); });
    };
    // The channel may cross the outside several times. Its first body is asked for the lowest ring
    // and its last one for the highest; a body that doesn't meet the outside gives an empty ring.
    return {highest(bodies.front().get(), -plan.seat.axis), highest(bodies.back().get(), plan.seat.axis)};
}

std::pair<Ring, Ring> FindTubeMargins(const Plan& plan) {
    // The tube is treated as a channel that is wider by its wall, on a copy, so that the caller's
    // plan keeps its radii.
    Plan wall = plan;
    for (float* const radius :
         {&wall.channel.SlotRadii, &wall.channel.TopRadius, &wall.channel.BottomRadius, &wall.channel.ScrewRadius})
        *radius += plan.params.TubeThickness;
    return FindScrewMargins(wall);
}

Result<xPolyDataPtr> CutScrewAccess(xPolyData* crown, const Plan& plan, Job& job) {
    constexpr float Grazing = 0.001f;
    const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
    // Starting from 0 keeps the channel going at least to the bend when the whole crown lies below
    // it.
    float reach = 0;
    for (const vec3f& p : crown->Points()) reach = std::max(reach, dot(p - channel.bend, channel.direction));
    // The chain takes over what it gets, so it works on a copy and the crown stays as it was.
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(crown);
    const auto bodies = [&](float wider) {
        return MakeScrewChannel(plan.seat, plan.channel, 0, reach + 2 * Beyond,
                                plan.channel.ExtendToleranceOffset + wider);
    };
    // A crown that is already cut still touches a channel of the full width. One that is 0.001
    // thinner doesn't meet it, and then the copy goes back uncut.
    if (std::ranges::all_of(bodies(-Grazing),
                            [&](const xPolyDataPtr& body) { return FindMeetings(crown, body.get()).empty(); }))
        return copy;
    SolidChain chain(std::move(copy), 3, job);
    for (const xPolyDataPtr& body : bodies(0)) chain.Subtract("Screw Access", body.get());
    return chain.KeepLargest("Screw Access").Take();
}

Measures Measure(const Plan& plan) {
    const Frame frame(plan.seat.platform, plan.seat.axis);
    const auto height = [&](const vec3f& p) { return static_cast<float>(frame.In(p).z); };
    const Ring margin = Sample(plan.profile.controls.back());
    Measures all{};
    all.MarginHeight = height(std::ranges::max(margin, {}, height));
    all.LeastHeight = height(std::ranges::min(margin, {}, height));
    std::tie(all.MarginDiameter, all.LeastDiameter) = WidthsOf(margin, frame);
    // Without a post the remaining measures stay 0.
    if (plan.post.empty()) return all;

    // The height is that of the lowest point of the post's last controls, whereas PostHeight below
    // takes the highest of all rings.
    all.Height = height(std::ranges::min(Sample(plan.post.back()), {}, height));
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    all.PostHeight = height(post.top);
    for (const Ring& ring : post.rings)
        all.PostHeight = std::max(all.PostHeight, height(std::ranges::max(ring, {}, height)));
    const vec3d a(plan.seat.axis), b(plan.direction);
    // The arctangent of cross and dot product stays exact for small angles, where an arccosine
    // would lose digits, and needs no unit lengths.
    all.Angulation = static_cast<float>(std::atan2(length(cross(a, b)), dot(a, b)) * 180 / std::numbers::pi);
    // A crown has no straight wall to measure, so its angle comes from the parameters, doubled
    // from one side to the full opening.
    all.ExtrusionAngulation = plan.params.Kind == TAbutmentKind::Anatomical
                                  ? 2 * plan.params.Angle
                                  : static_cast<float>(ConeAngle(post.rings[post.wall], post.rings[post.wallEnd]));
    return all;
}

Measures Measure(const Plan& plan, xPolyData* body) {
    const Frame frame(plan.seat.platform, plan.seat.axis);
    Measures all = Measure(plan);
    // Reset, because the body's real height counts even where it is lower than the plan's, for
    // example after a notch.
    all.PostHeight = 0;
    for (const vec3f& p : body->Points()) all.PostHeight = std::max(all.PostHeight, static_cast<float>(frame.In(p).z));
    // The diameter can only grow here: a body that is wider than its margin counts with its full
    // width.
    all.MarginDiameter = std::max(all.MarginDiameter, WidthsOf(body->Points(), frame).first);
    return all;
}

}  // namespace abutments
