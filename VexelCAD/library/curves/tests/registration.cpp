/*
 * Moves points by a known transform and checks that the registration classes find it again or undo
 * it. The landmark tests compare with VTK's own fit, which solves the same problem for known
 * pairs. The closest point tests have to find the pairs themselves, so they start near the answer
 * and measure what is left with Misfit. Failures are caught by an observer for error events that
 * counts them.
 */
#include <vtkCallbackCommand.h>
#include <vtkLandmarkTransform.h>

#include "VexelCAD/library/curves/registration/Points2PointsTransform.h"
#include "VexelCAD/library/curves/tests/scans.h"

using namespace xMeshLibrary;
using testing::Each;

namespace {

/// A bump that looks the same from no two sides.
std::vector<vec3f> Bump() {
    // 41 by 31 points, 0.5 apart. The shift in the cosine and the x * y term break the symmetry;
    // with a symmetric shape, a wrong pose could fit as well as the right one.
    std::vector<vec3f> points;
    for (int x = -20; x <= 20; ++x)
        for (int y = -15; y <= 15; ++y)
            points.emplace_back(0.5f * x, 0.5f * y, 3 * std::sin(0.2f * x) * std::cos(0.25f * y + 1) + 0.02f * x * y);
    return points;
}

vtkSmartPointer<vtkTransform> SmallMove() {
    const auto moved = vtkSmartPointer<vtkTransform>::New();
    // About 0.18 in length, well below the spacing of 0.5, so that closest points begin near their
    // true partners.
    moved->Translate(0.1, -0.08, 0.12);
    moved->RotateWXYZ(1, 1, 2, -1);
    return moved;
}

vtkSmartPointer<vtkPoints> Place(const std::vector<vec3f>& points, vtkTransform* where) {
    auto placed = MakePoints(points);
    TransformPoints(placed, where, false);
    return placed;
}

// One tolerance serves the whole matrix, for rotation and translation alike. The printed index
// counts by rows: 3, 7 and 11 are the translation.
void ExpectEqual(vtkLinearTransform* a, vtkLinearTransform* b, double tolerance) {
    a->Update();
    b->Update();
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(a->GetMatrix()->GetData()[i], b->GetMatrix()->GetData()[i], tolerance) << i;
}

}  // namespace

TEST(LandmarkTransform, FitsAsTheToolkitDoes) {
    vtkNew<vtkTransform> moved;
    moved->Translate(1, 2, 3);
    // A large turn is fine here, because a fit to known pairs needs no starting pose.
    moved->RotateWXYZ(140, 1, 2, 3);
    moved->Scale(2, 2, 2);
    auto source = Bump();
    const auto target = Place(source, moved);
    // With an error left over, both solvers have to agree on the best compromise and not just on
    // an exact answer.
    for (std::size_t i = 0; i < source.size(); i += 3) source[i].x += 0.2f;  // no perfect fit
    for (const std::size_t count : {std::size_t(1), std::size_t(2), std::size_t(3), source.size()})
        for (const int mode : {6, 7, 12})
            for (const int svd : {0, 1}) {
                // Fewer than four points don't determine an affine fit. Two points leave the turn
                // about their own line open, so the SVD may settle on another one than the
                // toolkit.
                if (count < 4 && (mode == 12 || (svd == 1 && count == 2))) continue;
                vtkNew<xLandmarkTransform> ours;
                vtkNew<vtkLandmarkTransform> toolkit;
                const auto from = MakePoints({source.begin(), source.begin() + long(count)});
                const auto all = Read(target);
                const auto to = MakePoints({all.begin(), all.begin() + long(count)});
                ours->SetSourceLandmarks(from);
                ours->SetTargetLandmarks(to);
                ours->SetMode(mode);
                ours->SetUseJacobiSVD(svd);
                toolkit->SetSourceLandmarks(from);
                toolkit->SetTargetLandmarks(to);
                toolkit->SetMode(mode);
                SCOPED_TRACE(testing::Message() << count << " points, mode " << mode << ", svd " << svd);
                ExpectEqual(ours, toolkit, 1e-4);
            }
}

