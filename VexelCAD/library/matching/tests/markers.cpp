#include <gtest/gtest.h>

#include <random>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/MarkerMatch.h"

using namespace ml;
using namespace ml::matching;

TEST(MarkerMatch, FindsTheMarkersAmongOtherSpotsOrTellsWhyNot) {
    constexpr Matrix worn{0, -1, 0, 12, 0, 0, -1, -40, 1, 0, 0, 75, 0, 0, 0, 1};
    const std::vector<vec3d> markers{{-25, 40, 2}, {-21, 22, -3}, {-12, 8, 4},  {0, 3, -2},
                                     {13, 9, 3},   {20, 21, 6},   {26, 38, -4}, {2, 25, 9}};
    std::mt19937 random(5);
    const auto within = [&](double size) { return std::uniform_real_distribution<double>(-size, size)(random); };
    struct Case {
        const char* Name;
        std::size_t Worn;  // markers that are in the CT
        int Others;
        double Off;
        bool Mirrored;
        std::optional<MarkerFault> Fault;
    };
    const Case cases[] = {{"all", 8, 0, 0.1, false, {}},
                          {"among 30 others", 8, 30, 0.1, false, {}},
                          {"five of them", 5, 30, 0.1, false, {}},
                          {"two of them", 2, 5, 0, false, MarkerFault::TooFew},
                          {"a mirror image", 8, 5, 0.1, true, MarkerFault::Mirrored},
                          {"warped", 8, 0, 2, false, MarkerFault::Apart}};
    for (const Case& one : cases) {
        std::vector<vec3d> spots;
        for (int i = 0; i < one.Others; ++i) spots.emplace_back(within(40) + 12, within(40) - 40, within(40) + 75);
        for (std::size_t i = 0; i < one.Worn; ++i) {
            const vec3d& m = markers[i];
            const vec3f place(one.Mirrored ? vec3d(-m.x, m.y, m.z) : m);
            spots.push_back(vec3d(registration::MovePoint(worn, place)) +
                            vec3d(within(one.Off), within(one.Off), within(one.Off)));
        }
        MarkerFault fault{};
        const auto match = MatchMarkers(markers, spots, fault);
        ASSERT_EQ(match.has_value(), !one.Fault) << one.Name;
        if (!match) {
            EXPECT_EQ(fault, *one.Fault) << one.Name;
            continue;
        }
        EXPECT_EQ(match->Pairs, int(one.Worn)) << one.Name;
        for (const vec3d& m : markers)
            EXPECT_LT(distance(registration::MovePoint(match->Move, vec3f(m)), registration::MovePoint(worn, vec3f(m))),
                      0.3)
                << one.Name;
    }
    // One that was bent away pulls the others along by less than an eighth of its way.
    std::vector<vec3d> bent = markers;
    bent[3].z += 0.9;
    MarkerFault none{};
    const auto match = MatchMarkers(markers, bent, none);
    ASSERT_TRUE(match);
    double off = 0;
    for (const vec3d& m : markers) off += distance(registration::MovePoint(match->Move, vec3f(m)), vec3f(m)) / 8;
    EXPECT_LT(off, 0.9 / 8);
    // Three markers whose triangle is there twice.
    const std::vector<vec3d> three(markers.begin(), markers.begin() + 3);
    std::vector<vec3d> twice = three;
    for (const vec3d& m : three) twice.push_back(m + vec3d(30, 0, 50));
    MarkerFault fault{};
    EXPECT_FALSE(MatchMarkers(three, twice, fault));
    EXPECT_EQ(fault, MarkerFault::Ambiguous);
}

TEST(MarkerMatch, FindsTheMiddleOfASmallBody) {
    constexpr std::array<int, 3> size{60, 50, 40};
    const vec3d first(10, 20, 30), middle(16.13, 25.31, 34.77);
    constexpr double spacing = 0.3;
    std::vector<short> values;
    for (int z = 0; z < size[2]; ++z)
        for (int y = 0; y < size[1]; ++y)
            for (int x = 0; x < size[0]; ++x) {
                const double far = distance(first + vec3d(x, y, z) * spacing, middle) - 1;
                const bool bone = x > 40;  // too large for a marker
                values.push_back(short(bone ? 2500 : 3000 * std::clamp(0.5 - far / spacing, 0., 1.)));
            }
    const auto spots = FindSpots({values, size, {spacing, spacing, spacing}, first}, 1500);
    ASSERT_EQ(spots.size(), 1u);
    EXPECT_LT(distance(spots[0].Place, middle), 0.05);
    EXPECT_EQ(spots[0].Peak, 3000);
}
