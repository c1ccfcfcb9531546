#include <gtest/gtest.h>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/PhotoFit.h"
#include "VexelCAD/library/ml/turned.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// A row of balls for teeth, and what a camera in front of them sees.
struct Row {
    std::vector<vec3d> middles{{-15, 6, 0}, {-7, 1.5, -1}, {0.5, 0, 0}, {9, 1, -0.5}, {17, 7, 0.5}};
    std::vector<double> sizes{4, 3.5, 5, 4.5, 3.8};
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;

    Row() {
        constexpr int rings = 24, around = 2 * rings;
        for (std::size_t ball = 0; ball < middles.size(); ++ball) {
            const long long first = static_cast<long long>(points.size());
            for (int i = 0; i <= rings; ++i)
                for (int k = 0; k < around; ++k) {
                    const double up = M_PI * i / rings, side = 2 * M_PI * k / around;
                    points.emplace_back(middles[ball] + vec3d(std::sin(up) * std::cos(side),
                                                              std::sin(up) * std::sin(side), std::cos(up)) *
                                                            sizes[ball]);
                }
            for (int i = 0; i < rings; ++i)
                for (int k = 0; k < around; ++k) {
                    const long long a = first + i * around + k, b = first + i * around + (k + 1) % around;
                    triangles.push_back({a, a + around, b + around});
                    triangles.push_back({a, b + around, b});
                }
        }
    }
    /// The light comes from above here, and the mouth isn't quite dark.
    ml::matching::PhotoGrid TakePhoto() const {
        ml::matching::PhotoGrid photo{160, 50, {}, {}, {-24, -20, -7.5}, {1, 0, 0}, {0, 0, 1}, 0.3};
        const vec3d light = ml::normalized(vec3d(0.2, -1, 0.5));
        for (int row = 0; row < photo.rows; ++row)
            for (int column = 0; column < photo.columns; ++column) {
                const double x = photo.corner.x + column * photo.pixel, z = photo.corner.z + row * photo.pixel;
                double nearest = 1e9, shade = 0.1;
                for (std::size_t i = 0; i < middles.size(); ++i) {
                    const vec3d off(x - middles[i].x, 0, z - middles[i].z);
                    const double deep = sizes[i] * sizes[i] - length2(off);
                    if (deep < 0 || middles[i].y - std::sqrt(deep) > nearest) continue;
                    nearest = middles[i].y - std::sqrt(deep);
                    shade = 0.3 + 0.6 * std::max(0., dot(vec3d(off.x, -std::sqrt(deep), off.z), light) / sizes[i]);
                }
                photo.brightness.push_back(static_cast<float>(shade));
                photo.counts.push_back(1);
            }
        return photo;
    }
};

}  // namespace

TEST(PhotoFit, BringsTeethBackToWhereThePhotographShowsThem) {
    Row row;
    const ml::matching::PhotoGrid photo = row.TakePhoto();
    const std::vector<vec3f> there = row.points;
    for (vec3f& p : row.points)
        p = vec3f(ml::turned(ml::turned(vec3d(p), {0, 0, 1}, 0.07), {0, 1, 0}, -0.05) * 1.04 + vec3d(1.2, 0, -1));
    const auto move = ml::matching::FitToPhoto(photo, row.points, row.triangles);
    ASSERT_TRUE(move);
    float before = 0, after = 0;
    for (std::size_t i = 0; i < there.size(); ++i) {
        const auto off = [&](const vec3f& p) { return std::hypot(p.x - there[i].x, p.z - there[i].z); };
        before = std::max(before, off(row.points[i]));
        after = std::max(after, off(vec3f(ml::registration::MovePoint(*move, row.points[i]))));
    }
    EXPECT_GT(before, 2);
    EXPECT_LT(after, 0.35);
}
