/*
 * Checks that a guide on a scan of the wrong jaw is refused with a message that names the jaw it
 * shows. The design is for the lower jaw both times, while the scanned arch is first an upper and
 * then a lower one.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"

namespace {

/// Around a molar of the right side, seen from where the jaw bites.
GuideWorkflow::Area DrawRegion(xPolyData* scan, double up) {
    GuideWorkflow::Area area;
    // 120 steps of 3 degrees go once around a circle of radius 8. A ray that misses the scan adds
    // no point, so the outline may have fewer.
    for (int i = 0; i < 120; ++i) {
        const double angle = i * M_PI / 60;
        const ml::vec3d from(-22 + 8 * std::cos(angle), 20 + 8 * std::sin(angle), 1000 * up);
        if (const auto hit = scan->polygon_tree()->first_hit({from, {0, 0, -up}}))
            area.Outline.emplace_back(ml::vec3f(hit.point));
    }
    return area;
}

}  // namespace

TEST(GuideWorkflow, TellsThatTheScanShowsTheOtherJaw) {
    GuideRecipe recipe;
    recipe.Shape.Samples = 100;
    recipe.Shape.Margins.fill(4);
    GuideSupport& support = recipe.Supports.emplace_back();
    support.Name = "36";
    support.Sleeve = {{21, 27, 5}, {0, 0, -1}, {1, 0, 0}, 5, 5};
    for (const phantom::Jaw jaw : {phantom::Jaw::Upper, phantom::Jaw::Lower}) {
        GuideDesign design;
        design.jaw = xDocument::Mandible;
        const bool isOther = jaw == phantom::Jaw::Upper;
        const MeshPtr scan = MakeArch({.jaw = jaw, .triangles = 20'000});
        for (const Role& role : {Roles::Model, GuideWorkflow::Undercut}) design.meshes[{role, 0}] = scan;
        const GuideWorkflow::Area region = DrawRegion(scan.get(), isOther ? -1 : 1);
        const Status made = GuideWorkflow::MakeGuide({region}, recipe, {})(design, Job::Silent());
        // The right jaw fails as well, as the outline lies around x = -22 and the sleeve at x =
        // 21. Its different reason shows that the jaw message isn't given for just any failure.
        ASSERT_FALSE(made);
        const char* const reason = isOther ? "shows the upper jaw" : "doesn't reach under the sleeves";
        EXPECT_NE(made.error().text.find(reason), std::string::npos) << made.error().text;
    }
}
