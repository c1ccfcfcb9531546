/*
 * Adapts the general minimiser to the optimiser interface and registers it under a name for
 * creation at run time. Every way of executing ends in Run, which puts bounds and start in order,
 * describes the run by a signature and returns a replayed result if there is one. Otherwise it
 * turns the settings into options, minimises and offers the result for recording. Only the
 * variants with abort pass on the abort flag.
 */
#include "VexelCAD/library/optimise/xCmaesOptimizer.h"

#include <QJsonArray>
#include <algorithm>
#include <chrono>
#include <fstream>
#include <limits>

#include "VexelCAD/library/optimise/CmaesReplay.h"
#include "VexelCAD/library/optimise/cma_es.h"

namespace xReg2D3D {
namespace {

using Values = std::vector<double>;
constexpr double Epsilon = std::numeric_limits<double>::epsilon();

QJsonArray Numbers(const Values& values) {
    QJsonArray array;
    for (const double value : values) array.append(value);
    return array;
}

// Describes what decides a run, for matching in a replay. Most defaults are filled in, so an unset
// value equals its default given explicitly; tolerances, population and context appear only when
// set, so there unset differs from any value. The debug plot is left out as it doesn't affect the
// result.
QJsonObject BuildCmaesSignature(const Values& x0, const Values& lower, const Values& upper, double sigma, int lambda,
                                const xCmaesOptimizer::Parameters& settings) {
    QJsonObject signature{{"dims", static_cast<int>(x0.size())},
                          {"x0", Numbers(x0)},
                          {"lower", Numbers(lower)},
                          {"upper", Numbers(upper)},
                          {"sigma", sigma},
                          {"x0Perturbation", settings.x0_perturbation.value_or(0)},
                          {"lambda", lambda},
                          {"algorithm", settings.algorithm.value_or(SEP_AIPOP).Get()},
                          {"iterations", settings.iterations.value_or(-1)},
                          {"maxRestarts", settings.max_restarts.value_or(0)},
                          {"multithreaded", settings.multithreaded.value_or(false)},
                          {"seed", settings.seed.value_or(0)}};
    if (settings.ftolerance) signature["ftolerance"] = *settings.ftolerance;
    if (settings.xtolerance) signature["xtolerance"] = *settings.xtolerance;
    if (settings.offspring_lambda) signature["offspringLambda"] = *settings.offspring_lambda;
    if (settings.replay_context) signature["context"] = QString::fromStdString(*settings.replay_context);
    return signature;
}

// A fifth of the narrowest range: widths 6 and 10 give 1.2. A side without width would give a step
// near zero, so the step is 1 then. Needs ordered bounds, as a reversed pair counts as a negative
// width.
double StepFor(const Values& lower, const Values& upper) {
    double narrowest = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < lower.size(); ++i) narrowest = std::min(narrowest, upper[i] - lower[i]);
    const double step = 0.2 * std::max(narrowest, Epsilon);
    return step > Epsilon ? step : 1.0;
}

/// The rows of the table of algorithms are alike: five families of three strategies.
void SetAlgorithm(TCMAESAlgorighm algorithm, ml::optimise::cma_options& options) {
    using namespace ml::optimise;
    // Depends on the numeric order of both enumerations: algorithm 7 is family 2 with strategy 1,
    // so a diagonal covariance with growing populations.
    const int family = algorithm / 3;
    options.strategy = static_cast<restart>(algorithm % 3);
    options.active = family == 1 || family == 3;
    // With the few parameters that we have, the full matrix costs no more than the one extra direction.
    options.shape = family == 2 || family == 3 ? covariance::diagonal : covariance::full;
}

Values Run(const xOptimizerInterface::Cost& cost, xOptimizationParameters& parameters,
           const xCmaesOptimizer::Parameters& settings, const std::atomic<bool>* abort) {
    // Copies, so that the swapping and clamping below leave the caller's parameters alone.
    Values x0 = parameters.getOptimizableParameters(), lower = parameters.getOptimizableLower(),
           upper = parameters.getOptimizableUpper();
    const double around = settings.x0_perturbation.value_or(0);
    Values low(x0.size()), high(x0.size());
    for (std::size_t i = 0; i < x0.size(); ++i) {
        // Must come before the clamps, which need lower <= upper. at() throws if there are fewer
        // bounds than values.
        if (lower.at(i) > upper.at(i)) std::swap(lower[i], upper[i]);
        x0[i] = std::clamp(x0[i], lower[i], upper[i]);
        // The start box is cut at the bounds: a start of 9 in 2 to 3 becomes 3, and with 0.05
        // around it the box is 2.95 to 3.
        low[i] = std::clamp(x0[i] - around, lower[i], upper[i]);
        high[i] = std::clamp(x0[i] + around, lower[i], upper[i]);
    }
    const double sigma = settings.sigma.value_or(StepFor(lower, upper));
    const int lambda = settings.offspring_lambda.value_or(-1);
    // Built from the ordered bounds and clamped start, so inputs that lead to the same run share a
    // signature.
    const QJsonObject signature = BuildCmaesSignature(x0, lower, upper, sigma, lambda, settings);
    // A hit skips the cost function altogether and isn't recorded again.
    if (auto recorded = replay::TryReplayCmaesResult(signature, static_cast<int>(x0.size()))) return *recorded;

    ml::optimise::cma_options options;
    SetAlgorithm(settings.algorithm.value_or(SEP_AIPOP).Get(), options);
    // An unset population, -1 here, becomes 0, which lets the minimiser choose.
    options.population = std::max(lambda, 0);
    options.step = sigma;
    options.parallel = settings.multithreaded.value_or(false);
    options.restarts = settings.max_restarts.value_or(0);
    if (settings.iterations) {
        options.generations = *settings.iterations;
        // Also caps runs with larger populations: 20 iterations of 30 allow 600 evaluations, so a
        // doubled population gets 10 generations.
        options.evaluations = *settings.iterations *
                              (lambda > 0 ? lambda : ml::optimise::default_population(static_cast<int>(x0.size())));
    }
    if (settings.ftolerance) options.value_tolerance = *settings.ftolerance;
    if (settings.xtolerance) options.point_tolerance = *settings.xtolerance;
    if (around > Epsilon) {
        // The options only view these vectors, which must live until minimise returns.
        options.start_low = low;
        options.start_high = high;
    }
    options.seed = static_cast<unsigned>(settings.seed.value_or(0));
    // Zero asks for a new seed each time. The signature keeps the zero, so such runs can still be
    // matched in a replay.
    if (options.seed == 0) options.seed = std::chrono::steady_clock::now().time_since_epoch().count();
    // Keeps the pointer, so the flag must outlive the run.
    if (abort) options.stop = [abort] { return abort->load(); };
    // Declared outside the block because the options point to it during the whole run.
    std::ofstream plot;
    if (settings.debug_plot.value_or(false)) {
        plot.open("cmaesDebug.dat");
        options.trace = &plot;
    }

    Values best = ml::optimise::minimise(cost, x0, lower, upper, options).best;
    // An aborted run is recorded as well, with the best it had found.
    replay::RecordCmaesResult(signature, best);
    return best;
}

}  // namespace

