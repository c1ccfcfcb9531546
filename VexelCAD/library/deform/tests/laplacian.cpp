/*
 * Checks linear solving, surface deformation and flattening against answers that are known
 * beforehand. The solver case multiplies a matrix by a chosen solution and asks for that solution
 * back. The deformation cases set up a region whose leading entries are handles, pass one target
 * per handle and read the moved points. The flattening cases fill a second mesh and compare it
 * with its source by point index. Meshes are generated on the spot, so a point's position follows
 * from its index.
 */
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <Eigen/Dense>

#include <chrono>

#include "VexelCAD/library/deform/Parametrization.h"
#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/tests/sheet.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"

namespace {

TEST(Cholesky, SolvesWhatIsPositiveDefinite) {
    // The grid takes 1600 rows. The last three hold nothing but their diagonal entry, so the
    // factorization also meets unknowns without neighbors.
    constexpr int Side = 40, Count = Side * Side + 3;  // a grid, and rows on their own
    std::vector<Eigen::Triplet<double>> entries;
    for (int i = 0; i < Count; ++i) entries.emplace_back(i, i, 4.01);
    // Fills the lower half alone. A row has at most four neighbors at -1 in the full matrix
    // against 4.01 on the diagonal, so it is strictly dominant and the matrix positive definite,
    // if by a small margin.
    for (int i = 0; i < Side * Side; ++i) {
        if (i % Side) entries.emplace_back(i, i - 1, -1);
        if (i >= Side) entries.emplace_back(i, i - Side, -1);
    }
    Eigen::SparseMatrix<double> lower(Count, Count);
    lower.setFromTriplets(entries.begin(), entries.end());
    ml::sparse::cholesky solver;
    ASSERT_TRUE(solver.factor(lower));
    const Eigen::MatrixXd wanted = Eigen::MatrixXd::Random(Count, 3);
    // The solver works in place: x goes in as the right-hand side and comes out as the solution.
    Eigen::MatrixXd x = lower.selfadjointView<Eigen::Lower>() * wanted;
    solver.solve(x);
    EXPECT_LT((x - wanted).norm(), 1e-10);

    // One negative diagonal entry rules out positive definiteness. The solver held a good factor
    // until now, so it must both report the failure and turn false itself.
    lower.coeffRef(800, 800) = -1;
    EXPECT_FALSE(solver.factor(lower));
    EXPECT_FALSE(solver);
}

TEST(LaplacianDeformation, KeepsTheShapeAtRest) {
    const xPolyDataPtr ball = MakeBall(20, 10, {100, 0, 50}, 0.5f);
    for (const bool invariant : {false, true}) {
        xLaplacianDeformation deformation(ball.get());
        std::vector<int> region;
        for (int i = 0; i < 500; ++i) region.push_back(i);
        // Forty weights make the first forty region entries handles. As region[i] is i, the first
        // forty rest points are exactly their targets, and nothing should move.
        ASSERT_TRUE(deformation.InitializeDeformation(region, std::vector<double>(40, 1), invariant));
        const std::vector<ml::vec3d> rest = deformation.Points();
        ASSERT_TRUE(deformation.ExecuteDeformation(std::span(rest).first(40)));
        for (std::size_t i = 0; i < rest.size(); ++i) ASSERT_LT(distance(rest[i], deformation.Points()[i]), 1e-5);
    }
}

TEST(LaplacianDeformation, TurnsDetailsWithTheirSurface) {
    // Handles all over a ball that turn it: everything else has to follow.
    const xPolyDataPtr ball = MakeBall(24, 10, {}, 0.5f);
    xLaplacianDeformation deformation(ball.get());
    std::vector<int> region;
    // Handles have to come first in the region, so each seventh point goes in before the others.
    for (int i = 0; i < static_cast<int>(ball->Points().size()); i += 7) region.push_back(i);
    const std::size_t handles = region.size();
    for (int i = 0; i < static_cast<int>(ball->Points().size()); ++i)
        if (i % 7) region.push_back(i);
    const auto turned = [](const ml::vec3d& p) {
        return ml::vec3d(std::cos(0.3) * p.x - std::sin(0.3) * p.y, std::sin(0.3) * p.x + std::cos(0.3) * p.y, p.z);
    };
    // A copy, because ExecuteDeformation changes what Points() returns.
    const std::vector<ml::vec3d> rest = deformation.Points();
    std::vector<ml::vec3d> targets;
    // Targets follow the order of the handles in the region, not the order of the mesh points.
    for (std::size_t h = 0; h < handles; ++h) targets.push_back(turned(rest[region[h]]));
    ASSERT_TRUE(deformation.InitializeDeformation(region, std::vector<double>(handles, 10)));
    ASSERT_TRUE(deformation.ExecuteDeformation(targets));
    double worst = 0;
    for (std::size_t i = 0; i < rest.size(); ++i)
        worst = std::max(worst, distance(deformation.Points()[i], turned(rest[i])));
    EXPECT_LT(worst, 0.05);
}

TEST(LaplacianDeformation, LeavesWhatNoHandleHolds) {
    const xPolyDataPtr sheet = MakeSheet(11);
    xLaplacianDeformation deformation(sheet.get());
    // Two islands; only the first has a handle.
    const std::vector<int> region{0, 1, 2, 11, 12, 13, 100, 101, 102, 90};
    // The single weight makes point 0 the handle. Points 90 and 100 to 102 form the other island,
    // which no target holds in place, and 50 lies outside the region; they must stay at rest
    // rather than drift.
    ASSERT_TRUE(deformation.InitializeDeformation(region, std::vector<double>{1}));
    const std::vector<ml::vec3d> rest = deformation.Points();
    ASSERT_TRUE(deformation.ExecuteDeformation(std::vector<ml::vec3d>{{-10, -10, 3}}));
    for (const int i : {100, 101, 102, 90, 50}) EXPECT_LT(distance(deformation.Points()[i], rest[i]), 1e-9) << i;
    EXPECT_NEAR(deformation.Points()[0].z, 3, 1e-3);
    // One handle needs one target, so an empty list is refused.
    EXPECT_FALSE(deformation.ExecuteDeformation({}));
}

TEST(LaplacianDeformation, LiftsRingsAndPatches) {
    const xPolyDataPtr sheet = MakeSheet(41), lifted = MakePolyData();
    // Neighboring points are 0.5 apart on this sheet: center + 6 lies 3 from the middle, on the
    // slope, and center + 18 lies 9 away, where points must stay exactly as they were.
    const int center = 20 * 41 + 20;
    ASSERT_TRUE(xLaplacianDeformation(sheet.get()).LaplacianMeshDeformation(lifted.get(), center, 3, 8, 3));
    EXPECT_NEAR(lifted->Points()[center].z, 1, 0.05);
    EXPECT_GT(lifted->Points()[center + 6].z, 0.2);
    EXPECT_LT(lifted->Points()[center + 6].z, 0.9);
    EXPECT_EQ(lifted->Points()[center + 18], sheet->Points()[center + 18]);

    const xPolyDataPtr patch = MakeSheet(13), offset = MakePolyData();
    // Shrinks the patch from 20 to 6 across. Its 13 points a side are then 0.5 apart like those of
    // the sheet, so center + 4, at x = 2, is under it and center + 14, at x = 7, is well outside.
    for (vec3f& p : patch->Points()) p *= 0.3f;
    ASSERT_TRUE(xLaplacianDeformation(sheet.get()).LaplacianMeshOffset(offset.get(), patch.get(), -0.5f, 3, true));
    EXPECT_NEAR(offset->Points()[center].z, -0.5, 0.03);
    EXPECT_NEAR(offset->Points()[center + 4].z, -0.5, 0.05);
    EXPECT_EQ(offset->Points()[center + 14], sheet->Points()[center + 14]);
    EXPECT_EQ(offset->Points()[0], sheet->Points()[0]);
}

TEST(Parametrization, SpreadsAPatchOverADisc) {
    const xPolyDataPtr sheet = MakeSheet(21), disc = MakePolyData();
    // Bends the sheet into a trough that rises to 5 at both sides, so that flattening has
    // something to do.
    for (vec3f& p : sheet->Points()) p.z = 0.05f * p.x * p.x;
    ASSERT_TRUE(xLibiglLibrary::HARMParametrization(sheet.get(), disc.get()));
    // Corner 0 must land on the rim of a disc of radius 5, and the middle point, 220, close to its
    // center.
    EXPECT_NEAR(length(disc->Points()[0]), 5, 1e-5);
    EXPECT_LT(length(disc->Points()[220]), 0.2);
    for (const auto [a, b, c] : disc->Triangles()) {  // nothing folds over
        const auto p = disc->Points();
        ASSERT_GT(cross(p[b] - p[a], p[c] - p[a]).z, 0);
    }
    const auto samples = xLibiglLibrary::MeshSamplingViaParametrization(sheet.get(), 1);
    // 69 is the number of whole-number grid points strictly inside a circle of radius 5: 81 within
    // or on it, less 12 on the circle itself.
    EXPECT_EQ(samples.size(), 69u);
    EXPECT_TRUE(xLibiglLibrary::MeshSamplingViaParametrization(sheet.get(), 20).empty());

    // A closed surface has no border to open it along, so these methods must refuse it.
    const xPolyDataPtr ball = MakeBall(5);
    EXPECT_FALSE(xLibiglLibrary::HARMParametrization(ball.get(), disc.get()));
    EXPECT_FALSE(xLibiglLibrary::LSCMParametrization(ball.get(), disc.get()));
    EXPECT_FALSE(xLibiglLibrary::ARAPParametrization(ball.get(), disc.get()));
}

TEST(Parametrization, UnrollsWhatCanBeUnrolled) {
    // Part of a tube, whose flat form is known: neither angles nor lengths have to change.
    const xPolyDataPtr sheet = MakeSheet(21), bent = MakePolyData(), flat = MakePolyData();
    bent->DeepCopy(sheet.get());
    // Rolls x onto a circle of radius 6 by arc length. An edge of length 1 becomes a chord of 12
    // sin(1/12), about 0.9988, well within the tolerance of 0.01.
    for (vec3f& p : bent->Points()) p = {6 * std::sin(p.x / 6), p.y, 6 * std::cos(p.x / 6)};
    // Gives the largest relative change of edge length after dividing by the scale of the layout.
    // It reads flat by reference, so it judges whichever method filled it last.
    const auto worst = [&](float scale) {
        float error = 0;
        for (const auto& [a, b, c] : sheet->Triangles())
            for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c)})
                error = std::max(error, std::abs(distance(flat->Points()[from], flat->Points()[to]) / scale /
                                                     distance(sheet->Points()[from], sheet->Points()[to]) -
                                                 1));
        return error;
    };
    ASSERT_TRUE(xLibiglLibrary::ARAPParametrization(bent.get(), flat.get()));
    EXPECT_LT(worst(20), 0.01);
    ASSERT_TRUE(xLibiglLibrary::SLIMParametrization(bent.get(), 20, flat.get()));
    EXPECT_LT(worst(0.75f), 0.01);
    ASSERT_TRUE(xLibiglLibrary::SCAFParametrization(bent.get(), 20, flat.get()));
    EXPECT_LT(worst(0.2f), 0.01);
    ASSERT_TRUE(xLibiglLibrary::LSCMParametrization(bent.get(), flat.get()));
    // The scale is taken from the layout itself here: edge 0 to 1 has length 1 on the sheet, so
    // its flat length is the scale.
    EXPECT_LT(worst(distance(flat->Points()[0], flat->Points()[1])), 0.02);
}

}  // namespace
