/*
 * Checks abutments on implants of phantom heads, and on one plain upright implant whose sizes can
 * be worked out by hand. The usual path finds a margin around the seat, starts a profile from it
 * and a post on the profile's top ring, then gives the whole plan to MakeAbutment. Results are
 * judged by geometry: rays to the surface, nearest points, volumes, bounds and whether the mesh is
 * closed. The last tests do the same for openings found by their rims and for sleeves around a
 * base.
 */
#include <gtest/gtest.h>

#include <array>
#include <numbers>

#include "VexelCAD/library/abutments/BaseWay.h"
#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/abutments/Opening.h"
#include "VexelCAD/library/abutments/PostEdits.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/tests/arch.h"

using namespace abutments;
using ml::vec3d;

namespace {

/// Turns places as a patient who lies askew.
vec3f Turned(const vec3f& p, double degrees) {
    // Turns about y first and then about x by the same angle, without any shift, so it serves for
    // places and directions alike. At 30 degrees (0, 0, 1) becomes (-0.5, 0, 0.87) and then (-0.5,
    // -0.43, 0.75).
    const double a = degrees * std::numbers::pi / 180, c = std::cos(a), s = std::sin(a);
    const vec3d q(p.x * c - p.z * s, p.y, p.x * s + p.z * c);
    return vec3f(vec3d(q.x, q.y * c - q.z * s, q.y * s + q.z * c));
}

struct Case {
    const char* name;
    int tooth;
    double turned = 0;
    TAbutmentKind kind = TAbutmentKind::Waxup;
    float inclination = 0;
};

// Leaves profile and post to the caller, who needs a margin for them. The scan is handed back
// through the second parameter and is turned just as the seat is, so the implant keeps its place
// in the jaw.
Plan PlanFor(const Case& c, xPolyDataPtr& scan) {
    phantom::HeadOptions options;
    options.implants = {c.tooth};
    const phantom::Head head(options);
    scan = MakeArch(head, {.jaw = c.tooth < 30 ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 60'000});
    for (vec3f& p : scan->Points()) p = Turned(p, c.turned);
    const phantom::ImplantTruth truth = head.Truth().implants.at(0);
    Plan plan;
    plan.seat = {Turned(vec3f(truth.platform.data()), c.turned), Turned(vec3f(truth.axis.data()), c.turned), 2.1f};
    plan.direction = plan.seat.axis;
    plan.params.Kind = c.kind;
    plan.channel.Inclined = c.inclination != 0;
    plan.channel.Inclination = c.inclination;
    return plan;
}

/// The middle of the hole at a height along a line, found by rays to its walls.
vec3d HoleAt(const ml::rtree::triangles& body, const vec3d& on, const vec3d& axis) {
    const Frame frame{vec3f(on), vec3f(axis)};
    vec3d sum;
    constexpr int Rays = 60;
    for (int i = 0; i < Rays; ++i) {
        const double angle = 2 * std::numbers::pi * i / Rays;
        const vec3d way = vec3d(frame.Out({std::cos(angle), std::sin(angle), 0})) - on;
        const auto hit = body.first_hit({on, way});
        EXPECT_TRUE(hit);
        // Sixty equal parts add up to the mean of the points hit. In a round hole around the line,
        // opposite rays cancel out and the mean is `on` itself.
        sum += hit.point / static_cast<double>(Rays);
    }
    return sum;
}

}  // namespace

TEST(Abutments, GrowFromTheImplantAndLeaveItsScrewFree) {
    for (const Case& c : {Case{"lower molar", 36}, Case{"upper premolar", 24}, Case{"turned patient", 36, 30},
                          Case{"telescopic", 46, 0, TAbutmentKind::Telescopic}, Case{"angled", 46, 0, {}, 20}}) {
        SCOPED_TRACE(c.name);
        xPolyDataPtr scan;
        Plan plan = PlanFor(c, scan);
        const auto margin = FindMargin(scan.get(), plan.seat, c.tooth % 10 > 5 ? 4 : 3, 0.5f);
        ASSERT_TRUE(margin) << margin.error().text;
        plan.profile = StartProfile(plan.seat, *margin);
        const auto post = StartPost(*margin, plan.direction, plan.params);
        ASSERT_TRUE(post) << post.error().text;
        plan.post = *post;
        const auto body = MakeAbutment(plan, nullptr);
        ASSERT_TRUE(body) << body.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body->get()));
        EXPECT_EQ((*body)->GetNumberOfRegions(), 1);

        const Measures size = Measure(plan);
        EXPECT_NEAR(size.Angulation, 0, 0.01);
        EXPECT_GT(size.MarginDiameter, 2 * plan.seat.radius);
        EXPECT_GT(size.PostHeight, size.MarginHeight + 2);
        // The volume is signed by the way the triangles face, so a body turned inside out would
        // fail the lower bound.
        const double volume = (*body)->ComputeVolume();
        EXPECT_GT(volume, 20) << "it faces outwards";
        EXPECT_LT(volume, 400);

        // Its channel, measured where it is straight.
        const ml::rtree::triangles surface((*body)->Points(), (*body)->Triangles());
        const vec3d axis(plan.seat.axis), foot(plan.seat.platform);
        const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
        // Beyond its bend a channel is straight again, so an angled one is measured from 1 mm past
        // it, the others from 0.2 mm above the platform.
        const vec3d way(channel.direction), from = c.inclination ? vec3d(channel.bend) + way * 1. : foot + axis * 0.2;
        // Two middles 1.5 mm apart tell the channel's direction. The 0.1 degrees allowed below
        // amount to 0.0026 mm over that length.
        const vec3d low = HoleAt(surface, from, way), high = HoleAt(surface, from + way * 1.5, way);
        EXPECT_LT(length(low - from), 0.02);
        EXPECT_LT(length(cross(normalized(high - low), way)) * 180 / std::numbers::pi, 0.1);
        EXPECT_NEAR(std::acos(dot(way, axis)) * 180 / std::numbers::pi, c.inclination, 0.05);
    }
}

