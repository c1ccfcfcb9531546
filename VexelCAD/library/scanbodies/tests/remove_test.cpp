#include <gtest/gtest.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/scanbodies/RemoveScanBodies.h"
#include "VexelCAD/library/scanbodies/tests/ScannedImplants.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

int CountRims(xPolyData& mesh) {
    return ml::topology::compute_boundary_paths(mesh.Triangles(), *mesh.point_poly_connectivity()).size();
}

}  // namespace

TEST(ScanBodies, GiveWayToTheGumUnderThem) {
    const auto body = GenericScanBody();
    const teeth::ToothPose turned{{0, 0.6, 0.8}, {0, -0.8, 0.6}, {1, 0, 0}, {30, -20, 5}};
    for (const auto& [teeth, pose] : {std::pair(std::vector{36, 46}, turned), {std::vector{24}, teeth::ToothPose()}}) {
        const ScannedImplants scan(0.01, pose, teeth);
        std::vector<StandingScanBody> standing;
        vtkNew<vtkUnsignedCharArray> colors;
        colors->SetName("Colors");
        for (const ml::vec3f& p : scan.mesh->Points())
            colors->InsertNextValue(std::ranges::any_of(scan.truth, [&](const auto& one) {
                const vec3d own = one.second.Inverse()(vec3d(p));
                return own.z > 0 && std::hypot(own.x, own.y) < 2.4;
            }));
        scan.mesh->GetPointData()->AddArray(colors);
        for (const auto& [tooth, truth] : scan.truth) standing.push_back({body.get(), truth});
        const auto removed = RemoveScanBodies(scan.mesh.get(), standing);
        ASSERT_TRUE(removed) << removed.error().text;
        EXPECT_EQ(CountRims(**removed), CountRims(*scan.mesh)) << "closed, and the scan still ends where it did";
        // The same jaw before anything stood in it.
        const phantom::Jaw jaw = teeth.front() < 30 ? phantom::Jaw::Upper : phantom::Jaw::Lower;
        const xPolyDataPtr gum = MakeArch({.jaw = jaw, .triangles = 200'000});
        const auto truth = gum->polygon_tree();
        EXPECT_EQ((*removed)->GetPointData()->GetArray("Colors")->GetRange()[1], 0) << "the scan bodies' colour stays";
        const teeth::ToothPose back = pose.Inverse();
        for (const auto& [tooth, where] : scan.truth) {
            double worst = 0;
            int seen = 0;
            for (const ml::vec3f& p : (*removed)->Points())
                if (distance(vec3d(p), where({0, 0, 2})) < 5) {
                    const auto near = truth->closest(ml::vec3f(back(vec3d(p))));
                    worst = std::max(worst, std::sqrt(static_cast<double>(near.distance2)));
                    ++seen;
                }
            EXPECT_GT(seen, 100) << tooth;
            EXPECT_LT(worst, 0.15) << tooth;
        }
    }
}
