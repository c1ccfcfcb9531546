/*
 * Checks the outline where a gum profile meets the gum, on shapes whose answer is known by
 * formula. A wavy sheet of gum, a small disc below it and a ball of wax with a flat underside are
 * built, turned over for the second direction and given to FindGumProfile. The last contour found
 * must be about as wide as the wax and lie on the gum.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/waxups/GumProfile.h"

/// A round tooth of wax whose flat underside hangs over a wavy gum.
TEST(GumProfile, IsAsWideAsTheWaxHoweverHighThatBegins) {
    constexpr float Radius = 5, Deep = -1, Seat = 2.4f, Step = 0.25f;
    constexpr int Side = 60, Around = 100;
    const auto gum = [](float x, float y) { return 0.25f * std::sin(3 * std::atan2(y, x)); };
    for (const float begins : {0.f, 1.f, 2.4f, 3.7f})
        for (const float up : {1.f, -1.f}) {
            SCOPED_TRACE(begins * up);
            std::vector<vec3f> places, edge{{0, 0, Deep}};
            std::vector<ml::triangle_ids> triangles, disc;
            for (int i = 0; i <= Side; ++i)
                for (int k = 0; k <= Side; ++k) {
                    const float x = Step * (i - Side / 2), y = Step * (k - Side / 2);
                    places.emplace_back(x, y, gum(x, y));
                    const long long id = i * (Side + 1) + k;
                    if (i == Side || k == Side) continue;
                    triangles.push_back({id, id + Side + 1, id + 1});
                    triangles.push_back({id + 1, id + Side + 1, id + Side + 2});
                }
            for (int i = 0; i < Around; ++i) {
                const double angle = 2 * M_PI * i / Around;
                edge.push_back(vec3f(ml::vec3d(Seat * std::cos(angle), Seat * std::sin(angle), Deep)));
                // Point 0 is the centre and the rim has the numbers 1 to 100; for i = 99 the
                // remainder leads the last triangle back to point 1.
                disc.push_back({0, i + 1, (i + 1) % Around + 1});
            }
            const xPolyDataPtr scan = MakeMesh(places, triangles), inside = MakeMesh(edge, disc),
                               wax = MakeBall(60, Radius, {0, 0, begins + Radius / 2});
            // Flattens the ball below `begins`. Its centre is 2.5 above that, so the flat has a
            // radius of sqrt(25 - 6.25), about 4.33, and the wax widens to 5 further up; the 4.6
            // expected below lies between the two.
            for (vec3f& p : wax->Points()) p.z = std::max(p.z, begins);
            for (xPolyData* const mesh : {scan.get(), inside.get(), wax.get()}) {
                // Changing the sign of both y and z is a half turn about x and not a mirroring, so
                // the triangles keep their winding.
                for (vec3f& p : mesh->Points()) p = {p.x, p.y * up, p.z * up};
                mesh->PointsModified();
            }
            const auto found = waxups::FindGumProfile(scan.get(), wax.get(), inside.get(), {0, 0, up}, false);
            ASSERT_TRUE(found && *found);
            for (const vec3f& p : (*found)->controls.back()) {
                EXPECT_NEAR(std::hypot(p.x, p.y), 4.6, 0.3);
                EXPECT_NEAR(p.z * up, gum(p.x, p.y * up), 0.1);
            }
        }
}
