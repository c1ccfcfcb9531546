#include <gtest/gtest.h>

#include <array>
#include <numbers>

#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/tests/arch.h"

using namespace abutments;
using ml::vec3d;

namespace {

/// Turns places as a patient who lies askew.
vec3f Turned(const vec3f& p, double degrees) {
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
        const double volume = (*body)->ComputeVolume();
        EXPECT_GT(volume, 20) << "it faces outwards";
        EXPECT_LT(volume, 400);

        // Its channel, measured where it is straight.
        const ml::rtree::triangles surface((*body)->Points(), (*body)->Triangles());
        const vec3d axis(plan.seat.axis), foot(plan.seat.platform);
        const ScrewChannel channel = FindChannel(plan.seat, plan.channel);
        const vec3d way(channel.direction), from = c.inclination ? vec3d(channel.bend) + way * 1. : foot + axis * 0.2;
        const vec3d low = HoleAt(surface, from, way), high = HoleAt(surface, from + way * 1.5, way);
        EXPECT_LT(length(low - from), 0.02);
        EXPECT_LT(length(cross(normalized(high - low), way)) * 180 / std::numbers::pi, 0.1);
        EXPECT_NEAR(std::acos(dot(way, axis)) * 180 / std::numbers::pi, c.inclination, 0.05);
    }
}

TEST(Abutments, AreCutBackFromTheirCrownsAndNotched) {
    const xPolyDataPtr crown = MakeBall(40, 4.5f, {0, 0, 3.5f});
    Plan plan;
    plan.seat = {{}, {0, 0, 1}, 2.1f};
    plan.direction = plan.seat.axis;
    plan.params.Kind = TAbutmentKind::Anatomical;
    plan.params.FlatTop = false;
    Ring margin;
    for (int i = 0; i < 10; ++i)
        margin.emplace_back(vec3d(4 * std::cos(i * std::numbers::pi / 5), 4 * std::sin(i * std::numbers::pi / 5), 1.5));
    plan.profile = StartProfile(plan.seat, margin);
    plan.post = StartAnatomicalPost(margin, plan.direction, plan.params, crown.get()).value();
    const Post post = SamplePost(margin, plan.post, plan.direction, plan.params);
    float nearest = 1e9f;
    for (std::size_t ring = post.wall; ring < post.rings.size(); ++ring)
        for (const vec3f& p : post.rings[ring]) nearest = std::min(nearest, 4.5f - distance(p, vec3f(0, 0, 3.5f)));
    EXPECT_NEAR(nearest, plan.params.ShrinkValue, 0.1);

    const auto [below, above] = FindScrewMargins(plan);
    EXPECT_NEAR(Middle(below).z, 0, 0.01);
    EXPECT_GT(Middle(above).z, 4);
    for (const vec3f& p : below) EXPECT_NEAR(std::hypot(p.x, p.y), plan.channel.SlotRadii, 0.01);

    const double whole = MakeAbutment(plan, nullptr).value()->ComputeVolume();
    const xPolyDataPtr notch = MakeNotch(plan);
    EXPECT_NEAR(notch->ComputeVolume(), 4 * (2 * 1 + std::numbers::pi / 4), 0.5) << "its bottom is round";
    const double cut = MakeAbutment(plan, nullptr, Job::Silent(), notch.get()).value()->ComputeVolume();
    plan.notch.Subtract = false;
    const double grown = MakeAbutment(plan, nullptr, Job::Silent(), notch.get()).value()->ComputeVolume();
    EXPECT_LT(cut, whole - 0.3);
    EXPECT_NEAR(grown - cut, notch->ComputeVolume(), 0.05);
}

TEST(Abutments, RefuseWhatCannotBeMade) {
    xPolyDataPtr scan;
    Plan plan = PlanFor({"lower molar", 36}, scan);
    Seat away = plan.seat;
    away.platform += vec3f(0, 0, 60);
    EXPECT_FALSE(FindMargin(scan.get(), away, 4, 0.5f));
    const Ring margin = FindMargin(scan.get(), plan.seat, 4, 0.5f).value();
    TAbutmentParams narrow;
    narrow.ShrinkValue = 5;
    EXPECT_FALSE(StartPost(margin, plan.direction, narrow));
    plan.profile = StartProfile(plan.seat, margin);
    plan.post = StartPost(margin, plan.direction, plan.params).value();
    plan.channel.SlotRadii = 2.2f;
    EXPECT_FALSE(MakeAbutment(plan, nullptr));
}

TEST(Abutments, KeepTheirShapeWhenControlPointsComeAndGo) {
    xPolyDataPtr scan;
    Plan plan = PlanFor({"lower molar", 36}, scan);
    Rings rings = StartProfile(plan.seat, FindMargin(scan.get(), plan.seat, 4, 0.5f).value()).controls;
    const vec3d before(Middle(Sample(rings.back())));
    InsertPoint(rings, rings.back().size() - 1, 0.5);
    for (const Ring& ring : rings) EXPECT_EQ(ring.size(), 11u);
    EXPECT_LT(distance(vec3d(Middle(Sample(rings.back()))), before), 0.1);
    for (int i = 0; i < 20; ++i) RemovePoint(rings, 0);
    for (const Ring& ring : rings) EXPECT_EQ(ring.size(), 3u);
}
