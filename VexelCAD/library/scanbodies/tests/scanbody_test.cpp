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

/// The scan without what lies in a part of the scan body's frame.
xPolyDataPtr Without(const ToothPose& pose, const std::function<bool(const vec3d&)>& hidden) {
    const ToothPose back = pose.Inverse();
    xPolyData& scan = *Noisy().mesh;
    vtkNew<vtkCellArray> kept;
    for (const ml::triangle_ids& t : scan.Triangles())
        if (!hidden(back(vec3d(scan.Points()[t[0]])))) kept->InsertNextCell({t[0], t[1], t[2]});
    xPolyDataPtr rest = MakePolyData();
    rest->SetPoints(scan.GetPoints());
    rest->SetPolys(kept);
    return rest;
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
    const auto side = Without(truth, [](const vec3d& p) { return p.y > 0.6 || p.z < 6; });
    ExpectExact(body.Find(*side, truth({-1, -1, 10})), truth);
    const auto flat = Without(truth, [](const vec3d& p) { return p.x > 0.6; });
    const auto fit = body.Find(*flat, truth({-1.6, 0, 10}));
    ASSERT_FALSE(fit);
    EXPECT_NE(fit.error().text.find("turned"), std::string::npos) << fit.error().text;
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
    EXPECT_EQ(FindWhichScanBody({shorter, right}, *Noisy().mesh, click), 1u);
    EXPECT_FALSE(FindWhichScanBody({right, right}, *Noisy().mesh, click));
}
