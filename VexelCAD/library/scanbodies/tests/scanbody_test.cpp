#include <gtest/gtest.h>

#include "VexelCAD/library/scanbodies/tests/ScannedImplants.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

double Degrees(const vec3d& a, const vec3d& b) {
    return std::atan2(length(cross(a, b)), dot(a, b)) * 180 / std::numbers::pi;
}

void ExpectExact(const Result<ScanBodyFit>& fit, const ToothPose& truth) {
    ASSERT_TRUE(fit) << fit.error().text;
    EXPECT_LT(distance(fit->pose.origin, truth.origin), 0.02);
    EXPECT_LT(Degrees(fit->pose.z, truth.z), 0.2);
    EXPECT_LT(Degrees(fit->pose.x, truth.x), 0.2);
}

const ScannedImplants& Noisy() {
    static const ScannedImplants scan(0.02);
    return scan;
}

const ScannedImplants& Clean() {
    static const ScannedImplants scan(0.01);
    return scan;
}

}  // namespace

TEST(ScanBodies, AreFoundExactlyWhereverTheyAreClicked) {
    const ScanBody body(*GenericScanBody());
    for (const vec3d& click : {vec3d(1.6, 0, 10), vec3d(-2.2, 0.3, 7), vec3d(0.5, 2.2, 8)})
        for (const auto& [tooth, truth] : Noisy().truth)
            ExpectExact(body.Find(*Noisy().mesh, Noisy().On(tooth, click)), truth);
    const ScannedImplants turned(0.01, {{0, 0.6, 0.8}, {0, -0.8, 0.6}, {1, 0, 0}, {30, -20, 5}});
    ExpectExact(body.Find(*turned.mesh, turned.On(46, {-1, 1, 10})), turned.truth.at(46));
}

TEST(ScanBodies, AreFoundWhenPartlyCoveredButNotWhenTheirTurnIsHidden) {
    const ScanBody body(*GenericScanBody());
    const ToothPose truth = Noisy().truth.at(36);
    const auto side = Noisy().Without(36, [](const vec3d& p) { return p.y > 0.6 || p.z < 6; });
    ExpectExact(body.Find(*side, truth({-1, -1, 10})), truth);
    const auto flat = Noisy().Without(36, [](const vec3d& p) { return p.x > 0.6; });
    const auto fit = body.Find(*flat, truth({-1.6, 0, 10}));
    ASSERT_FALSE(fit);
    EXPECT_NE(fit.error().text.find("turned"), std::string::npos) << fit.error().text;
}

TEST(ScanBodies, TellHowFarTheirTurnMayBeOff) {
    const ScanBody body(*GenericScanBody());
    constexpr double Doubtful = 0.5;
    const ScannedImplants rough(0.03);
    for (const auto& [tooth, truth] : rough.truth) {
        const auto all = body.Find(*rough.mesh, truth({-1, -1, 10}));
        ASSERT_TRUE(all) << all.error().text;
        EXPECT_LT(all->turnError, Doubtful) << "noise alone doesn't hide how it is turned";
        const auto hidden = rough.Without(tooth, [](const vec3d& p) { return p.x > 1.2 && (p.z < 8 || p.y > 0); });
        const auto part = body.Find(*hidden, truth({-1, -1, 10}));
        ASSERT_TRUE(part) << part.error().text;
        EXPECT_GT(part->turnError, Doubtful);
        EXPECT_LT(Degrees(part->pose.x, truth.x), part->turnError);
    }
}

TEST(ScanBodies, AreFoundPartlyCoveredInATurnedUpperJaw) {
    const ScanBody body(*GenericScanBody());
    const ScannedImplants upper(0.01, {{0.6, 0.8, 0}, {-0.8, 0.6, 0}, {0, 0, 1}, {12, -40, 7}}, {24});
    const ToothPose truth = upper.truth.at(24);
    const auto part = upper.Without(24, [](const vec3d& p) { return p.y > 1 || p.z < 5.5; });
    ExpectExact(body.Find(*part, truth({-1, -1, 10})), truth);
    const auto none = upper.Without(24, [](const vec3d& p) { return p.z > 0 && std::hypot(p.x, p.y) < 3; });
    EXPECT_FALSE(body.Find(*none, truth({-3.5, -1, 1})));
}

TEST(ScanBodies, AreFoundByMarkedPlaces) {
    const ScanBody body(*GenericScanBody());
    const ToothPose truth = Noisy().truth.at(46);
    // As exact as hands are. The last place tells how the body is turned.
    const std::vector<ScanBody::Pair> pairs{{{-1.6, 0.2, 10}, truth({-1.3, 0, 9.9})},
                                            {{0, 2.2, 8}, truth({0.3, 2.1, 7.6})},
                                            {{1.6, 0, 7}, truth({1.7, -0.3, 7.3})}};
    for (std::size_t count = 1; count <= pairs.size(); ++count)
        ExpectExact(body.Find(*Noisy().mesh, std::vector(pairs.begin(), pairs.begin() + static_cast<long>(count))),
                    truth);
    EXPECT_FALSE(body.Find(*Noisy().mesh, {{{0, 0, 10}, vec3d(phantom::Head().Truth().teeth.front().tip.data())}}));
}

TEST(ScanBodies, AreFoundInAPaintedPiece) {
    const ScanBody body(*GenericScanBody());
    const ToothPose truth = Noisy().truth.at(46);
    const auto top = Noisy().Without(46, [](const vec3d& p) { return p.z < 8 || std::hypot(p.x, p.y) > 3; });
    ExpectExact(body.FindIn(*top), truth);
    const auto tooth = Noisy().Without(46, [](const vec3d& p) { return p.z < 0 || std::hypot(p.x, p.y - 10) > 3; });
    ASSERT_GT(tooth->Triangles().size(), 100u);
    EXPECT_FALSE(body.FindIn(*tooth));
}

TEST(ScanBodies, AnythingElseIsRefused) {
    const ScanBody body(*GenericScanBody());
    for (const phantom::ToothTruth& tooth : phantom::Head().Truth().teeth)
        if (tooth.fdi == 31 || tooth.fdi == 45 || tooth.fdi == 47) {
            EXPECT_FALSE(body.Find(*Noisy().mesh, vec3d(tooth.tip.data()))) << tooth.fdi;
        }
    EXPECT_FALSE(body.Find(*Noisy().mesh, {0, 0, 100}));
}

TEST(ScanBodies, AreToldFromOthers) {
    const ScanBody right(*GenericScanBody(0)), shorter(*GenericScanBody(1));
    const vec3d click = Noisy().On(36, {-1, 1, 10});
    EXPECT_FALSE(shorter.Find(*Noisy().mesh, click));
    const auto found = FindScanBodies({shorter, right, right}, *Noisy().mesh, click);
    ASSERT_TRUE(found) << found.error().text;
    ASSERT_EQ(found->size(), 2u);  // which of the two it is, the scan doesn't tell
    EXPECT_EQ(found->front().body, 1u);
    // Here the shorter one lies 0.3 mm off, and 0.03 mm away on average.
    EXPECT_FALSE(shorter.Find(*Clean().mesh, Clean().On(36, {-1, 1, 10})));
}
