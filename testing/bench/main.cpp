#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

namespace {

/// Benchmarks are named "case/who": `ours` and its yardsticks. The table at the end gives, for
/// each yardstick, its time over ours, so that more than 1 means that we are faster, and the counter
/// of both that is called "error ...", since a fast wrong result is worth nothing. Its rows go to the
/// file QUVERO_RATIOS where that is set: one table for several programs.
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
            std::string row = name.substr(0, slash);
            for (const std::string& detail : {run.run_name.args, run.run_name.threads})
                if (!detail.empty()) row += " " + detail;
            m_cases[row][name.substr(slash + 1)] = {ms, ErrorOf(run)};
        }
    }

    void Finalize() override {
        ConsoleReporter::Finalize();
        const char* const path = std::getenv("QUVERO_RATIOS");
        std::FILE* const table = path ? std::fopen(path, "a") : stdout;
        if (!table) return;
        for (const auto& [name, who] : m_cases) {
            const auto ours = who.find("ours");
            for (const auto& [other, result] : who) {
                if (other == "ours" || ours == who.end()) continue;
                std::fprintf(table, "%-40s %10.3f %12s  %-32s %10.3f %12s %7.2f\n", name.c_str(), ours->second.ms,
                             ours->second.error.c_str(), other.c_str(), result.ms, result.error.c_str(),
                             result.ms / ours->second.ms);
            }
        }
        if (path) std::fclose(table);
    }

private:
    struct Result {
        double ms = 0;
        std::string error;
    };
    static std::string ErrorOf(const Run& run) {
        for (const auto& [name, counter] : run.counters)
            if (name.starts_with("error")) {
                char text[32];
                std::snprintf(text, sizeof text, "%.3g%s", counter.value, name.c_str() + 5);
                return text;
            }
        return "";
    }

    std::map<std::string, std::map<std::string, Result>> m_cases;
};

}  // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    RatioReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    return 0;
}
