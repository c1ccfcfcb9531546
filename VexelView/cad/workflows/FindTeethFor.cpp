/*
 * Decides which teeth a way of reconstruction begins with, and which of them are pontics. The
 * findings come from a look at the scan or, for a toothless jaw, are made up with its teeth
 * missing. Both paths end in TeethFor, which picks the list that suits the way.
 */
#include "VexelView/cad/workflows/FindTeethFor.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"
#include "VexelView/cad/workflows/ReconstructionDesigns.h"
#include "ai/scans/FindScanTeeth.h"
#include "ai/scans/FindWork.h"

using SegmentationWorkflow::PlaceOf;

namespace {

std::map<int, Tooth> Crowns(const std::vector<int>& teeth) {
    std::map<int, Tooth> crowns;
    // The bare index adds a tooth with default values. A number that comes twice gives one entry.
    for (const int tooth : teeth) crowns[tooth];
    return crowns;
}

/// Whether, on the way from a missing tooth, the next one that isn't missing gets a crown.
bool IsCarried(int tooth, int way, const std::map<int, Tooth>& crowns, const std::vector<int>& missing) {
    // In FDI notation the upper teeth are 11 to 28 and the lower ones 31 to 48.
    const int jaw = tooth < 30 ? xDocument::Maxilla : xDocument::Mandible;
    int place = PlaceOf(tooth);
    // Steps at least once, as the search begins on a missing tooth. Past the last place, 1 or 16,
    // nothing carries it.
    do place += way;
    while (place >= 1 && place <= 16 && std::ranges::count(missing, SegmentationWorkflow::ToothAt(place, jaw)));
    return place >= 1 && place <= 16 && crowns.count(SegmentationWorkflow::ToothAt(place, jaw));
}

}  // namespace

std::map<int, Tooth> TeethFor(const ReconstructionWay& way, const ai::ScanWork& work,
                              const std::vector<int>& standing) {
    const WorkflowTable* const table = way.entry->table;
    // These two work on the teeth that stand, whatever work was found.
    if (table == &SegmentationWorkflow::Table || table == &TeethLibraryWorkflow::Table) return Crowns(standing);
    if (way.key == "WF_I_O_TEETH_LIBRARY") return Crowns(work.hollow);
    // Prepared teeth and implants both get crowns. A tooth that is in both lists is kept once.
    std::map<int, Tooth> teeth = Crowns(work.prepared);
    teeth.merge(Crowns(work.implants));
    // With nothing to carry a bridge, the missing teeth get crowns themselves.
    if (teeth.empty()) return Crowns(work.missing);
    const std::map<int, Tooth> crowns = teeth;
    // A gap is bridged if both of its ends get crowns. With 14 and 17 prepared and 15 and 16
    // missing, both become pontics. If 17 stands without a crown, neither does.
    for (const int tooth : work.missing)
        if (table->pontics && IsCarried(tooth, 1, crowns, work.missing) && IsCarried(tooth, -1, crowns, work.missing))
            teeth[tooth] = {Tooth::Type::Pontic};
    return teeth;
}

std::map<int, Tooth> TeethForToothless(const ReconstructionWay& way, bool isUpper) {
    ai::ScanWork work;
    // The number is put together from jaw, quarter and tooth: 0 + 10 + 3 is 13 above, 20 + 20 + 3
    // is 43 below. That makes 14 teeth.
    for (int tooth = 1; tooth < 8; ++tooth)  // nobody misses wisdom teeth
        for (const int quarter : {10, 20}) work.missing.push_back((isUpper ? 0 : 20) + quarter + tooth);
    // No tooth stands here, so the ways that go by standing teeth get an empty map.
    return TeethFor(way, work, {});
}

Result<std::map<int, Tooth>> FindTeethFor(const ReconstructionWay& way, xPolyData& scan, bool isUpper, Job& job) {
    // A failed look at the scan is handed on as the error, which keeps it apart from an empty map.
    const auto sight = LookAtScan({scan.Points(), scan.Triangles()}, ai::Models::OfProgram(), job);
    if (!sight) return tl::unexpected(sight.error());
    const ai::Jaw jaw = isUpper ? ai::Jaw::Upper : ai::Jaw::Lower;
    std::vector<int> standing;
    for (const ai::ScanTooth& tooth : TeethOf(*sight, jaw)) standing.push_back(tooth.number);
    return TeethFor(way, FindWork(*sight, jaw), standing);
}
