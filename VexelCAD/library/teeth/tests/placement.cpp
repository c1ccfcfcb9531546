/*
 * Places library crowns on prepared phantom teeth and compares them with the teeth that stood
 * there before. Most tests build the same head twice, whole and with stumps, scan the second, take
 * its true margins as sites and hand both to PlaceCrowns, whose poses come in the order of the
 * sites. The placed bodies are then measured against the whole head, their neighbours, the gum or
 * the other jaw. Further cases bend the jaw, turn the patient, or leave no room, where placing has
 * to fail.
 */
#include <gmock/gmock.h>

#include <map>

#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/teeth/AdaptToBite.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Turns the phantom's true margins into sites, in the phantom's order. The direction is the plain
// z axis out of the gum, down for upper teeth, and not the tooth's own lean.
std::vector<teeth::CrownSite> Sites(const phantom::Head& head) {
    std::vector<teeth::CrownSite> sites;
    for (const auto& margin : head.Truth().margins) {
        teeth::CrownSite site{margin.fdi, {}, {0, 0, teeth::IsUpper(margin.fdi) ? -1.f : 1.f}};
        for (const auto& p : margin.line) site.margin.push_back(vec3f(p.data()));
        sites.push_back(site);
    }
    return sites;
}

/// How far the points of one body are from the other, at the nearest; below 0 when some lie in it.
float Gap(xPolyData* a, xPolyData* closed) {
    const auto tree = closed->polygon_tree();
    float gap = 1e9f;
    for (const vec3f& p : a->Points()) {
        // A ray from inside a closed body leaves it once more than it enters, so an odd number of
        // hits means inside. The second body must be closed for this; that is why pontics, not
        // open crowns, are passed as such.
        const bool inside = tree->hits({vec3d(p), {.31, .23, .92}}).size() % 2;
        const float distance = std::sqrt(tree->closest(p).distance2);
        gap = std::min(gap, inside ? -distance : distance);
    }
    return gap;
}

/// From cheek to tongue, a little below the top.
double Depth(xPolyData* tooth, bool upper) {
    // Height is -z in the upper jaw, whose teeth point down. Only points 1.5 to 2.5 below the top
    // count, and without any in that band the result would be far below 0.
    float top = -1e9f, low = 1e9f, high = -1e9f;
    for (const vec3f& p : tooth->Points()) top = std::max(top, upper ? -p.z : p.z);
    for (const vec3f& p : tooth->Points())
        if (std::abs(top - (upper ? -p.z : p.z) - 2) < .5) low = std::min(low, p.x), high = std::max(high, p.x);
    return high - low;
}

}  // namespace

