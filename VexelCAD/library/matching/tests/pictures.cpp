#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/PictureMatch.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// What a camera far away sees of some teeth, in a picture that lies flat, is turned and has another size.
struct Photo {
    std::vector<vec3f> teeth{{-20, 9, 2}, {-12, -3, 0}, {-4, -8, -1}, {4, -8, -1.5f}, {13, -2, 1}, {21, 10, 3}};
    std::vector<vec3f> marks;
    vec3d view = ml::normalized(vec3d(0.2, 1, -0.15));

    Photo() {
        const vec3d right = ml::normalized(cross(view, vec3d(0, 0, 1))), up = cross(right, view);
        constexpr double scale = 4.2, turn = 0.3;
        for (const vec3f& tooth : teeth) {
            const double x = dot(vec3d(tooth), right), y = dot(vec3d(tooth), up);
            marks.emplace_back(vec3d(100 + scale * (x * std::cos(turn) - y * std::sin(turn)), 7,
                                     50 + scale * (x * std::sin(turn) + y * std::cos(turn))));
        }
    }
    static constexpr vec3d Front{0, -1, 0};
    /// How far from where the teeth are seen the marks come to lie.
    double Error(const ml::matching::PictureMatch& match) const {
        double worst = 0;
        for (std::size_t i = 0; i < teeth.size(); ++i) {
            const vec3d off(ml::registration::MovePoint(match.Move, marks[i]) - teeth[i]);
            worst = std::max(worst, length(cross(off, view)));
        }
        return worst;
    }
};

}  // namespace

TEST(PictureMatch, FindsThePoseWhereTheUserLooksFromAnotherSide) {
    const Photo photo;
    const vec3d guess = ml::normalized(photo.view + vec3d(0.15, 0, 0.12));
    const auto match = ml::matching::MatchPicture(photo.marks, photo.Front, photo.teeth, guess);
    ASSERT_TRUE(match);
    EXPECT_LT(photo.Error(*match), 0.05);
    EXPECT_LT(match->Distance, 0.05);
}

TEST(PictureMatch, TakesTheUsersViewWithTwoPoints) {
    Photo photo;
    const std::span marks(photo.marks), teeth(photo.teeth);
    const auto match = ml::matching::MatchPicture(marks.last(2), photo.Front, teeth.last(2), photo.view);
    ASSERT_TRUE(match);
    EXPECT_LT(photo.Error(*match), 0.001);
    const std::vector<vec3f> same(2, photo.teeth[0]);
    EXPECT_FALSE(ml::matching::MatchPicture(marks.last(2), photo.Front, same, photo.view));
    EXPECT_FALSE(ml::matching::MatchPicture(same, photo.Front, teeth.last(2), photo.view));
}
