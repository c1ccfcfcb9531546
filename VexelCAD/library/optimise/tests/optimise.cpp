/*
 * Tests the optimiser through its public interface: bounds and scales, convergence, repeatability,
 * aborting, settings maps, lookup by name and replay. Most optimiser tests fix the seed so that
 * they repeat exactly. The replay test asks for changing seeds instead, so that equal results show
 * that a recording was used.
 */
#include <gmock/gmock.h>

#include <QJsonArray>
#include <cmath>

#include "VexelCAD/library/optimise/xCmaesOptimizer.h"

using namespace xReg2D3D;
using Values = std::vector<double>;
using testing::ElementsAre;

namespace {

/// A bent valley, the usual trial for optimisers; lowest at 1, 1, ...
double Valley(const Values& x) {
    double sum = 0;
    for (std::size_t i = 0; i + 1 < x.size(); ++i)
        sum += 100 * std::pow(x[i + 1] - x[i] * x[i], 2) + std::pow(1 - x[i], 2);
    return sum;
}

xOptimizationParameters Space(Values start, double low, double high) {
    // Read before start is moved from.
    const std::size_t n = start.size();
    return {std::move(start), Values(n, low), Values(n, high), std::nullopt};
}

xCmaesOptimizer::Parameters Usual(TCMAESAlgorighm algorithm, int seed = 7) {
    xCmaesOptimizer::Parameters settings;
    settings.algorithm = algorithm;
    settings.seed = seed;
    settings.sigma = 0.5;
    return settings;
}

TEST(Parameters, FixedOnesKeepTheirValueAndScalesApplyToBounds) {
    // Scales multiply the bounds: 10 * 2 = 20 for the first, 5 * 0.5 = 2.5 and 6 * 0.5 = 3 for the
    // third.
    xOptimizationParameters p({1, 2, 3}, {0, -1, 5}, {10, 1, 6}, Values{2, 1, 0.5});
    EXPECT_THAT(p.getLower(), ElementsAre(0, -1, 2.5));
    EXPECT_THAT(p.getUpper(), ElementsAre(20, 1, 3));
    p.setOptimizableParameters({true, false, true});
    EXPECT_THAT(p.getOptimizableParameters(), ElementsAre(1, 3));
    // Writes through to the first and third values; the held second one keeps its 2. Unscaling
    // divides: 8 / 2 = 4 and 12 / 0.5 = 24.
    p.getOptimizableParameters() = {8, 12};
    EXPECT_THAT(p.getScaledParameters(), ElementsAre(8, 2, 12));
    EXPECT_EQ(p.getUnscaledParameters()[0], 4);
    EXPECT_EQ(p.getUnscaledParameters()[2], 24);
    // Lists of two and three numbers don't fit together.
    EXPECT_THROW(xOptimizationParameters({1, 2}, {1, 2, 3}, std::nullopt), std::runtime_error);
}

TEST(Cmaes, FindsTheLowestPlaceWithEveryAlgorithm) {
    // Relies on the enumerators following each other without gaps.
    for (int algorithm = CMAES; algorithm <= VD_BIPOP; ++algorithm) {
        const bool narrow = algorithm >= SEP_CMAES && algorithm <= SEP_ABIPOP;
        // Variances alone can't follow a bent valley; a stretched bowl they can.
        const auto cost = [&](const Values& x) {
            return narrow ? std::pow(x[0] - 1, 2) + 1e4 * std::pow(x[1] - 1, 2) + 1e2 * std::pow(x[2] - 1, 2)
                          : Valley(x);
        };
        auto settings = Usual(static_cast<TCMAESAlgorighm>(algorithm));
        // Restarts must be allowed, or the strategies of a family would all do the same single
        // run.
        settings.max_restarts = 2;
        EXPECT_LT(cost(xCmaesOptimizer().execute(cost, Space({-1, 2, 0}, -3, 3), settings)), 1e-8) << algorithm;
    }
}

TEST(Cmaes, StaysInBoundsAndReachesThem) {
    const auto cost = [](const Values& x) {
        // Checked on every call, the first one with the start included. The third side has no
        // width, so its value must be exactly 5.
        EXPECT_TRUE(x[0] >= 2 && x[0] <= 3 && x[1] >= -1 && x[1] <= 4 && x[2] == 5);
        return x[0] + (x[1] - 4) * (x[1] - 4);
    };
    // The second range is given the wrong way round, and the start lies outside.
    xOptimizationParameters space({9, 0, 5}, {2, 4, 5}, {3, -1, 5}, std::nullopt);
    const Values best = xCmaesOptimizer().execute(cost, space, Usual(ACMAES));
    // The cost falls straight towards the wall at 2, but is flat at 4, where an error of 1e-4
    // costs just 1e-8; hence the looser tolerance.
    EXPECT_NEAR(best[0], 2, 1e-6);
    EXPECT_NEAR(best[1], 4, 1e-4);
}

TEST(Cmaes, RepeatsItselfOnAnyNumberOfThreads) {
    // This strategy with a perturbed start also draws start points, small populations and steps at
    // random, so those are covered too.
    auto settings = Usual(ABIPOP);
    settings.iterations = 20;
    settings.offspring_lambda = 30;
    settings.max_restarts = 2;
    settings.x0_perturbation = 0.05;
    const auto run = [&](bool threads) {
        settings.multithreaded = threads;
        return xCmaesOptimizer().execute(Valley, Space({-1, 2, 0, 1}, -3, 3), settings);
    };
    // Compares the doubles exactly, without a tolerance.
    EXPECT_EQ(run(false), run(true));
    settings.seed = 8;
    // A different result here shows that the runs above stopped before all seeds reach the same
    // place.
    const Values other = run(true);
    settings.seed = 7;
    EXPECT_NE(run(true), other);
}

TEST(Cmaes, StopsWithTheGenerationInWhichItIsAborted) {
    std::atomic<bool> abort{false};
    // A plain int will do, as multithreaded is unset and the cost runs on one thread.
    int calls = 0;
    const auto cost = [&](const Values& x) {
        // Call 1 is the start and generations end at calls 21, 41 and 61, so call 45 is in the
        // third, which is still finished. The restarts must not begin.
        if (++calls == 45) abort = true;
        return Valley(x);
    };
    auto settings = Usual(ABIPOP);
    settings.offspring_lambda = 20;
    settings.max_restarts = 5;
    xCmaesOptimizer optimizer;
    optimizer.SetAbortRequested(&abort);
    const Values best = optimizer.executeWithAbort(cost, Space({-1, 2}, -3, 3), settings);
    EXPECT_EQ(calls, 61);  // the start and three generations
    EXPECT_LE(Valley(best), Valley({-1, 2}));
}

TEST(Cmaes, SettingsPassThroughAMap) {
    auto settings = Usual(IPOP);
    settings.replay_context = "teeth";
    auto map = settings.toOptimizerParametersMap();
    // Algorithm, seed, sigma and context; unset fields add no entry.
    EXPECT_EQ(map.size(), 4u);
    map["unknown"] = 1;
    const xCmaesOptimizer::Parameters back(map);
    EXPECT_EQ(back.replay_context, "teeth");
    EXPECT_EQ(back.algorithm->Get(), IPOP);
    EXPECT_FALSE(back.iterations);
    // A double isn't converted to the field's type.
    map["iterations"] = 1.5;
    EXPECT_THROW(xCmaesOptimizer::Parameters{map}, std::bad_any_cast);
}

TEST(Cmaes, IsFoundByItsName) {
    EXPECT_NE(dynamic_cast<xCmaesOptimizer*>(xRegisterableOptimizerInterface::Create("CMAES").get()), nullptr);
    // Names are case-sensitive.
    EXPECT_EQ(xRegisterableOptimizerInterface::Create("cmaes"), nullptr);
}

TEST(Cmaes, ReplaysRecordedResultsInAnyOrder) {
    const auto run = [](double start, const char* context = "a") {
        auto settings = Usual(CMAES, 0);  // another seed each time
        // So few generations end far from the lowest place, where runs with different seeds
        // differ.
        settings.iterations = 3;
        settings.replay_context = context;
        return xCmaesOptimizer().execute(Valley, Space({start, 0}, -3, 3), settings);
    };
    xCmaesOptimizer::BeginRecording();
    const Values first = run(1), second = run(2), again = run(1);
    xCmaesOptimizer::EndRecording();
    // Runs after recording has ended, so it must not show up among the three results.
    run(1);
    const QJsonArray results = xCmaesOptimizer::SaveRecordingResults();
    EXPECT_EQ(results.size(), 3);

    xCmaesOptimizer::LoadReplayResults(results);
    xCmaesOptimizer::BeginReplay();
    // Within the tolerance for numbers. The first lookup expects entry 0, which doesn't match, and
    // finds entry 1.
    EXPECT_EQ(run(2 + 1e-12), second);
    // Another context is another signature, so this run is computed afresh, yet it uses up a
    // position.
    EXPECT_NE(run(1, "b"), first);
    // The third lookup expects entry 2, the second run from 1, and so gets that before the first.
    EXPECT_EQ(run(1), again);
    EXPECT_EQ(run(1), first);
    // Both entries for this start are taken by now.
    EXPECT_NE(run(1), first);
    xCmaesOptimizer::EndReplay();
}

}  // namespace
