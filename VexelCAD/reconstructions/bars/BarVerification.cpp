/*
 * Measures a merged bar against the line on which it was laid, and turns the result into the text
 * that goes with it to milling. MakeVerification starts from MeasureBar and gives an empty text as
 * soon as there is nothing to measure or one implant doesn't call for it. Both only read the
 * design.
 */
#include "VexelCAD/reconstructions/bars/BarVerification.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/bars/BarShape.h"

std::optional<bars::Measures> MeasureBar(const BarDesign& design) {
    const std::vector<int> teeth = design.Restored();
    // SetBodies files the first body under the first restored tooth, so this finds one in a split
    // bar too.
    xPolyData* const body = teeth.empty() ? nullptr : design.Mesh(BarRoles::Merged, teeth.front());
    if (!body || teeth.size() < 2) return {};
    std::vector<bars::Connection> connections;
    std::vector<ml::vec3f> line;
    for (const int tooth : teeth) {
        const auto plan = design.abutments.find(tooth);
        const auto margin = design.margins.find(tooth);
        // One tooth without a plan or a margin leaves the whole bar unmeasured, rather than
        // measured with a connection too few.
        if (plan == design.abutments.end() || margin == design.margins.end()) return {};
        connections.push_back({margin->second.points, plan->second.seat.axis});
        line.push_back(abutments::Middle(margin->second.points));
    }
    // The middles of the margins serve as the line only while the bar has no points.
    if (!design.bar.points.empty()) {
        std::vector<ml::vec3d> places;
        std::vector<bars::Section> corners;
        for (std::size_t i = 0; i < design.bar.points.size(); ++i) {
            places.emplace_back(design.bar.points[i].data());
            corners.push_back({{}, design.bar.constraints[i] != 0});
        }
        line = bars::MakeFreeLine(places, corners, false).points;
    }
    return bars::Measure(body, line, connections, design.up);
}

QString MakeVerification(const BarDesign& design) {
    const auto found = MeasureBar(design);
    if (!found) return {};
    const std::vector<int> teeth = design.Restored();
    QString text;
    for (const int tooth : teeth) {
        const xMarkerRegistration* const implant = design.implants.Registered(tooth);
        if (!implant || !implant->implant->ShouldExportVerification()) return {};
        text += QString("FDI %1\nAbutment Kit: %2\n").arg(tooth).arg(implant->implant->GetDisplayInformation());
    }
    const auto range = [](const bars::Range& one) {
        return QString("Min:%1, Max:%2\n").arg(one.least, 0, 'f', 6).arg(one.most, 0, 'f', 6);
    };
    return text + (design.isSplit ? "Type II\n" : "Type I\n") +
           QString("Total Number of Connections: %1\n").arg(teeth.size()) + "Bar Span = " + range(found->span) +
           "I (Angulation) = " + range(found->angulation);
}
