#include <gtest/gtest.h>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/SurfaceMatch.h"
#include "testing/phantom/head.h"

using namespace ml;
using namespace ml::matching;

namespace {

/// What a scanner gives of a part of the lower jaw, in its own frame.
struct Scanned {
    std::vector<vec3f> Points, Truth;
    std::vector<triangle_ids> Triangles;

    Scanned(const phantom::HeadOptions& patient, phantom::ScanOptions options, float from, float to,
            const Matrix* frame = nullptr) {
        const phantom::Mesh mesh = phantom::Head(patient).Scan(options);
        std::vector<int> ids(mesh.points.size(), -1);
        for (const auto& corners : mesh.triangles) {
            if (std::any_of(corners.begin(), corners.end(),
                            [&](auto id) { return mesh.points[id][0] < from || mesh.points[id][0] > to; }))
                continue;
            triangle_ids triangle{};
            for (std::size_t k = 0; k < 3; ++k) {
                int& id = ids[corners[k]];
                if (id < 0) {
                    id = int(Points.size());
                    const vec3f place(mesh.points[corners[k]].data());
                    Truth.push_back(place);
                    Points.push_back(frame ? registration::MovePoint(*frame, place) : place);
                }
                triangle[k] = id;
            }
            Triangles.push_back(triangle);
        }
    }
    operator Scan() const { return {Points, Triangles}; }
    double Error(const Match& match) const {
        double worst = 0;
        for (std::size_t i = 0; i < Points.size(); ++i)
            worst = std::max<double>(worst, distance(registration::MovePoint(match.Move, Points[i]), Truth[i]));
        return worst;
    }
};

constexpr Matrix Unmoved{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
constexpr Matrix Turned{0, -1, 0, 12, 0, 0, -1, -40, 1, 0, 0, 75, 0, 0, 0, 1};

}  // namespace

TEST(SurfaceMatch, FindsWhatBothScansShow) {
    phantom::ScanOptions old, fresh;
    old.triangles = 60'000;
    fresh.triangles = 80'000;
    fresh.noise = 0.015;
    phantom::HeadOptions waxed;  // the teeth that the model lacks
    waxed.missing = {18, 28, 38, 48};
    phantom::ScanOptions based = old;
    based.closed = true;

    const Scanned model({}, old, -99, 99), right({}, old, -99, 8);
    struct Case {
        const char* Name;
        Scanned Moving;
        const Scanned& Still;
    };
    phantom::ScanOptions rough = old;
    rough.noise = 0.15;  // so that half of it lies a tenth of a millimetre away
    const Case cases[] = {{"a third in common", {{}, fresh, -9, 99, &Turned}, right},
                          {"a waxup", {waxed, old, -99, 99, &Turned}, model},
                          {"a model with a base", {{}, based, -99, 99, &Turned}, model}};
    for (const Case& one : cases) {
        const auto match = FindMatch(one.Moving, one.Still);
        ASSERT_TRUE(match) << one.Name;
        EXPECT_LT(one.Moving.Error(*match), 0.02) << one.Name;
        EXPECT_LT(match->Distance, 0.03) << one.Name;
    }
    const Scanned coarse({}, rough, -99, 99, &Turned);
    const auto near = FindMatch(coarse, model);
    ASSERT_TRUE(near);
    EXPECT_LT(coarse.Error(*near), 0.6) << "its own noise";
    EXPECT_GT(near->Distance, 0.07);

    // A start that is a little off does as well; one that is far off isn't taken for a match.
    Matrix start = FindMatch(cases[1].Moving, model)->Move;
    start[3] += 1, start[7] -= 0.7;
    const auto refined = RefineMatch(cases[1].Moving, model, start);
    ASSERT_TRUE(refined);
    EXPECT_LT(cases[1].Moving.Error(*refined), 0.02);
    Job cancelled;
    cancelled.Cancel();
    EXPECT_FALSE(RefineMatch(cases[1].Moving, model, start, cancelled));
    start[3] += 9;
    EXPECT_FALSE(RefineMatch(cases[1].Moving, model, start));
}

TEST(SurfaceMatch, RefusesWhatIsAnotherSurface) {
    phantom::ScanOptions options, upper;
    options.triangles = upper.triangles = 40'000;
    upper.jaw = phantom::Jaw::Upper;
    phantom::HeadOptions other;
    other.seed = 100;  // the most alike
    const Scanned model({}, options, -99, 99), right({}, options, -99, -1);
    EXPECT_FALSE(FindMatch(Scanned(other, options, -99, 99, &Turned), model)) << "another patient";
    options.noise = 0.1;
    const Scanned rough(other, options, -99, 99);
    options.noise = 0;
    EXPECT_FALSE(RefineMatch(rough, model, Unmoved)) << "another patient whose scan is rough, from the best start";
    EXPECT_FALSE(FindMatch(Scanned({}, upper, -99, 99, &Turned), model)) << "the other jaw";
    EXPECT_FALSE(FindMatch(Scanned({}, options, 1, 99, &Turned), right)) << "nothing in common";
    EXPECT_FALSE(FindMatch(Scanned({}, options, 200, 300), model)) << "nothing at all";
}