TEST(LandmarkTransform, WeightsDecideAndNoWeightIsAnError) {
    vtkNew<xLandmarkTransform> fit;
    // The first three pairs say "5 along x". The fourth contradicts them, and its weight of 0 must
    // silence it.
    fit->SetSourceLandmarks(MakePoints({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}}));
    fit->SetTargetLandmarks(MakePoints({{5, 0, 0}, {6, 0, 0}, {5, 1, 0}, {0, 0, 0}}));
    vtkNew<vtkFloatArray> weights;
    for (const float w : {1.f, 1.f, 1.f, 0.f}) weights->InsertNextValue(w);
    fit->SetWeights(weights);
    // Lies off the plane of the three weighted points: a fit that mirrored instead of rotating
    // would bring it to z = -2.
    double p[3] = {0, 0, 2};
    fit->TransformPoint(p, p);
    EXPECT_THAT(vec3d(p), IsNear(vec3f(5, 0, 2), 1e-5));

    int errors = 0;
    vtkNew<vtkCallbackCommand> observer;
    observer->SetClientData(&errors);
    observer->SetCallback([](vtkObject*, unsigned long, void* data, void*) { ++*static_cast<int*>(data); });
    fit->AddObserver("ErrorEvent", observer);
    weights->Fill(0);
    // Filling the array changes the weights but not the fit itself, so the fit is marked as
    // changed before the update.
    fit->Modified();
    fit->Update();
    EXPECT_EQ(errors, 1);
    // The translation along x from the earlier fit outlives the failed one.
    EXPECT_NEAR(fit->GetMatrix()->GetElement(0, 3), 5, 1e-5);
}

TEST(IterativeClosestPoint, RegistersScansThatOverlapByAThird) {
    const phantom::Head head;
    // The parts share the range from 0.412 to 0.588. That is 0.176 of the points, or 30% of each
    // part's 0.588.
    const auto target = MakePartOfScan(head, {.triangles = 200000, .noise = 0.02}, 0, 0.588);
    const auto source = MakePartOfScan(head, {.triangles = 170000, .noise = 0.02}, 0.412, 1);
    vtkNew<vtkTransform> moved;
    moved->Translate(1.6, -1.2, 1);
    moved->RotateWXYZ(8, 1, 0.5, -1);
    // Only the source moves, so the registration should find the inverse of this transform.
    TransformPoints(source->GetPoints(), moved, false);

    vtkNew<xIterativeClosestPointTransform> icp;
    icp->SetSource(source.get());
    icp->SetTarget(target.get());
    icp->GetLandmarkTransform()->SetMode(xLandmarkTransform::RigidBody);
    icp->SetMaximumNumberOfLandmarks(10000);
    // 70% of each part has no counterpart in the other. Pairs made there would pull the fit away,
    // and would inflate the error if they were counted in it.
    icp->SetPercentageOfOutliers(0.7f);
    icp->SetPercentageOfOutliersForErrorComputation(0.7f);
    for (const int stopEarly : {0, 1}) {
        icp->SetCheckMeanDistance(stopEarly);
        icp->Update();
        ASSERT_TRUE(icp->GetStatus());
        // Without the check on the mean distance all iterations must run; with it, the loop has to
        // end sooner.
        EXPECT_EQ(icp->GetNumberOfIterations() < icp->GetMaximumNumberOfIterations(), stopEarly == 1);
        const Misfit misfit(source.get(), icp, moved);
        EXPECT_LT(misfit.distance, 0.02);
        EXPECT_LT(misfit.angle, 0.05);
        EXPECT_LT(icp->GetFinalDistanceError(), 0.15);
    }
}

TEST(IterativeClosestPoint, EverySettingUndoesASmallMove) {
    // Both meshes start from the same points, so a perfect fit exists and the limits below can be
    // far tighter than for the noisy scans.
    const xPolyDataPtr target = MakeMesh(Bump(), {}), source = MakeMesh(Bump(), {});
    const auto moved = SmallMove();
    TransformPoints(source->GetPoints(), moved, false);
    // The first entry changes nothing and tests the defaults; each of the others starts from those
    // defaults in a new object.
    const std::function<void(xIterativeClosestPointTransform*)> settings[] = {
        [](auto*) {},
        [](auto* icp) { icp->SetWeightComputationMode(2); },
        [](auto* icp) { icp->SetWeightComputationMode(3); },
        [](auto* icp) { icp->SetNumberOfKdTreeResults(3); },
        [](auto* icp) { icp->RandomizeLandmarksOn(), icp->SetMaximumNumberOfLandmarks(300); },
        [](auto* icp) { icp->StartByMatchingCentroidsOn(), icp->SetPercentageOfOutliers(0.1f); },
        [](auto* icp) { icp->CheckMeanDistanceOn(), icp->SetMaximumMeanDistance(1e-5f); },
        [](auto* icp) { icp->SetErrorComputationMode(2), icp->SetDistanceLimit(1); }};
    for (std::size_t i = 0; i < std::size(settings); ++i) {
        // Names the entry in the list when a check fails, as the lambdas have no names.
        SCOPED_TRACE(i);
        vtkNew<xIterativeClosestPointTransform> icp;
        icp->SetSource(source.get());
        icp->SetTarget(target.get());
        settings[i](icp);
        icp->Update();
        ASSERT_TRUE(icp->GetStatus());
        const Misfit misfit(source.get(), icp, moved);
        EXPECT_LT(misfit.distance, 1e-3);
        EXPECT_LT(misfit.angle, 1e-2);
        EXPECT_LT(icp->GetFinalError(), 5e-3);
    }
}