/// Also beside leaning implants, where the ridge falls off towards the tongue.
TEST(Abutments, BeginUnderTheGumAllAround) {
    constexpr float Depth = 0.5f;
    for (const double turned : {0., 35.})
        for (const std::vector<int>& implants : {std::vector{46, 43, 33, 36}, {16, 13, 24, 26}}) {
            phantom::HeadOptions options;
            options.edentulous = true;
            options.implants = implants;
            const phantom::Head head(options);
            // The first implant decides for the whole list, so a list must stay within one jaw: 46
            // gives the lower, 16 the upper.
            const auto jaw = implants[0] < 30 ? phantom::Jaw::Upper : phantom::Jaw::Lower;
            const xPolyDataPtr scan = MakeArch(head, {.jaw = jaw, .triangles = 60'000});
            for (vec3f& p : scan->Points()) p = Turned(p, turned);
            for (const phantom::ImplantTruth& truth : head.Truth().implants) {
                SCOPED_TRACE(truth.fdi);
                const Seat seat{Turned(vec3f(truth.platform.data()), turned), Turned(vec3f(truth.axis.data()), turned)};
                const auto margin = FindMargin(scan.get(), seat, truth.fdi % 10 > 5 ? 4 : 3, Depth);
                ASSERT_TRUE(margin) << margin.error().text;
                EXPECT_EQ(FindBareMargin(scan.get(), seat, *margin), 0);
                // Raised by 0.5 + 0.2 mm, a margin that lay 0.5 deep stands 0.2 above the gum, and
                // FindBareMargin has to tell that height.
                Ring raised = *margin;
                for (vec3f& p : raised) p += seat.axis * (Depth + 0.2f);
                EXPECT_NEAR(FindBareMargin(scan.get(), seat, raised), 0.2, 0.15);
                const Frame frame(seat.platform, seat.axis);
                const Ring line = Sample(*margin);
                constexpr std::size_t Apart = 5;
                for (std::size_t i = 0; i < line.size(); ++i) {
                    const vec3d a(line[i]), b(line[(i + Apart) % line.size()]), c(line[(i + 2 * Apart) % line.size()]);
                    // Where no gum is found at this place, 99 stands in, so the check fails rather
                    // than being skipped.
                    EXPECT_NEAR(GumHeight(scan.get(), frame, frame.In(line[i])).value_or(99) - frame.In(line[i]).z,
                                Depth, 0.15);
                    // The radius of the circle through three points: the product of the sides over
                    // four times the triangle's area, of which the cross product is twice. Sides
                    // 3, 4 and 5 give 60 / (2 * 12) = 2.5; a sharp corner gives a small radius.
                    const double bend =
                        distance(a, b) * distance(b, c) * distance(a, c) / (2 * length(cross(b - a, c - a)));
                    EXPECT_GT(bend, 1.5) << "it is pointed";
                }
            }
        }
}

namespace {

/// On an implant that stands upright at the origin, with a round margin 4 mm wide.
Plan UprightPlan() {
    Plan plan;
    plan.seat = {{}, {0, 0, 1}, 2.1f};
    plan.direction = plan.seat.axis;
    Ring margin;
    // Ten control points, 36 degrees apart, at radius 4 and height 1.5. Several limits in the
    // tests below follow from these numbers.
    for (int i = 0; i < 10; ++i)
        margin.emplace_back(vec3d(4 * std::cos(i * std::numbers::pi / 5), 4 * std::sin(i * std::numbers::pi / 5), 1.5));
    plan.profile = StartProfile(plan.seat, margin);
    return plan;
}

double HighestOf(const Ring& ring) {
    return std::ranges::max(ring, {}, &vec3f::z).z;
}

}  // namespace

TEST(Abutments, AreCutBackFromTheirCrownsAndByFlatTops) {
    const xPolyDataPtr crown = MakeBall(40, 4.5f, {0, 0, 3.5f});
    Plan plan = UprightPlan();
    plan.params.Kind = TAbutmentKind::Anatomical;
    plan.params.FlatTop = false;
    plan.post = MakeAnatomicalPost(plan, crown.get(), nullptr).value();
    const auto post = [&] { return SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params); };
    float nearest = 1e9f, farthest = 0;
    for (const Ring& ring : post().rings)
        for (const vec3f& p : ring)
            if (p.z > 3) {
                // How deep the point lies under the crown's surface: 3.5 mm from the ball's middle
                // it is 4.5 - 3.5 = 1 mm. Points up to height 3 are left out, as the margin itself
                // lies only 0.03 mm deep.
                const float left = 4.5f - distance(p, vec3f(0, 0, 3.5f));
                nearest = std::min(nearest, left), farthest = std::max(farthest, left);
            }
    EXPECT_NEAR(nearest, plan.params.ShrinkValue, 0.05);
    EXPECT_LT(farthest, 1.6f);

    // Pulled by hand it keeps its margin, and the pull when it is made anew.
    Plan pulled = plan;
    Ring rim = FindRim(plan);
    rim[0].x += 0.5f;
    // The pull goes into the copy alone, so `plan` still tells how the post was. The lowest ring
    // must not change, and point 5 must not follow point 0.
    MoveRim(pulled, rim);
    EXPECT_NEAR(FindRim(pulled)[0].x, rim[0].x, 0.02);
    EXPECT_EQ(pulled.post[0], plan.post[0]);
    EXPECT_LT(distance(FindRim(pulled)[5], rim[5]), 0.01f);
    pulled.post = MakeAnatomicalPost(pulled, crown.get(), nullptr).value();
    EXPECT_NEAR(FindRim(pulled)[0].x, rim[0].x, 0.02);

    plan.params.FlatTop = true;
    plan.flatTops = {{{0, 0, 5}, normalized(vec3f(0.3f, 0, 1))}};
    plan.post = MakeAnatomicalPost(plan, crown.get(), nullptr).value();
    // The dot product is the height over the leaning plane. A highest value of 0 says both that
    // nothing sticks out above the cut and that the post reaches up to it.
    float above = -1e9f;
    for (const Ring& ring : post().rings)
        for (const vec3f& p : ring) above = std::max(above, dot(p - plan.flatTops[0].origin, plan.flatTops[0].normal));
    EXPECT_NEAR(above, 0, 0.01);
    const auto body = MakeAbutment(plan, nullptr);
    ASSERT_TRUE(body) << body.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body->get()));

    // This plane lies at height 1, below the margin at 1.5, so there is no post left to make.
    plan.flatTops = {{{0, 0, 1}, {0, 0, 1}}};
    EXPECT_FALSE(MakeAnatomicalPost(plan, crown.get(), nullptr)) << "nothing is left above the margin";
}

