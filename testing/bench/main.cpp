#include <benchmark/benchmark.h>

#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace {

/// Benchmarks are named "case/who": `ours` and its yardsticks. The table at the end gives, for
/// each yardstick, its time over ours, so that more than 1 means that we are faster.
class RatioReporter : public benchmark::ConsoleReporter {
public:
    RatioReporter() : ConsoleReporter(OO_Tabular) {}

    void ReportRuns(const std::vector<Run>& runs) override {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs) {
            if (run.error_occurred || run.run_type != Run::RT_Iteration) continue;
            const std::string name = run.run_name.function_name;
            const std::size_t slash = name.find('/');
            if (slash == std::string::npos) continue;
            const double ms = run.real_accumulated_time / static_cast<double>(run.iterations) * 1e3;
            m_cases[name.substr(0, slash) + (run.run_name.args.empty() ? "" : " " + run.run_name.args)]
                   [name.substr(slash + 1)] = ms;
        }
    }

    void Finalize() override {
        ConsoleReporter::Finalize();
        std::printf("\n%-44s %12s  %-28s %12s %8s\n", "case", "ours, ms", "yardstick", "its ms", "ratio");
        for (const auto& [name, who] : m_cases) {
            const auto ours = who.find("ours");
            for (const auto& [other, ms] : who) {
                if (other == "ours" || ours == who.end()) continue;
                std::printf("%-44s %12.3f  %-28s %12.3f %8.2f\n", name.c_str(), ours->second, other.c_str(), ms,
                            ms / ours->second);
            }
        }
    }

private:
    std::map<std::string, std::map<std::string, double>> m_cases;
};

}  // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    RatioReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    return 0;
}