TEST(IterativeClosestPoint, FailuresAreReportedAndLeaveTheMatrix) {
    const xPolyDataPtr bump = MakeMesh(Bump(), {}), far = MakeMesh(Bump(), {}), empty = MakePolyData();
    // At 100 above the bump, no pair can come within the distance limit of 2 that the last setting
    // uses.
    for (vec3f& p : far->Points()) p.z += 100;
    // Each entry takes away something the fit can't do without: the source, the target's points,
    // all weight, all pairs as outliers, or all pairs by distance.
    const std::function<void(xIterativeClosestPointTransform*)> settings[] = {
        [&](auto* icp) { icp->ReleaseSource(); }, [&](auto* icp) { icp->SetTarget(empty.get()); },
        [&](auto* icp) { icp->SetSourceWeights(std::vector<float>(bump->GetNumberOfPoints(), 0)); },
        [&](auto* icp) { icp->SetPercentageOfOutliers(1); },
        [&](auto* icp) { icp->SetTarget(far.get()), icp->SetDistanceLimit(2), icp->SetMaximumNumberOfIterations(1); }};
    for (std::size_t i = 0; i < std::size(settings); ++i) {
        SCOPED_TRACE(i);
        vtkNew<xIterativeClosestPointTransform> icp;
        int errors = 0;
        vtkNew<vtkCallbackCommand> observer;
        observer->SetClientData(&errors);
        observer->SetCallback([](vtkObject*, unsigned long, void* data, void*) { ++*static_cast<int*>(data); });
        icp->AddObserver("ErrorEvent", observer);
        // A valid source and target come first, so that only the setting applied afterwards can
        // cause the failure.
        icp->SetSource(bump.get());
        icp->SetTarget(bump.get());
        settings[i](icp);
        icp->Modified();
        icp->Update();
        EXPECT_FALSE(icp->GetStatus());
        EXPECT_GE(errors, 1);
        // The largest float stands for "no result", so a caller who compares errors never mistakes
        // a failure for a good fit.
        EXPECT_EQ(icp->GetFinalError(), std::numeric_limits<float>::max());
    }
}

TEST(Points2Points, BothWaysAndFailures) {
    const auto source = MakePoints(Bump()), moved = Place(Bump(), SmallMove());
    for (const bool toolkit : {false, true}) {
        vtkNew<vtkTransform> found;
        // The transform holds an unrelated move beforehand; the result must replace it and not add
        // to it.
        found->Translate(9, 9, 9);
        ASSERT_TRUE(Points2PointsTransform(source, moved, found, true, toolkit));
        // The transform found leads from the source to the moved points, the opposite direction to
        // the tests with Misfit.
        ExpectEqual(found, SmallMove(), 5e-3);
        EXPECT_FALSE(Points2PointsTransform(source, MakePoints({}), found, true, toolkit));
    }
    vtkNew<vtkTransform> similar, found;
    similar->Translate(1, 2, 3);
    similar->RotateZ(30);
    similar->Scale(2, 2, 2);
    const xPolyDataPtr a = MakeCube(), b = MakeCube();
    TransformPoints(b->GetPoints(), similar, false);
    // Points correspond by their ids, so no search is needed, and a turn of 30 degrees with a
    // scale of 2 comes back almost exactly.
    ASSERT_TRUE(RegisterCorrespondantMeshes(a.get(), b.get(), found));
    ExpectEqual(found, similar, 1e-5);
    EXPECT_FALSE(RegisterCorrespondantMeshes(a.get(), MakeBall(4).get(), found));
}