TEST(Abutments, HoldTheirCrownsByNotches) {
    Plan plan = UprightPlan();
    plan.post = StartPost(plan.profile.controls.back(), plan.direction, plan.params).value();
    const auto [below, above] = FindScrewMargins(plan);
    EXPECT_NEAR(Middle(below).z, 0, 0.01);
    EXPECT_GT(Middle(above).z, 4);
    for (const vec3f& p : below) EXPECT_NEAR(std::hypot(p.x, p.y), plan.channel.SlotRadii, 0.01);

    TAbutmentNotchParams cut, ridge;
    ridge.Subtract = false;
    plan.notches = {cut, ridge};
    // Each mesh is later passed at the same place in the list as its parameters have in
    // `plan.notches`: the cut first, the ridge second.
    const xPolyDataPtr left = MakeNotch(plan, cut, {-1, 0, 0}), right = MakeNotch(plan, ridge, {1, 0, 0});
    EXPECT_NEAR(left->ComputeVolume(), 4 * (2 * 1 + std::numbers::pi / 4), 0.5) << "its bottom is round";
    // Pressed onto a leaning place it stands upright all the same, or along the surface; never below the margin.
    const auto axisOf = [](xPolyData& notch) {
        // Relies on the mesh ending with two points that lie along its axis, the upper one last.
        const auto points = notch.Points();
        return normalized(points.back() - points[points.size() - 2]);
    };
    const vec3f wall(0, 3, 1.6f), normal = normalized(vec3f(0, 1, 0.2f));
    const xPolyDataPtr upright = PlaceNotch(plan, cut, wall, normal),
                       leaning = PlaceNotch(plan, cut, wall, normal, false);
    EXPECT_NEAR(axisOf(*upright).z, 1, 1e-4);
    EXPECT_NEAR(dot(axisOf(*leaning), normal), 0, 1e-4);
    for (xPolyData* const notch : {upright.get(), leaning.get()}) EXPECT_GT(notch->GetBounds()[4], 1.5);
    // Made without notch meshes although the plan lists two notches, so both the cut and the ridge
    // can be measured against it.
    const double whole = MakeAbutment(plan, nullptr).value()->ComputeVolume();
    const auto volume = [&](const Notches& notches) {
        const auto body = MakeAbutment(plan, nullptr, Job::Silent(), notches);
        EXPECT_TRUE(body) << body.error().text;
        return body ? (*body)->ComputeVolume() : 0;
    };
    const double notched = volume({left.get(), nullptr});
    EXPECT_LT(notched, whole - 2);
    plan.notches[0].CutRoundness = 0.2f;
    EXPECT_LT(volume({left.get(), nullptr}), notched) << "its edges are rounded off";
    plan.notches[0].CutRoundness = 0;
    EXPECT_GT(volume({nullptr, right.get()}), whole + 2);

    // A crown is made for both, and still for the same margin.
    const auto stump = MakeStump(plan, nullptr, {left.get(), right.get()});
    ASSERT_TRUE(stump) << stump.error().text;
    const ml::rtree::triangles surface((*stump)->Points(), (*stump)->Triangles());
    // The limit is a squared distance, so the margin has to lie within 0.001 mm of the stump.
    for (const vec3f& p : Sample(plan.profile.controls.back())) EXPECT_LT(surface.closest(p).distance2, 1e-6f);
    // Looks from 9 mm outside towards the axis at height 3.5 and gives the x where the surface
    // begins. 1 looks at the ridge's side, -1 at the cut's, which has to lie nearer to the axis.
    const auto widthAt = [&](double x) { return surface.first_hit({vec3d(x * 9, 0, 3.5), vec3d(-x, 0, 0)}).point.x; };
    EXPECT_GT(std::abs(widthAt(1)), std::abs(widthAt(-1)) + 0.8);
    for (vec3f& p : left->Points()) p.z -= 2;
    EXPECT_FALSE(MakeStump(plan, nullptr, {left.get(), right.get()})) << "it would cut the margin";
}

