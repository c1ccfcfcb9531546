/*
 * Cuts the wax of a made-up patient into one body per tooth and checks the bodies against what is
 * known of that patient. Scan turns the phantom's wax into a mesh, with triangles left out on
 * request, and Sites lists the teeth with their true margins. The tests unite the parts of a
 * bridge again, close wax that is open to its teeth, and expect a refusal where wax and sites
 * don't fit.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/waxups/PartWaxup.h"
#include "testing/phantom/head.h"

namespace {

// Built at the first call and shared by the tests after that. 35 and 37 are stumps; 36 between
// them isn't one and serves as the pontic.
const phantom::Head& Patient() {
    static const phantom::Head head([] {
        phantom::HeadOptions options;
        options.stumps = {35, 37};
        return options;
    }());
    return head;
}

/// The wax without the triangles around which `misses` holds.
xPolyDataPtr Scan(const phantom::WaxupOptions& options, const std::function<bool(const vec3f&)>& misses = {}) {
    const phantom::Mesh wax = Patient().Waxup(options);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : wax.points) points.emplace_back(p[0], p[1], p[2]);
    // A triangle goes when its first corner is missed, so a hole gets a jagged rim. The points all
    // stay, which keeps the numbers in the remaining triangles valid.
    for (const auto& [a, b, c] : wax.triangles)
        if (!misses || !misses(points[a])) triangles.push_back({a, b, c});
    return MakeMesh(points, triangles);
}

// A tooth without a line in the truth keeps an empty margin, which marks a pontic. The sites keep
// the order of `teeth`, so that has to be the order along the arch.
std::vector<waxups::Site> Sites(const std::vector<int>& teeth) {
    std::vector<waxups::Site> sites;
    for (const int tooth : teeth) sites.push_back({tooth, {}, {0, 0, 1}});
    for (const phantom::MarginTruth& truth : Patient().Truth().margins)
        for (waxups::Site& site : sites)
            if (site.tooth == truth.fdi)
                for (const phantom::Point& p : truth.line) site.margin.emplace_back(p.data());
    return sites;
}

// 7 mm above the cervix along z, or the origin for a tooth that the truth doesn't have.
vec3f TopOf(int tooth) {
    for (const phantom::ToothTruth& truth : Patient().Truth().teeth)
        if (truth.fdi == tooth) return vec3f(truth.cervix.data()) + vec3f(0, 0, 7);
    return {};
}

}  // namespace

TEST(PartWaxup, GivesABridgeBackWhenItsPartsAreUnited) {
    const xPolyDataPtr bridge = Scan({.teeth = {35, 36, 37}});
    const double all = bridge->ComputeVolume();
    const auto parts = waxups::PartWaxup(bridge.get(), Sites({35, 36, 37}));
    ASSERT_TRUE(parts) << parts.error().text;
    std::vector<xPolyData*> bodies;
    for (const xPolyDataPtr& part : *parts) {
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(part.get()));
        // An even share among three would be a third; half of that rules out a part that is only a
        // scrap.
        EXPECT_GT(part->ComputeVolume(), all / 6);
        bodies.push_back(part.get());
    }
    const auto united = UniteAll(bodies, Job::Silent());
    ASSERT_TRUE(united) << united.error().text;
    // Neighbours hold the same slice, so united they are one region and the slice counts once in
    // the volume.
    EXPECT_EQ((*united)->GetNumberOfRegions(), 1);
    EXPECT_NEAR((*united)->ComputeVolume(), all, all * 1e-4);
}

TEST(PartWaxup, ClosesWhatWasScannedOnItsModel) {
    for (const std::vector<int>& teeth : {std::vector{35, 37}, {35, 36, 37}}) {
        // The scan is a temporary that is gone after this statement, while the parts are still
        // read below.
        const auto parts = waxups::PartWaxup(Scan({.teeth = teeth, .open = true}).get(), Sites(teeth));
        ASSERT_TRUE(parts) << parts.error().text;
        const double all = Scan({.teeth = teeth})->ComputeVolume();
        double sum = 0;
        for (const xPolyDataPtr& part : *parts) {
            EXPECT_TRUE(xMeshLibrary::IsMeshClosed(part.get()));
            // A slice held by two neighbours counts twice in this sum, unlike in the united volume
            // of the test above.
            sum += part->ComputeVolume();
        }
        EXPECT_NEAR(sum, all, all * 0.1);  // half a millimetre went with the opening
    }
}

TEST(PartWaxup, RefusesScansOfOtherTeethAndNamesTheTooth) {
    const vec3f top = TopOf(35);
    const struct {
        const char* what;
        std::vector<int> teeth;
        phantom::WaxupOptions wax;
        std::function<bool(const vec3f&)> misses;
        // Has to occur in the error, so that a case can't pass by being refused for another
        // reason.
        const char* told;
    } cases[]{{"a side", {35}, {.teeth = {35}}, [=](const vec3f& p) { return p.x > top.x; }, "margin"},
              {"its top", {35}, {.teeth = {35}}, [=](const vec3f& p) { return distance(p, top) < 3; }, "hole"},
              {"one tooth", {35, 37}, {.teeth = {35}}, {}, "margin"},
              {"teeth beside it", {35}, {.teeth = {35, 36, 37}}, {}, "beside"},
              {"the pontic", {35, 36, 37}, {.teeth = {35, 37}}, {}, "cover"},
              {"the top of a bridge",
               {35, 36, 37},
               {.teeth = {35, 36, 37}, .open = true},
               [=](const vec3f& p) { return distance(p, top) < 3; },
               "hole"}};
    for (const auto& one : cases) {
        const auto parts = waxups::PartWaxup(Scan(one.wax, one.misses).get(), Sites(one.teeth));
        ASSERT_FALSE(parts) << one.what;
        EXPECT_NE(parts.error().text.find(one.told), std::string::npos) << one.what << ": " << parts.error().text;
        // The teeth used here all begin with 3, so this holds whichever of them is named.
        EXPECT_NE(parts.error().text.find("Tooth 3"), std::string::npos) << parts.error().text;
    }
}
