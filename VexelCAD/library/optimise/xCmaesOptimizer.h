#pragma once

#include <atomic>
#include <optional>

#include "VexelCAD/library/optimise/xOptimizer.h"

class QJsonArray;

namespace xReg2D3D {

/// Recordings hold these numbers. IPOP restarts with growing populations, BIPOP with small ones in between; A learns
/// from bad candidates too; SEP has a variance for each parameter alone; VD is SEP with one more direction.
enum TCMAESAlgorighm : int {
    CMAES = 0,
    IPOP = 1,
    BIPOP = 2,
    ACMAES = 3,
    AIPOP = 4,
    ABIPOP = 5,
    SEP_CMAES = 6,
    SEP_IPOP = 7,
    SEP_BIPOP = 8,
    SEP_ACMAES = 9,
    SEP_AIPOP = 10,
    SEP_ABIPOP = 11,
    VD_CMAES = 12,
    VD_IPOP = 13,
    VD_BIPOP = 14,
};

class xCMAESAlgorithm {
public:
    xCMAESAlgorithm(TCMAESAlgorighm algorithm) : m_algorithm(algorithm) {}
    TCMAESAlgorighm Get() const { return m_algorithm; }

private:
    TCMAESAlgorighm m_algorithm;
};

/// Minimises a cost over the free parameters within their bounds. A replayed session gets the results of the recorded
/// one instead, without any search.
class xCmaesOptimizer : public xOptimizer<xCmaesOptimizer>, public xRegisterableOptimizer<xCmaesOptimizer> {
public:
    /// In a settings map each set field stands under its name.
    struct Parameters {
        std::optional<int> iterations;  ///< generations of one run, and with the population its evaluations
        std::optional<double> xtolerance, ftolerance;
        std::optional<double> sigma;            ///< first step; otherwise a fifth of the narrowest range
        std::optional<double> x0_perturbation;  ///< runs start up to this far from the values
        std::optional<int> max_restarts;
        std::optional<bool> multithreaded;  ///< the cost is called by several threads at a time
        std::optional<int> offspring_lambda;
        std::optional<xCMAESAlgorithm> algorithm;   ///< SEP_AIPOP otherwise
        std::optional<bool> debug_plot;             ///< writes each generation to cmaesDebug.dat
        std::optional<int> seed;                    ///< without one, or with 0, every run is another one
        std::optional<std::string> replay_context;  ///< tells runs with equal numbers apart in a recording

        Parameters() = default;
        /// Throws std::bad_any_cast for a value of another type. Unknown names don't matter.
        Parameters(const Settings& map) : Parameters(fromOptimizerParametersMap(map)) {}
        static Parameters fromOptimizerParametersMap(const Settings& map);
        Settings toOptimizerParametersMap() const;
    };

    static const std::string identifier;
    static std::unique_ptr<xOptimizerInterface> CreateSelf();

    std::vector<double> execute(Cost cost, xOptimizationParameters parameters, const Settings& settings) override;
    std::vector<double> execute(Cost cost, xOptimizationParameters parameters, Parameters settings);
    /// The same, but ends with the generation in which the flag becomes true, with the best place until then.
    std::vector<double> executeWithAbort(Cost cost, xOptimizationParameters parameters, const Settings& settings);
    std::vector<double> executeWithAbort(Cost cost, xOptimizationParameters parameters, Parameters settings);
    /// The caller's flag, which outlives all runs that may read it. Null: none.
    void SetAbortRequested(const std::atomic<bool>* flag) { m_abort = flag; }

    /// For the recorder of sessions; from any thread. Recordings keep the array as it is.
    static void BeginRecording();
    static void EndRecording();
    static QJsonArray SaveRecordingResults();
    static void LoadReplayResults(const QJsonArray& entries);
    static void BeginReplay();
    static void EndReplay();

private:
    const std::atomic<bool>* m_abort = nullptr;
};

}  // namespace xReg2D3D