TEST(Abutments, StayFreeOfUndercutsWhateverIsDragged) {
    Plan plan = UprightPlan();
    const Ring margin = plan.profile.controls.back();
    plan.post = StartPost(margin, plan.direction, plan.params).value();
    const Rings start = plan.post;
    // Compares distances from the z axis with those in the ring below, so it tells undercuts only
    // while the post's direction is z. A hundredth of a millimetre is let pass.
    const auto isOpen = [&] {
        const Post post = SamplePost(margin, plan.post, plan.direction, plan.params);
        for (std::size_t ring = 1; ring < post.rings.size(); ++ring)
            for (std::size_t i = 0; i < margin.size(); ++i) {
                const vec3f &p = post.rings[ring][i], &low = post.rings[ring - 1][i];
                if (std::hypot(p.x, p.y) > std::hypot(low.x, low.y) + 0.01) return false;
            }
        return true;
    };
    // Doubling only the top control ring makes an overhang. SamplePost has to give walls without
    // one even so; ClearUndercuts then changes the control points themselves, the top back to the
    // margin's 4 mm and the ring at index 1 out beyond 3.9.
    for (vec3f& p : plan.post.back()) p = {2 * p.x, 2 * p.y, p.z};
    EXPECT_TRUE(isOpen());
    ClearUndercuts(margin, plan.direction, plan.post.size() - 1, plan.post);
    EXPECT_NEAR(std::hypot(plan.post.back()[0].x, plan.post.back()[0].y), 4, 0.05) << "not beyond the margin";
    EXPECT_GT(std::hypot(plan.post[1][0].x, plan.post[1][0].y), 3.9) << "those below widen with it";

    plan.post = start;
    const vec3f leaning = normalized(vec3f(0.2f, 0, 1));
    // TurnPost takes the old direction and the new one, so the plan's direction changes only
    // afterwards. The lean is atan(0.2) = 11.3 degrees, which Measure has to find.
    TurnPost(margin, plan.direction, leaning, plan.params.Kind, plan.post);
    EXPECT_GT(Middle(plan.post.back()).x, 0.5);
    plan.direction = leaning;
    EXPECT_NEAR(Measure(plan).Angulation, 11.3, 0.1);
    EXPECT_TRUE(MakeAbutment(plan, nullptr));

    plan = UprightPlan();
    Ring wider = margin;
    // The new margin is a tenth wider and lies at height 2 instead of 1.5, so the lowest ring has
    // to rise above 2, while the top may move by just 0.2.
    for (vec3f& p : wider) p = {1.1f * p.x, 1.1f * p.y, p.z + 0.5f};
    plan.post = start;
    FollowMargin(margin, wider, plan.direction, plan.post);
    EXPECT_GT(HighestOf(plan.post[0]), HighestOf(wider));
    // Each ring follows less than the one below, but stays above it.
    EXPECT_NEAR(HighestOf(plan.post.back()), HighestOf(start.back()), 0.2);
}

