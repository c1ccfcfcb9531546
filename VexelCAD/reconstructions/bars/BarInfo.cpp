/*
 * Turns a merged bar into XML for milling: MakeBarInfo writes what belongs to the whole bar at the
 * root, then one "Tooth" element for each place from the first pillar to the last. FindSpanned
 * supplies these places, and WriteTooth tells pillars from segments by whether the design has an
 * abutment plan for the number. All of it goes through one ConstructionWriter, whose Finish yields
 * the bytes.
 */
#include "VexelCAD/reconstructions/bars/BarInfo.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelCAD/reconstructions/bars/BarVerification.h"
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"

namespace {

/// The pillars, and the places between them.
std::vector<int> FindSpanned(const BarDesign& design) {
    // Needs at least one restored tooth, and expects them sorted by OrderOf, since only the first
    // and last are looked at. Pillars of orders 3 and 6 give the places 3, 4, 5 and 6.
    const std::vector<int> pillars = design.Restored();
    std::vector<int> all;
    for (int order = teeth::OrderOf(pillars.front()); order <= teeth::OrderOf(pillars.back()); ++order)
        all.push_back(teeth::NumberOf(order));
    return all;
}

void WriteTooth(ConstructionWriter& writer, QDomElement& list, const BarDesign& design, int tooth,
                const ml::vec3f& centre) {
    const auto plan = design.abutments.find(tooth);
    const bool isPillar = plan != design.abutments.end();
    QDomElement own = writer.Add(list, "Tooth");
    writer.Text(own, "Number", QString::number(tooth));
    writer.Text(own, "ReconstructionType", isPillar ? "BarPillar" : "BarSegment");
    writer.Text(own, "ImplantType", isPillar ? "WithoutAbutment" : "None");
    if (isPillar) {
        if (const xMarkerRegistration* const found = design.implants.Registered(tooth))
            AbutmentInfo::WriteImplant(writer, own, *found);
        writer.Curve(own, "Margin", design.margins.at(tooth).points);
        QDomElement used = writer.format == ConstructionFormat::HyperDENT ? writer.Drop("ParametersUsed")
                                                                          : writer.Add(own, "ParametersUsed");
        if (design.bottoms.empty())  // it is milled for a library's base
            writer.Parameter(used, "MinThickness", design.material.MinimalThickness.usual);
        else
            WriteInside(writer, used, design.BottomOf(tooth));
        // Plans of another type get no channel here, such as those that
        // BarOnCustomAbutments::Start sets to 1.
        if (plan->second.type == 0) AbutmentInfo::WriteChannel(writer, own, plan->second);
    } else {
        writer.Text(own, "CutbackPerformed", "false");
        writer.Text(own, "IsConnectToMesialNeighbor", "true");
        // Segments have no direction or centre of their own: the three axes are all the bar's, and
        // `centre` is that of the whole merged body.
        for (const char* const axis : {"Axis", "AxisMesial", "AxisBuccal"}) writer.Point(own, axis, design.up);
        writer.Point(own, "Center", centre);
        writer.Matrix(own, "ZRotationMatrix", teeth::ToothPose().Matrix());
    }
    if (const QString color = design.material.GetSelectedMaterialColor(); !color.isEmpty())
        writer.Text(own, "ToothColor", color);
}

}  // namespace

QByteArray MakeBarInfo(const BarDesign& design, const QString& meshFile, ConstructionFormat format) {
    ConstructionWriter writer(format);
    // The merged body is looked up under the first restored tooth and used at once, so it has to
    // exist before this is called.
    const int body = design.Restored().front();
    const ml::vec3f centre(design.Mesh(BarRoles::Merged, body)->GetPointsCenter());
    writer.Point(writer.root, "Axis", design.up);
    writer.Point(writer.root, "Center", centre);
    WriteMilling(writer, design, body);
    if (const QString text = MakeVerification(design); !text.isEmpty())
        writer.Text(writer.root, "BarVerification", text);
    QDomElement list = writer.Add(writer.root, "Teeth");
    const std::vector<int> spanned = FindSpanned(design);
    for (const int tooth : spanned) WriteTooth(writer, list, design, tooth, centre);
    const QString place = TeethName(design.Restored(), [](int one) { return QString::number(one); });
    return writer.Finish({meshFile, spanned, "MergedBar", "Teeth " + place + " - Merged bar", true, design.material});
}