TEST(PlacedCrowns, StandLikeTheTeethThatWereThereAndTouchTheirNeighbours) {
    // A single tooth, two apart in one jaw and two side by side. The teeth of one case must share
    // a jaw, as the first alone decides which is scanned.
    for (const std::vector<int>& stumps : {std::vector{36}, {16, 13}, {24, 25}}) {
        phantom::HeadOptions options;
        options.missing = {18, 28, 38, 48};
        const phantom::Head whole(options);
        // Set only after `whole` was built, so that the two heads differ in nothing but the
        // stumps.
        options.stumps = stumps;
        const phantom::Head prepared(options);
        const auto jaw = teeth::IsUpper(stumps[0]) ? phantom::Jaw::Upper : phantom::Jaw::Lower;
        const xPolyDataPtr scan = ToMesh(prepared.Scan({.jaw = jaw, .triangles = 80'000}));
        const std::vector<teeth::CrownSite> sites = Sites(prepared);
        ASSERT_EQ(sites.size(), stumps.size());
        const auto poses = teeth::PlaceCrowns(sites, scan.get(), nullptr);
        ASSERT_TRUE(poses) << poses.error().text;

        // Begins with the prepared teeth as placed; neighbours that still stand are added when
        // they are first needed.
        std::map<int, xPolyDataPtr> bodies;
        for (std::size_t i = 0; i < sites.size(); ++i)
            bodies[sites[i].tooth] =
                teeth::PlacedTooth((*teeth::FindLibraryTooth(sites[i].tooth))->pontic.get(), (*poses)[i]);
        for (const int tooth : stumps) {
            const xPolyDataPtr before = ToMesh(whole.Tooth(tooth));
            double old[6], now[6];
            before->GetBounds(old);
            bodies[tooth]->GetBounds(now);
            // Compares four sides across and the biting end: the lowest z of an upper tooth, the
            // highest of a lower one. The end towards the root is left out.
            for (const int side : {0, 1, 2, 3, teeth::IsUpper(tooth) ? 4 : 5})
                EXPECT_NEAR(now[side], old[side], 1.6) << tooth << ", side " << side;
            // The sites follow the phantom's margins and not `stumps`, so the index of the pose
            // has to be looked up.
            const auto own = std::ranges::find(sites, tooth, &teeth::CrownSite::tooth) - sites.begin();
            const auto crown = teeth::PlacedTooth((*teeth::FindLibraryTooth(tooth))->crown.get(), (*poses)[own]);
            if (teeth::PlaceOf(tooth) > 3) {
                const bool upper = teeth::IsUpper(tooth);
                EXPECT_NEAR(Depth(crown.get(), upper), Depth(before.get(), upper), .8) << tooth;
            }
            for (const int next : {-1, 1}) {
                const int neighbour = teeth::NumberOf(teeth::OrderOf(tooth) + next);
                // For 24 beside 25 the placed body is there already and is kept, so the two new
                // crowns are tested against each other and not against a stump.
                if (!bodies.contains(neighbour)) bodies[neighbour] = ToMesh(prepared.Tooth(neighbour));
                // Neither a gap nor an overlap beyond .02, as Gap goes below 0 where points lie
                // inside.
                EXPECT_NEAR(Gap(crown.get(), bodies[neighbour].get()), 0, .02) << tooth << " and " << neighbour;
            }
        }
    }
}

TEST(PlacedCrowns, MeetTheOtherJawAndFollowTheRowAcrossAGap) {
    phantom::HeadOptions options;
    // Without 36 the stump of 37 has no tooth next to it, and 35 beyond the gap has to show the
    // way of the row.
    options.missing = {18, 28, 36, 38, 48};
    const phantom::Head whole(options);
    options.stumps = {37};
    options.opening = 0;
    const phantom::Head prepared(options);
    const xPolyDataPtr scan = ToMesh(prepared.Scan({.triangles = 80'000})),
                       bite = ToMesh(prepared.Scan({.jaw = phantom::Jaw::Upper, .triangles = 80'000}));
    const std::vector<teeth::CrownSite> sites = Sites(prepared);
    const auto poses = teeth::PlaceCrowns(sites, scan.get(), bite.get());
    ASSERT_TRUE(poses) << poses.error().text;
    const vec3d truth = ml::normalized(vec3d(ToMesh(whole.Tooth(35))->GetPointsCenter()) -
                                       vec3d(ToMesh(whole.Tooth(37))->GetPointsCenter()));
    // The sign counts: y must point from 37 to 35, less than about 18 degrees off.
    EXPECT_GT(ml::dot(ml::normalized((*poses)[0].y), truth), .95);
    const xPolyDataPtr crown =
        teeth::PlacedCrown(sites[0], (*teeth::FindLibraryTooth(37))->crown.get(), (*poses)[0], bite.get());
    // The least room over the crown. Rays start 3 below each point, so that a point already
    // through the other jaw still meets its surface: t = 3.5 leaves .5 free, t = 2.8 gives -.2.
    double free = 100;
    for (const vec3f& p : crown->Points())
        if (const auto hit = bite->polygon_tree()->first_hit({vec3d(p) - vec3d(0, 0, 3), {0, 0, 1}}, 0, 20))
            free = std::min(free, hit.t - 3);
    EXPECT_GT(free, -.01);
    EXPECT_LT(free, 1.5);

    // What would just miss the other jaw is made higher.
    const xPolyDataPtr above = teeth::PlacedTooth(bite.get(), teeth::ToothPose().Moved({0, 0, .4 - free}));
    // The other jaw was shifted by .4 - free, so the crown as placed before would miss it by .4.
    // The new pose has to close that to less than .05.
    const auto higher = teeth::PlaceCrowns(sites, scan.get(), above.get());
    ASSERT_TRUE(higher) << higher.error().text;
    const std::array others{above.get()};
    const xPolyDataPtr raised = teeth::PlacedTooth((*teeth::FindLibraryTooth(37))->crown.get(), (*higher)[0]);
    EXPECT_LT(std::ranges::min(teeth::WaysToBite(raised->Points(), (*higher)[0].z, others)), .05);

    // A jaw that bites into the stump leaves no place.
    const teeth::ToothPose down = teeth::ToothPose().Moved({0, 0, -6});
    // With the upper jaw 6 lower, placing must fail, and the message has to name the tooth.
    const auto refused = teeth::PlaceCrowns(sites, scan.get(), teeth::PlacedTooth(bite.get(), down).get());
    ASSERT_FALSE(refused);
    EXPECT_THAT(refused.error().text, testing::HasSubstr("37"));

    // It stands the same however the patient lies.
    const double c = std::cos(.5), s = std::sin(.5);
    // A tilt of half a radian about x, then a turn of as much about z, then a shift. The three
    // axes are unit vectors at right angles, so nothing is stretched and distances can be
    // compared.
    const teeth::ToothPose turn{{c, s, 0}, {-s * c, c * c, s}, {s * s, -c * s, c}, {20, -30, 5}};
    teeth::CrownSite turned = sites[0];
    for (vec3f& p : turned.margin) p = vec3f(turn(vec3d(p)));
    // Turn leaves out the shift, which a direction must not take.
    turned.direction = vec3f(turn.Turn(vec3d(turned.direction)));
    const auto again = teeth::PlaceCrowns({&turned, 1}, teeth::PlacedTooth(scan.get(), turn).get(),
                                          teeth::PlacedTooth(bite.get(), turn).get());
    ASSERT_TRUE(again);
    // The origin and one point on each axis pin down a pose. Placing and then turning must give
    // what turning and then placing gives, within .15.
    for (const vec3d& p : {vec3d(0, 0, 0), vec3d(5, 0, 0), vec3d(0, 5, 0), vec3d(0, 0, 4)})
        EXPECT_LT(ml::distance((*again)[0](p), turn((*poses)[0](p))), .15);
}

TEST(PlacedCrowns, OfFrontTeethPassTheOtherJawInsteadOfEndingBeforeIt) {
    phantom::HeadOptions options;
    options.missing = {18, 28, 38, 48};
    options.opening = 0;
    const phantom::Head whole(options);
    options.stumps = {11, 21};
    const phantom::Head prepared(options);
    const xPolyDataPtr scan = ToMesh(prepared.Scan({.jaw = phantom::Jaw::Upper, .triangles = 80'000})),
                       bite = ToMesh(prepared.Scan({.triangles = 80'000}));
    const std::vector<teeth::CrownSite> sites = Sites(prepared);
    const auto poses = teeth::PlaceCrowns(sites, scan.get(), bite.get());
    ASSERT_TRUE(poses) << poses.error().text;
    for (std::size_t i = 0; i < sites.size(); ++i) {
        const auto shape = (*teeth::FindLibraryTooth(sites[i].tooth))->crown;
        const xPolyDataPtr crown = teeth::PlacedCrown(sites[i], shape.get(), (*poses)[i], bite.get());
        // Index 4 is the lowest z, where the edge of an upper front tooth lies. Had the crown been
        // cut short at the lower teeth, it would end too high here.
        EXPECT_NEAR(crown->GetBounds()[4], ToMesh(whole.Tooth(sites[i].tooth))->GetBounds()[4], .5);
        const std::array others{bite.get()};
        EXPECT_GT(std::ranges::min(teeth::WaysToBite(crown->Points(), {0, 0, -1}, others)), -.05);
    }
}

TEST(PlacedCrowns, FollowTheFallAndTheLeanOfTheTeethThatAreLeft) {
    phantom::HeadOptions options;
    options.missing = {18, 28, 38, 48};
    const phantom::Head whole(options);
    for (const int tooth : {36, 11}) {
        options.stumps = {tooth};
        const phantom::Head prepared(options);
        const bool upper = teeth::IsUpper(tooth);
        const xPolyDataPtr scan =
            ToMesh(prepared.Scan({.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 200'000}));
        std::vector<teeth::CrownSite> sites = Sites(prepared);
        const xPolyDataPtr before = ToMesh(whole.Tooth(tooth));
        // Both are copies taken before bending. The margin's own points are bent below, so a
        // reference would change the rule halfway through.
        const vec3f middle(before->GetPointsCenter()), margin = sites[0].margin[0];
        // First molars stand low between their neighbours, and front teeth lean to the lip.
        const auto bend = [&](vec3f& p) {
            // A lower tooth sinks by 1.5 at the middle and by about .55 at 6 along y, so its
            // neighbours fall less than it did. An upper one is sheared: what lies 9 below the
            // margin's first point moves by -1.8 in y.
            const float away = (p.y - middle.y) / 6;
            if (upper)
                p.y += .2f * (p.z - margin.z);
            else
                p.z -= 1.5f * std::exp(-away * away);
        };
        // Scan, lost tooth and margin are bent alike, so the bent tooth remains the truth to
        // compare with.
        for (const std::span<vec3f> points : {scan->Points(), before->Points(), std::span(sites[0].margin)})
            std::ranges::for_each(points, bend);
        // The points were written in place, so the meshes have to be told before anything is
        // measured on them.
        scan->PointsModified(), before->PointsModified();
        const auto poses = teeth::PlaceCrowns(sites, scan.get(), nullptr);
        ASSERT_TRUE(poses) << poses.error().text;
        const auto crown = teeth::PlacedTooth((*teeth::FindLibraryTooth(tooth))->crown.get(), (*poses)[0]);
        const auto top = [&](xPolyData* mesh) {
            return *std::ranges::max_element(mesh->Points(), {}, [&](const vec3f& p) { return upper ? -p.z : p.z; });
        };
        EXPECT_NEAR(top(crown.get()).z, top(before.get()).z, .5) << tooth;
        // On a molar another cusp may be the highest, so its place along y is held only loosely.
        EXPECT_NEAR(top(crown.get()).y, top(before.get()).y, upper ? 1 : 5);
    }
}

TEST(PlacedCrowns, PonticsFillTheGapOfABridge) {
    phantom::HeadOptions options;
    options.missing = {36};
    options.stumps = {35, 37};
    const phantom::Head head(options);
    const xPolyDataPtr scan = ToMesh(head.Scan({.triangles = 80'000}));
    std::vector<teeth::CrownSite> sites = Sites(head);
    // An empty margin makes it a pontic. It goes in front, so unit 0 is the pontic and 1 and 2 are
    // the crowns that carry it.
    sites.insert(sites.begin(), {36, {}, {}});
    const auto poses = teeth::PlaceCrowns(sites, scan.get(), nullptr);
    ASSERT_TRUE(poses) << poses.error().text;
    std::vector<xPolyDataPtr> units;
    for (std::size_t i = 0; i < sites.size(); ++i)
        units.push_back(teeth::PlacedTooth((*teeth::FindLibraryTooth(sites[i].tooth))->pontic.get(), (*poses)[i]));
    for (const int abutment : {1, 2}) EXPECT_NEAR(Gap(units[0].get(), units[abutment].get()), 0, .05);
    // The bite is even, and the pontic rests on the gum.
    double box[6], other[6];
    units[0]->GetBounds(box);
    units[2]->GetBounds(other);
    EXPECT_NEAR(box[5], other[5], .8);
    // Straight down from 5 above the middle of the pontic. Nothing stands there in the scan, so
    // the first hit is the gum, which the pontic's lowest point must meet within .8.
    const auto gum =
        scan->polygon_tree()->first_hit({{(box[0] + box[1]) / 2, (box[2] + box[3]) / 2, box[5] + 5}, {0, 0, -1}});
    EXPECT_NEAR(gum.point.z, box[4], .8);

    // Takes away one of the two carrying teeth. A pontic needs one on either side, so placing must
    // fail and name 36.
    sites.pop_back();
    EXPECT_THAT(teeth::PlaceCrowns(sites, scan.get(), nullptr).error().text, testing::HasSubstr("36"));
}