TEST(Abutments, LeaveRoomForEachKindOfScrew) {
    Plan plan = UprightPlan();
    plan.post = StartPost(plan.profile.controls.back(), plan.direction, plan.params).value();
    for (const int type : {1, 2}) {
        plan.channel.Parametric = true;
        plan.channel.ScrewType = type;
        plan.channel.ScrewRadius = 1.4f;
        plan.channel.ScrewL = 6;
        plan.channel.Inclination = 15;
        const auto body = MakeAbutment(plan, nullptr);
        ASSERT_TRUE(body) << body.error().text;
        EXPECT_EQ((*body)->GetNumberOfRegions(), 1);
        // The sixth bound is the greatest height, so the wall around the channel must not stick
        // out above the outer shape.
        EXPECT_NEAR((*body)->GetBounds()[5], MakeOutside(plan)->GetBounds()[5], 0.01) << "its wall stays within";
        const ml::rtree::triangles surface((*body)->Points(), (*body)->Triangles());
        const auto [bend, direction] = FindChannel(plan.seat, plan.channel);
        EXPECT_LT(length(HoleAt(surface, vec3d(0, 0, 0.4), {0, 0, 1}) - vec3d(0, 0, 0.4)), 0.02);
        EXPECT_FALSE(surface.first_hit({vec3d(bend), vec3d(direction)})) << "a driver gets to the screw";
    }
    // Moved aside, it still has its foot over the screw.
    plan.channel = {};
    plan.channel.Aside = {0.4f, 0, 0};
    const auto moved = MakeAbutment(plan, nullptr);
    ASSERT_TRUE(moved) << moved.error().text;
    const ml::rtree::triangles walls((*moved)->Points(), (*moved)->Triangles());
    EXPECT_LT(length(HoleAt(walls, vec3d(0, 0, 0.4), {0, 0, 1}) - vec3d(0, 0, 0.4)), 0.02);
    EXPECT_LT(length(HoleAt(walls, vec3d(0.4, 0, 3), {0, 0, 1}) - vec3d(0.4, 0, 3)), 0.02);
    // What comes out beside a leaning one is there for the crown, too.
    plan.channel = {};
    plan.channel.Inclined = true;
    plan.channel.Inclination = 28;
    plan.params.TubeThickness = 0.5f;
    const auto leaning = MakeAbutment(plan, nullptr), stump = MakeStump(plan, nullptr, {});
    ASSERT_TRUE(leaning && stump);
    const ml::rtree::triangles under((*stump)->Points(), (*stump)->Triangles());
    // Points above 1.6 are clear of the margin at 1.5, and those within 0.05 of the channel are
    // left out, as they belong to its wall. The others must lie on the stump to 0.02 mm.
    for (const vec3f& p : (*leaning)->Points())
        if (p.z > 1.6f && DistanceToChannel(plan.seat, plan.channel, p) > 0.05) {
            EXPECT_LT(std::sqrt(under.closest(p).distance2), 0.02f) << p.x << ' ' << p.y << ' ' << p.z;
        }
    plan.params.TubeThickness = 0.2f;
    // Some implants take abutments that are closed above.
    plan.channel = {};
    plan.type = 1;
    const double closed = MakeAbutment(plan, nullptr).value()->ComputeVolume();
    plan.type = 0;
    EXPECT_GT(closed, MakeAbutment(plan, nullptr).value()->ComputeVolume() + 20);
    // The ball comes no nearer to the axis than 2.519 - 1 = 1.519 mm. The cut has to pass it by,
    // for which an unchanged number of points is the sign.
    const xPolyDataPtr beside = MakeBall(20, 1, {0, 2.519f, 9});
    EXPECT_EQ(CutScrewAccess(beside.get(), plan).value()->GetNumberOfPoints(), beside->GetNumberOfPoints());
}

