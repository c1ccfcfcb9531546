/*
 * Minimises a function in a box by one or more runs of an evolution strategy. Each generation is
 * drawn in free coordinates, folded into the box, evaluated and ranked, and the ranking is taught
 * back to the distribution. The runs share one random generator and the best result so far, while
 * each starts with a fresh distribution. Random numbers are drawn outside the evaluation, which is
 * why threads don't change the result.
 */
#include "VexelCAD/library/optimise/cma_es.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <ostream>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/optimise/bounds.h"
#include "VexelCAD/library/optimise/evolution.h"

namespace ml::optimise {
namespace {

// Holds the cost and the options by reference, so both must outlive it. Good for one execute,
// which moves the result out.
class search {
public:
    search(const std::function<double(std::vector<double>)>& cost, std::span<const double> lower,
           std::span<const double> upper, const cma_options& options)
        : m_cost(cost), m_box(lower, upper), m_options(options), m_random(options.seed) {}

    cma_result execute(std::span<const double> start) {
        // Counting the start as evaluation 1 means that the result is never worse than the start,
        // even if no candidate gets a finite value.
        m_found = {{start.begin(), start.end()}, value_of({start.begin(), start.end()}), 1};
        const int usual = m_options.population > 1 ? m_options.population : default_population(m_box.size());
        int large = usual;
        run(start, usual, m_options.step);
        int spentLarge = m_found.evaluations, spentSmall = 0;
        for (int i = 0; i < m_options.restarts && m_options.strategy != restart::none && !stopped(); ++i) {
            const int before = m_found.evaluations;
            // The first restart is a large one; after that small runs follow until they have spent
            // as much as the large ones.
            if (m_options.strategy == restart::alternating && spentSmall < spentLarge && i > 0) {
                const double part = uniform(0, 1);
                // Between the usual population and half the large one, mostly near the usual: with
                // 10, 40 and part 0.5 it is 10 * 2^0.25, cut to 11.
                const int small = static_cast<int>(usual * std::pow(0.5 * large / usual, part * part));
                // The step shrinks by a random factor between 1 and 0.01.
                run(start, std::max(small, 4), m_options.step * std::pow(10, -2 * uniform(0, 1)));
                spentSmall += m_found.evaluations - before;
            } else {
                large *= 2;
                run(start, large, m_options.step);
                spentLarge += m_found.evaluations - before;
            }
        }
        return std::move(m_found);
    }

private:
    double uniform(double low, double high) { return std::uniform_real_distribution(low, high)(m_random); }
    bool stopped() const { return m_options.stop && m_options.stop(); }
    double value_of(std::vector<double> point) const {
        const double value = m_cost(std::move(point));
        // NaN would break the ordering that the sort needs.
        return std::isnan(value) ? std::numeric_limits<double>::infinity() : value;
    }

    void run(std::span<const double> start, int population, double step) {
        std::vector<double> from(start.begin(), start.end());
        // Without a start box the loop does nothing. The distribution excludes its upper end, so
        // nextafter makes start_high reachable.
        for (std::size_t i = 0; i < m_options.start_low.size(); ++i)
            from[i] = uniform(m_options.start_low[i], std::nextafter(m_options.start_high[i], HUGE_VAL));
        from = m_box.outside(from);
        evolution state(Eigen::Map<const Eigen::VectorXd>(from.data(), from.size()), step, population, m_options.shape,
                        m_options.active);
        std::vector<double> values(population), history;
        std::vector<int> order(population);
        std::vector<std::vector<double>> points(population, std::vector<double>(m_box.size()));
        // Generations to look back on for progress: 3 parameters and 7 candidates give 10 + 90 / 7
        // = 22.
        const int memory = 10 + 30 * m_box.size() / population;

        int spent = 0;
        for (int generation = 0; generation < m_options.generations.value_or(100'000); ++generation) {
            // Asked between generations, so a run can exceed its limit by part of one: a limit of
            // 50 with 20 candidates spends 60.
            if (spent >= m_options.evaluations.value_or(std::numeric_limits<int>::max()) || stopped()) return;
            const Eigen::MatrixXd candidates = state.sample(m_random);
            const auto evaluate = [&](long i) {
                // Each call writes just its own points[i] and values[i], so parallel calls need no
                // lock.
                m_box.inside({candidates.col(i).data(), static_cast<std::size_t>(m_box.size())}, points[i]);
                values[i] = value_of(points[i]);
            };
            if (m_options.parallel)
                alg::parallel_for(population, evaluate, 1);
            else
                for (int i = 0; i < population; ++i) evaluate(i);
            spent += population;
            m_found.evaluations += population;

            std::iota(order.begin(), order.end(), 0);
            // Stable, so that ties are ranked the same way each time.
            std::ranges::stable_sort(order, {}, [&](int i) { return values[i]; });
            if (const int best = order.front(); values[best] < m_found.value) {
                m_found.value = values[best];
                m_found.best = points[best];
            }
            // Learns from the unfolded candidates, because steps are measured from the mean they
            // were drawn around.
            state.learn(candidates, order);
            if (m_options.trace)
                *m_options.trace << m_found.evaluations << ' ' << values[order.front()] << ' ' << state.step() << '\n';

            history.push_back(values[order.front()]);
            if (state.degenerate() || state.spread() < m_options.point_tolerance) return;
            if (static_cast<int>(history.size()) > memory) {
                history.erase(history.begin());
                const auto [low, high] = std::ranges::minmax(history);
                const double range = std::max(high - low, values[order.back()] - values[order.front()]);
                // If all values are infinite, the range is NaN; the negated test ends the run then
                // too.
                if (!(range > m_options.value_tolerance)) return;
            }
        }
    }

    const std::function<double(std::vector<double>)>& m_cost;
    box m_box;
    const cma_options& m_options;
    std::mt19937_64 m_random;
    cma_result m_found;
};

}  // namespace

int default_population(int parameters) {
    // Grows slowly: 3 parameters give 4 + 3 = 7.
    return 4 + static_cast<int>(3 * std::log(std::max(parameters, 1)));
}

cma_result minimise(const std::function<double(std::vector<double>)>& cost, std::span<const double> start,
                    std::span<const double> lower, std::span<const double> upper, const cma_options& options) {
    // With nothing to vary, one call gives the value.
    if (start.empty()) return {{}, cost({}), 1};
    return search(cost, lower, upper, options).execute(start);
}

}  // namespace ml::optimise