const std::string xCmaesOptimizer::identifier = "CMAES";

// Initialising this constant is what registers the optimiser. The identifier has to be defined
// above it, since dynamic initialisation follows the order of definition within a source file.
template <>
const bool xRegisterableOptimizer<xCmaesOptimizer>::msRegistered = xRegisterableOptimizerInterface::GetRegistry()
                                                                       .emplace(xCmaesOptimizer::identifier,
                                                                                &xCmaesOptimizer::CreateSelf)
                                                                       .second;

std::unique_ptr<xOptimizerInterface> xCmaesOptimizer::CreateSelf() {
    return std::make_unique<xCmaesOptimizer>();
}

Values xCmaesOptimizer::execute(Cost cost, xOptimizationParameters parameters, const Settings& settings) {
    // Throws std::bad_any_cast, before any work is done, if a setting has the wrong type.
    return execute(std::move(cost), std::move(parameters), Parameters(settings));
}

Values xCmaesOptimizer::execute(Cost cost, xOptimizationParameters parameters, Parameters settings) {
    // No flag is passed, so a requested abort doesn't stop this variant.
    return Run(cost, parameters, settings, nullptr);
}

Values xCmaesOptimizer::executeWithAbort(Cost cost, xOptimizationParameters parameters, const Settings& settings) {
    return executeWithAbort(std::move(cost), std::move(parameters), Parameters(settings));
}

Values xCmaesOptimizer::executeWithAbort(Cost cost, xOptimizationParameters parameters, Parameters settings) {
    // Without a flag set, a null pointer makes this the same as execute.
    return Run(cost, parameters, settings, m_abort);
}

}  // namespace xReg2D3D
