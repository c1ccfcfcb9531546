/*
 * Finds the implant parameters with the lowest cost in stages: a coarse search over the whole
 * space, an axial adjustment, a narrower search around the result, and a second adjustment. One
 * cost object and one optimizer serve all searches of a tooth, so a base height or a lean that is
 * set on the cost carries over into what follows. The optimizer works in scaled units, while
 * sizes, angles and bounds are written here in real ones; sets are therefore scaled before a
 * search and results unscaled after it. A cancel shows up as a false Report and ends the work
 * without a result.
 */
#include "VexelView/positioning/Optimisation.h"

#include "VexelCAD/library/optimise/xCmaesOptimizer.h"
#include "VexelView/positioning/AbutmentChoice.h"
#include "VexelView/positioning/AxialAdjustment.h"
#include "VexelView/positioning/PositioningLog.h"

namespace positioning {
namespace {

using xReg2D3D::xCmaesOptimizer;
using xReg2D3D::xOptimizationParameters;

/// The searches of one tooth: each from its own start, all with one cost.
class Searches {
public:
    // Run, site, job and progress are kept by reference and must outlive this object. The
    // optimizer gets the address of m_cancelled, so the flag is declared before it and is
    // destroyed after it.
    Searches(const Run& run, const Site& site, Job& job, const std::function<void(double)>& progress)
        : cost(run, site), m_run(run), m_site(site), m_job(job), m_progress(progress) {
        m_optimizer.SetAbortRequested(&m_cancelled);
    }

    // Has to be asked after a Find before its result counts: a cancelled search is fed zeros as
    // costs, so what it returns means nothing.
    bool Report(double part) {
        m_progress(part);
        return !m_job.IsCancelled();
    }