TEST(Abutments, RefuseWhatCannotBeMade) {
    xPolyDataPtr scan;
    Plan plan = PlanFor({"lower molar", 36}, scan);
    Seat away = plan.seat;
    away.platform += vec3f(0, 0, 60);
    EXPECT_FALSE(FindMargin(scan.get(), away, 4, 0.5f));
    const Ring margin = FindMargin(scan.get(), plan.seat, 4, 0.5f).value();
    EXPECT_FALSE(TakeMargin(std::vector(margin.begin(), margin.begin() + 4), away)) << "it leads past the implant";
    const Ring traced = TakeMargin(Sample(margin), plan.seat).value();
    for (const vec3f& p : traced) {
        float nearest = 1e9f;
        for (const vec3f& q : Sample(margin)) nearest = std::min(nearest, distance(p, q));
        EXPECT_LT(nearest, 0.1f);
    }
    TAbutmentParams narrow;
    narrow.ShrinkValue = 5;
    EXPECT_FALSE(StartPost(margin, plan.direction, narrow));
    plan.profile = StartProfile(plan.seat, margin);
    plan.post = StartPost(margin, plan.direction, plan.params).value();
    // 2.2 is more than the seat's radius of 2.1, so the channel would leave no wall at the
    // platform.
    plan.channel.SlotRadii = 2.2f;
    EXPECT_FALSE(MakeAbutment(plan, nullptr));
}

