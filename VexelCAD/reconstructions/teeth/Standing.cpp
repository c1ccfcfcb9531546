/*
 * Fills a setup with standing teeth from two origins: bodies held under another role, and library
 * teeth for numbers that have no body yet. It also looks up which library a tooth belongs to.
 */
#include "VexelCAD/reconstructions/teeth/Standing.h"

#include "VexelCAD/io/teeth/xTeethDatabase.h"

using namespace SetupWorkflow;

Act<SetupDesign> SetupWorkflow::TakeStanding(const Role& from) {
    return [from](SetupDesign& design, Job&) -> Status {
        const bool all = design.teeth.empty();
        // Runs over a copy, since the loop inserts into the map. `all` is settled beforehand
        // because the loop fills `teeth` too.
        for (const auto& [part, mesh] : std::map(design.meshes)) {
            if (!(part.first == from) || (!all && !design.teeth.count(part.second))) continue;
            design.meshes[{Body, part.second}] = mesh;
            design.teeth[part.second];
        }
        return {};
    };
}

Status SetupWorkflow::StandMissing(SetupDesign& design, const std::set<int>& wanted, Job& job) {
    LibraryTeeth missing;
    for (const int number : wanted) {
        // Gathers first and places last, so a failed lookup leaves the design unchanged.
        if (design.Mesh(Body, number)) continue;
        const auto found = teeth::FindLibraryTooth(number);
        if (!found) return tl::unexpected(found.error());
        missing[number] = *found;
    }
    return missing.empty() ? Status() : PlaceTeeth(missing)(design, job);
}

const xTeethLibrary* SetupWorkflow::LibraryOf(const xTeethDatabase& known, const ToothSources& sources, int tooth) {
    const auto source = sources.find(tooth);
    return source == sources.end() ? known.GetUsualLibrary() : known.GetTeethLibrary(source->second, false);
}
