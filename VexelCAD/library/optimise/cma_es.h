#pragma once

#include <functional>
#include <iosfwd>
#include <optional>
#include <span>
#include <vector>

/// Evolution with an adapted covariance matrix: finds a low place of a function of a few dozen numbers that has no
/// derivative, is noisy or has many dents.
namespace ml::optimise {

enum class covariance { full, diagonal };
/// What follows a run that ended: `growing` doubles the population, `alternating` also has short runs with small ones.
enum class restart { none, growing, alternating };

struct cma_options {
    covariance shape = covariance::full;
    bool active = true;  ///< learns from the worst candidates too
    restart strategy = restart::none;
    int restarts = 0;
    int population = 0;                           ///< 0: by the number of parameters
    double step = 0.3;                            ///< standard deviation of the first generation
    std::optional<int> generations, evaluations;  ///< at most, in each run
    double value_tolerance = 1e-12, point_tolerance = 1e-12;
    std::span<const double> start_low, start_high;  ///< each run starts in this box; empty: at the start point
    unsigned long long seed = 1;
    bool parallel = false;          ///< the function may be called by several threads at a time
    std::function<bool()> stop;     ///< asked once a generation
    std::ostream* trace = nullptr;  ///< gets evaluations, best value and step of each generation
};

struct cma_result {
    std::vector<double> best;
    double value = 0;
    int evaluations = 0;
};

/// The lowest place seen, from a start point in the box [lower, upper]; the start itself counts. Values that aren't
/// numbers count as the worst. The same seed gives the same result, also when parallel.
cma_result minimise(const std::function<double(std::vector<double>)>& cost, std::span<const double> start,
                    std::span<const double> lower, std::span<const double> upper, const cma_options& options);

int default_population(int parameters);

}  // namespace ml::optimise
