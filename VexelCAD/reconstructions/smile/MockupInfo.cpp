/*
 * Writes the teeth of a mock-up as XML, with an axis and edges for those that have a seat.
 * FindSeats collects the patches where the overlay lies on the blockout surface, and MakeInfo
 * matches each tooth of the row with the nearest patch.
 */
#include <set>

#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

/// The mock-up lies on the patient's teeth in one place or in several.
static std::vector<xPolyDataPtr> FindSeats(const SetupDesign& design) {
    std::vector<xPolyDataPtr> seats;
    xPolyData *const body = design.Mesh(MockupWorkflow::Overlay), *const under = design.Mesh(Roles::BlockoutSurface);
    if (!body || !under) return seats;
    xMeshLibrary::ExtractMeshes(FindSeat(body, under).get(), seats, false);
    constexpr double Crumb = 0.05;
    // The limit is 5 percent of the first seat's area, worked out once before anything is erased:
    // with 200 there, seats under 10 go. An empty list has no first seat, hence the 0.
    std::erase_if(seats, [&, least = seats.empty() ? 0 : Crumb * seats.front()->ComputeArea()](const auto& seat) {
        return seat->ComputeArea() < least;
    });
    return seats;
}

QByteArray MockupWorkflow::MakeInfo(const SetupDesign& design, const QString& meshFile) {
    ConstructionWriter writer;
    const std::vector<xPolyDataPtr> seats = FindSeats(design);
    std::set<xPolyData*> told;
    const std::vector<int> row = TeethOf(design);
    QDomElement list = writer.Add(writer.root, "Teeth");
    for (const int tooth : row) {
        QDomElement own = writer.Add(list, "Tooth");
        writer.Text(own, "Number", QString::number(tooth));
        writer.Text(own, "ReconstructionType", "AnatomicCrown");
        writer.Text(own, "CutBackPerformed", "false");
        writer.Text(own, "ImplantType", "None");
        xPolyData* const crown = design.Mesh(SetupWorkflow::Body, tooth);
        const ml::vec3f middle(crown->GetPointsCenter());
        const auto away = [&](const xPolyDataPtr& seat) {
            return std::sqrt(seat->polygon_tree()->closest(middle).distance2);
        };
        // The end is tested before the seat is used, and the insertion comes last, so that a tooth
        // too far away doesn't claim a seat. Half the crown's length is the limit. The tooth stays
        // listed in any case, only without axis and edges.
        const auto seat = std::ranges::min_element(seats, {}, away);
        // One that only hangs on its neighbours has none. Neighbours that share a seat have one edge together.
        if (seat == seats.end() || away(*seat) > crown->GetLength() / 2 || !told.insert(seat->get()).second) continue;
        writer.Point(own, "Axis", ml::vec3f(design.up));
        writer.SeatEdges(own, seat->get());
    }
    const QString name = TeethName(row, [](int tooth) { return QString::number(tooth); });
    return writer.Finish({meshFile, row, row.size() > 1 ? "MergedBridge" : "MergedTooth", name + " - Mock-up", false});
}