TEST(Abutments, KeepTheirShapeWhenControlPointsComeAndGo) {
    xPolyDataPtr scan;
    Plan plan = PlanFor({"lower molar", 36}, scan);
    Rings rings = StartProfile(plan.seat, FindMargin(scan.get(), plan.seat, 4, 0.5f).value()).controls;
    const vec3d before(Middle(Sample(rings.back())));
    // The last index stands for the stretch from the last point back to the first, so the ring's
    // closing is tried, too. All rings get the point, 11 instead of 10, and stay equal in size.
    InsertPoint(rings, rings.back().size() - 1, 0.5);
    for (const Ring& ring : rings) EXPECT_EQ(ring.size(), 11u);
    EXPECT_LT(distance(vec3d(Middle(Sample(rings.back()))), before), 0.1);
    // From 11 points eight can go; the other twelve calls must change nothing, as a ring needs
    // three points to enclose an area.
    for (int i = 0; i < 20; ++i) RemovePoint(rings, 0);
    for (const Ring& ring : rings) EXPECT_EQ(ring.size(), 3u);
}

TEST(Opening, IsFoundByTheRimOfALeaningBase) {
    const Frame leaning({5, 6, 7}, normalized(vec3f(std::sin(0.35f), 0, std::cos(0.35f))));
    for (const float oblong : {0.f, 0.8f}) {
        Ring rim;
        for (int i = 0; i < 60; ++i) {
            // The steps grow from about 0.8 to 9 degrees, so the plain mean of the points would
            // lie off the middle.
            const double angle = 2 * M_PI * std::pow(i / 60., 1.5);  // denser on one side
            rim.push_back(leaning.Out({(2 + oblong) * std::cos(angle), 2 * std::sin(angle), 0.05 * std::sin(7 * i)}));
        }
        const auto found = FindOpening(rim, {0, 0, 1});
        ASSERT_EQ(found.has_value(), oblong == 0);
        if (!found) continue;
        EXPECT_NEAR(found->radius, 2, 0.05);
        EXPECT_LT(distance(found->platform, vec3f(5, 6, 7)), 0.05f);
        EXPECT_GT(dot(found->axis, vec3f(leaning.z)), 0.9995f);
    }
}

TEST(BaseWay, LeavesABodyWithSoundWallsOnTheBasesShoulder) {
    constexpr float Wall = 0.4f, High = 3.5f;
    const Seat seat{{1, 2, 3}, {0, 0, 1}, 2.25f};
    const Frame frame(seat.platform, seat.axis);
    Rings rings;
    for (const auto& [radius, height] : {std::pair(2.25, 0.), {1.7, 0.}, {1.7, 1.}, {1.7, 2.}, {1.7, 3.5}}) {
        Ring& ring = rings.emplace_back();
        for (int i = 0; i < Columns; ++i) {
            const double angle = 2 * std::numbers::pi * i / Columns;
            ring.push_back(frame.Out({radius * std::cos(angle), radius * std::sin(angle), height}));
        }
    }
    const vec3f below = seat.platform - seat.axis, above = seat.platform + seat.axis * High;
    const xPolyDataPtr base = MakeSurface(rings, &below, &above);
    std::array<vec3f, 8> corners;  // of a bar that goes on to the next implant
    // A bar 20 mm long and 2 mm wide, from 1 to 3 mm above the platform, which starts at the
    // base's own axis.
    for (int i = 0; i < 8; ++i)
        corners[i] = seat.platform + vec3f(i < 4 ? 0 : 20, i % 4 == 1 || i % 4 == 2 ? 1 : -1, i % 4 < 2 ? 1 : 3);
    // The base is subtracted last, since the bar starts inside it and would otherwise fill the
    // hole that the sleeve leaves.
    auto body = SolidChain(MakeBaseSleeve(base.get(), seat, Wall), 2, Job::Silent())
                    .Unite("", MakeBlock(corners).get())
                    .Subtract("", base.get())
                    .Take();
    ASSERT_TRUE(body) << body.error().text;
    EXPECT_GT(FindNeck(body->get(), seat, High), Wall - 0.1f);
    // Scaled below to 1.7 * 1.1 = 1.87, which lies between the base at 1.7 and the sleeve's
    // outside at 2.1. The ring is at the platform's height, so scaling from the platform keeps it
    // there.
    Ring edge = rings[1];
    for (vec3f& p : edge) p = seat.platform + (p - seat.platform) * 1.1f;  // within the sleeve's wall
    EXPECT_LT(FindOpenShoulder(body->get(), edge), 0.05f);
    for (vec3f& p : edge) p -= seat.axis * 0.3f;
    EXPECT_NEAR(FindOpenShoulder(body->get(), edge), 0.32f, 0.05f);
}
