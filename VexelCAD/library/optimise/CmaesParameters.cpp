/*
 * Converts the optimiser's optional settings to and from a map keyed by name, with one list of
 * fields serving both directions so that the names can't drift apart.
 */
#include "VexelCAD/library/optimise/xCmaesOptimizer.h"

namespace xReg2D3D {
namespace {

template <class Parameters, class Visit>
void ForEachField(Parameters& p, Visit&& visit) {
    visit("iterations", p.iterations);
    visit("xtolerance", p.xtolerance);
    visit("ftolerance", p.ftolerance);
    visit("sigma", p.sigma);
    visit("x0_perturbation", p.x0_perturbation);
    visit("max_restarts", p.max_restarts);
    visit("multithreaded", p.multithreaded);
    visit("offspring_lambda", p.offspring_lambda);
    visit("algorithm", p.algorithm);
    visit("debug_plot", p.debug_plot);
    visit("seed", p.seed);
    visit("replay_context", p.replay_context);
}

}  // namespace

auto xCmaesOptimizer::Parameters::fromOptimizerParametersMap(const Settings& map) -> Parameters {
    Parameters parameters;
    ForEachField(parameters, [&]<class T>(const char* name, std::optional<T>& field) {
        // The stored type must be exactly T: a double 1.5 under an int field throws
        // std::bad_any_cast instead of being rounded. Names that match no field are ignored.
        if (const auto found = map.find(name); found != map.end()) field = std::any_cast<T>(found->second);
    });
    return parameters;
}

auto xCmaesOptimizer::Parameters::toOptimizerParametersMap() const -> Settings {
    Settings map;
    ForEachField(*this, [&](const char* name, const auto& field) {
        // Unset fields leave no key, so they come back unset.
        if (field) map.emplace(name, *field);
    });
    return map;
}

}  // namespace xReg2D3D
