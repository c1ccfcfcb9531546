/*
 * Ranks the ways to begin a reconstruction by what the settings remember, and records each new
 * beginning there for the next ranking.
 */
#include "VexelView/cad/workflows/QuickPicks.h"

#include <algorithm>
#include <limits>

#include "foundation/settings/xIni.h"

static constexpr auto usage = "AddNewReconstructionQuickPicks", lastDesign = "LastTypeId", lastWay = "LastWorkflowId";

static QString CountKey(const QuickPick& pick) {
    return QString("Count_%1__%2").arg(pick.design->key, pick.way->key);
}

// The picks point into designs, which has to outlive them unchanged.
std::vector<QuickPick> FindQuickPicks(const std::vector<ReconstructionDesign>& designs) {
    const QString design = ReadStringSetting(usage, lastDesign, {}), way = ReadStringSetting(usage, lastWay, {});
    std::vector<std::pair<int, QuickPick>> ranks;
    for (const ReconstructionDesign& one : designs)
        for (const ReconstructionWay& own : one.ways) {
            const QuickPick pick{&one, &own};
            const int count = ReadIntegerSetting(usage, CountKey(pick), 0);
            // Lower ranks come first: the last one begun gets the smallest int, a way begun 5
            // times gets -5, one begun twice -2, and an unused first way 0. Other unused ways are
            // left out.
            if (one.key == design && own.key == way)
                ranks.emplace_back(std::numeric_limits<int>::min(), pick);
            else if (count > 0 || &own == &one.ways.front())
                ranks.emplace_back(-count, pick);
        }
    // Stable, so that equal counts keep the order of the designs.
    std::ranges::stable_sort(ranks, {}, &std::pair<int, QuickPick>::first);
    constexpr std::size_t most = 3;
    std::vector<QuickPick> picks;
    for (const auto& [rank, pick] : ranks)
        if (picks.size() < most) picks.push_back(pick);
    return picks;
}

void CountUse(const QuickPick& begun) {
    WriteStringSetting(usage, lastDesign, begun.design->key);
    WriteStringSetting(usage, lastWay, begun.way->key);
    WriteIntegerSetting(usage, CountKey(begun), ReadIntegerSetting(usage, CountKey(begun), 0) + 1);
}