    /// Takes a set in search units and returns the best place in them.
    Parameters Find(const xOptimizationParameters& set, xCmaesOptimizer::Parameters settings) {
        ++m_count;
        settings.xtolerance = 0.005;
        settings.ftolerance = 0.01;
        settings.multithreaded = true;
        if (!settings.sigma) settings.sigma = 0.2;
        if (!settings.algorithm) settings.algorithm = xReg2D3D::ACMAES;
        // The seed depends only on the input, the tooth and the search's number, so a repeated run
        // starts from the same one. Seed 1, tooth 36 and the first search give 7919 + 3636 + 1 =
        // 11556, and so 11557. The remainder plus one lies between 1 and 2,000,000,000, which fits
        // an int.
        const unsigned seed = m_run.input.seed * 7919 + m_site.tooth.number * 101 + m_count;
        settings.seed = static_cast<int>(seed % 2'000'000'000) + 1;
        settings.replay_context =
            "implant-positioning:" + std::to_string(m_site.tooth.number) + ":" + std::to_string(m_count);
        return m_optimizer.executeWithAbort(
            [this](const Parameters& p) {
                // After a cancel, the calls that still come skip the evaluation and return zero
                // until the optimizer heeds the flag.
                if (m_job.IsCancelled()) m_cancelled = true;
                return m_cancelled ? 0 : cost(p);
            },
            set, settings);
    }

    CostFunction cost;

private:
    const Run& m_run;
    const Site& m_site;
    Job& m_job;
    const std::function<void(double)>& m_progress;
    std::atomic<bool> m_cancelled{false};
    xCmaesOptimizer m_optimizer;
    int m_count = 0;
};

xCmaesOptimizer::Parameters Effort(int iterations, int offspring) {
    xCmaesOptimizer::Parameters settings;
    settings.iterations = iterations;
    settings.offspring_lambda = offspring;
    return settings;
}

struct Found {
    Parameters parameters;  ///< in real units
    double cost = 0;
};

/// Without abutments: four searches that differ in how far the implant may lean towards its neighbours.
std::optional<Parameters> FourStartBranch(const Run& run, const Site& site, Searches& searches) {
    struct Start {
        int iterations, offspring;
        double angle, most, progress;
    };
    constexpr Start starts[] = {
        {60, 60, 0, 2.5, 0.45}, {100, 80, 0, 5, 0.65}, {40, 60, 7, 15, 0.75}, {40, 60, -7, 15, 0.8}};

    xOptimizationParameters space = SearchSpace(run, site);
    // Only the first ParameterCount entries are searched here; the abutment's angle would come
    // after them.
    for (Parameters* values : {&space.getParameters(), &space.getLower(), &space.getUpper()})
        values->resize(ParameterCount);
    space.getOptimizableFlags().resize(ParameterCount);
    Found best{{}, std::numeric_limits<double>::max()};
    CostFunction& cost = searches.cost;
    for (const Start& start : starts) {
        // Each start takes a fresh copy in real units, because the angle and its bounds have to be
        // in place before the set is scaled. The third start, for example, begins at 7 and may
        // move between -15 and 15.
        xOptimizationParameters set = space;
        set.getParameters()[SecondCylinderAngle] = start.angle;
        set.getLower()[SecondCylinderAngle] = -start.most;
        set.getUpper()[SecondCylinderAngle] = start.most;
        cost.scales.pScaleParameterSet(set);
        const Parameters found = searches.Find(set, Effort(start.iterations, start.offspring));
        if (!searches.Report(start.progress)) return std::nullopt;
        const Found result{cost.scales.pUnscaleParameters(found), cost(found)};
        LogVector("pUnscaleParameters(result)", result.parameters);
        Log({"pCostFunction(result)"}, result.cost);
        // Only the first search sets the base height, after its own cost was taken; the other
        // three share that value.
        if (&start == starts) cost.costHeightBaseValue = result.parameters[Height];
        if (result.cost <= best.cost) best = result;
    }
    return best.parameters;
}

/// With abutments: one short search for nearly straight ones and one for angled ones; a long one goes on from there.
std::optional<Parameters> AbutmentBranch(const Run& run, const Site& site, Searches& searches) {
    CostFunction& cost = searches.cost;
    xOptimizationParameters set = SearchSpace(run, site);
    cost.scales.pScaleParameterSet(set);
    // The rest of the set is already scaled, so just this entry is written in degrees and scaled
    // by itself.
    const auto setAngle = [&](double start, double lower, double upper) {
        set.getParameters()[AbutmentAngle] = start;
        set.getLower()[AbutmentAngle] = lower;
        set.getUpper()[AbutmentAngle] = upper;
        cost.scales.pScaleParameterEntry(set, AbutmentAngle);
    };
    const auto find = [&](const xCmaesOptimizer::Parameters& settings) {
        const Parameters found = searches.Find(set, settings);
        const Found result{cost.scales.pUnscaleParameters(found), cost(found)};
        LogVector("pUnscaleParameters(result)", result.parameters);
        Log({"cost"}, result.cost);
        return result;
    };

    setAngle(8, 8, 12);
    const Found straight = find(Effort(40, 50));
    if (!searches.Report(0.45)) return std::nullopt;
    setAngle(20, 10, 30);
    const Found angled = find(Effort(40, 50));
    if (!searches.Report(0.55)) return std::nullopt;
    // An angled abutment has to be cheaper by at least 0.25. Against a straight cost of 5, an
    // angled one of 4.8 loses (5.05 > 5) and one of 4.7 wins (4.95).
    const Found& chosen = angled.cost + 0.25 > straight.cost ? straight : angled;

    cost.costHeightBaseValue = std::min(cost.costHeightBaseValue, chosen.parameters[Height]);
    const Parameters scaled = cost.scales.pScaleParameters(chosen.parameters);
    // The angle isn't copied with the others, as setAngle below expects it in degrees and scales
    // it.
    std::copy_n(scaled.begin(), ParameterCount, set.getParameters().begin());
    const double angle = chosen.parameters[AbutmentAngle];
    // The long search may cross from nearly straight to angled, so a small angle starts just under
    // the limit of 10: 8.4 becomes 9.9, while 17 stays.
    setAngle(angle < 10 ? 9.9 : angle, 5, 30);
    auto settings = Effort(75, 100);
    settings.sigma = 1;
    settings.x0_perturbation = 0.05;
    settings.max_restarts = 2;
    settings.algorithm = xReg2D3D::ABIPOP;
    const Found last = find(settings);
    if (!searches.Report(0.8)) return std::nullopt;
    return last.cost > chosen.cost ? chosen.parameters : last.parameters;
}

/// A small box around what was found, wider towards the side from which the screw comes nearer to the crown.
xOptimizationParameters SpaceAround(const Run& run, const Parameters& r, double depth, double height,
                                    const AbutmentChoice& choice) {
    const auto [shift, lean] = choice.abutmentOptimizationDistanceAngleOffsetSign;
    // The box spans the depth and height from before the axial adjustment as well as those in `r`.
    // Width may shrink by 0.25 but not below 2.98, unless it is there already: 4 gives 3.75, 3.1
    // gives 2.98 and 2.9 stays. The zero holds the place of Height, which is set further down.
    Parameters lower{std::min(r[Depth], depth) - 1,
                     r[LateralOffset] - 2,
                     r[MesioDistalOffset] - 2,
                     std::max(std::min(r[Width], 2.98), r[Width] - 0.25),
                     0,
                     r[FirstCylinderAngle] - (lean < 0 ? 15 : 3),
                     r[SecondCylinderAngle] - 3};
    Parameters upper{std::max(r[Depth], depth) + 2,
                     r[LateralOffset] + 2,
                     r[MesioDistalOffset] + 2,
                     std::min<double>(run.sizes.maxWidth, r[Width] + 0.25),
                     std::min<double>(run.sizes.maxHeight, std::max(r[Height], height) + 3),
                     r[FirstCylinderAngle] + (lean < 0 ? 3 : 15),
                     r[SecondCylinderAngle] + 3};
    const double least = std::min(r[Height], height);
    // A least height of 10 gives 8, and one of 7 gives 5.98 instead of 5.
    lower[Height] = std::max(std::min(least, 5.98), least - 2);
    // With an angled abutment, one side of the lateral range shrinks from 2 to 0.5: a negative
    // shift leaves -2 to +0.5, any other -0.5 to +2.
    if (choice.optimizationAbutmentAngle && choice.optimizationAbutmentAngle->IsAngled())
        (shift < 0 ? upper : lower)[LateralOffset] = r[LateralOffset] + (shift < 0 ? 0.5 : -0.5);
    return {r, lower, upper, std::nullopt};
}

}  // namespace

std::optional<OptimisedImplant> OptimiseImplant(const Run& run, const Site& site, Job& job,
                                                const std::function<void(double)>& progress) {
    Searches searches(run, site, job, progress);
    if (!searches.Report(0.35)) return std::nullopt;
    auto found =
        run.input.positionAbutments ? AbutmentBranch(run, site, searches) : FourStartBranch(run, site, searches);
    if (!found) return std::nullopt;
    Parameters& result = *found;
    capImplantWidth(result, run, site);
    // Taken before the adjustment, so that SpaceAround can cover the places before and after it.
    const double depth = result[Depth], height = result[Height];
    AxialAdjustment how;
    // Only AbutmentBranch returns more than ParameterCount values. Below 10 degrees the abutment
    // counts as nearly straight.
    if (result.size() > ParameterCount) {
        how.stepLimit = result[AbutmentAngle] >= 10 ? 15 : 30;
        how.keepApex = result[AbutmentAngle] < 10;
    }
    axialAdjustment(run, site, result, how);

    // The choice needs the result while it still carries the abutment's angle. The resize below
    // drops that, and from then on the cost knows the lean only from its own field.
    const AbutmentChoice choice(run, site, result);
    const auto& lean = choice.optimizationAbutmentAngle;
    CostFunction& cost = searches.cost;
    cost.optimizationAbutmentAngle = lean;
    result.resize(ParameterCount);
    xOptimizationParameters set = SpaceAround(run, result, depth, height, choice);
    cost.scales.pScaleParameterSet(set);
    const Parameters start = set.getOptimizableParameters();
    Parameters better = searches.Find(set, Effort(50, 100));
    if (!searches.Report(0.95)) return std::nullopt;
    const double initCost = cost(start), optimizedCost = cost(better);
    Log({"initCost", "optimizedCost"}, initCost, optimizedCost);
    // Both costs were taken with the same lean, so they compare fairly; the start stays if the
    // search found nothing as cheap.
    if (optimizedCost > initCost) better = start;
    cost.Explain(better);

    result = cost.scales.pUnscaleParameters(better);
    LogVector("result", result);
    capImplantWidth(result, run, site);
    // Back to the defaults, so that no limit from the first adjustment remains when there is no
    // abutment.
    how = {};
    how.lengthen = true;
    if (lean) {
        how.lean = *lean;
        how.stepLimit = lean->IsAngled() ? 15 : 30;
        how.keepApex = !lean->IsAngled();
    }
    axialAdjustment(run, site, result, how);
    return OptimisedImplant{result, lean, choice.screwEntryPoint};
}

}  // namespace positioning
