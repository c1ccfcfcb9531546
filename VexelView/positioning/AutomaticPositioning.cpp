/*
 * Runs the proposal tooth by tooth: prepare once, then analyse the site, optimise and propose. An
 * implant that is placed joins what stands in the jaw, so the order of the missing teeth decides
 * which implants have to make way for others. A tooth without a possible implant still gets an
 * entry, while a cancel or a failure ends the run without a list.
 */
#include "VexelView/positioning/AutomaticPositioning.h"

#include "VexelView/positioning/Optimisation.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Preparation.h"
#include "VexelView/positioning/Proposal.h"

namespace positioning {

// The first step that returns false ends the analysis, and PositionImplant turns that into a
// refusal with NotEnoughBone.
bool AnalyseSite(const Run& run, Site& site) {
    AnalyseCrown(run, site);
    ProbeRoot(run, site);
    AnchorOnCurve(run, site);
    if (!CutBone(run, site)) return false;
    BoundSizes(run, site);
    if (!FindCandidates(run, site)) return false;
    SeparateRoot(run, site);
    return BuildColliders(run, site) && SelectCandidate(run, site);
}

namespace {

/// Nothing comes back after a cancel.
std::optional<xImplantPosition> PositionImplant(const Run& run, const MissingTooth& tooth, Job& job,
                                                const std::function<void(double)>& progress) {
    logging::xGlobalLogger::GetLogger()->WriteString("-------------");
    Log({"tooth->GetNameNumber()", "tooth->GetNumber()"}, tooth.number, tooth.number % 10);
    Site site(tooth);
    if (!AnalyseSite(run, site)) return Refused(site, PositioningStatus::NotEnoughBone);
    const auto found = OptimiseImplant(run, site, job, progress);
    if (!found) return std::nullopt;
    return Propose(run, site, *found);
}

}  // namespace

Result<std::vector<xImplantPosition>> AutomaticPositioning(const Input& input, Job& job) {
    std::vector<xImplantPosition> positions;
    if (input.missing.empty()) return positions;
    const auto run = PrepareRun(input, job);
    if (!run) return tl::unexpected(run.error());
    const auto count = static_cast<double>(input.missing.size());
    for (const MissingTooth& tooth : input.missing) {
        // Each earlier tooth has left exactly one entry, so the list's size is this tooth's index.
        // Halfway through the second of four teeth the job reports (1 + 0.5) / 4 = 0.375.
        const auto index = static_cast<double>(positions.size());
        const auto progress = [&](double part) { job.Report((index + part) / count); };
        progress(0);
        if (job.IsCancelled()) return Cancelled();
        if (tooth.crown.IsEmpty()) {
            positions.emplace_back().tooth = tooth.number;
            continue;
        }
        // In front of the premolars the canal has ended.
        if (tooth.number % 10 > 3 && !IsNerveTraced(**run, tooth)) {
            positions.push_back(NeedsNerve(tooth));
            continue;
        }
        const auto position = PositionImplant(**run, tooth, job, progress);
        // A refusal comes back as a position too; an empty value means a cancel.
        if (!position) return Cancelled();
        positions.push_back(*position);
        if (!position->IsPlaced()) continue;
        const Status kept = AddStanding(**run, {position->apexPoint, position->TopPoint(),
                                                static_cast<float>(position->implantWidth), input.implantDistance});
        if (!kept) return tl::unexpected(kept.error());
    }
    job.Report(1);
    return positions;
}

}  // namespace positioning
