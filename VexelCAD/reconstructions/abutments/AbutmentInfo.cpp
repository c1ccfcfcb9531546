#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

using abutments::Ring;

namespace {

void WriteChannel(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan) {
    const auto [below, above] = abutments::FindScrewMargins(plan);
    const ml::vec3f axis = abutments::FindChannel(plan.seat, plan.channel).direction;
    const bool inclined = plan.channel.Inclined;
    writer.Point(own, "AxisScrew", axis);
    writer.Text(own, "AngulatedScrewChannelType", inclined ? "1" : "0");
    // Where the channel doesn't come out there is no place to tell.
    const auto place = [&](const char* name, const Ring& margin) {
        if (!margin.empty()) writer.Point(own, name, abutments::Middle(margin));
    };
    place("ScrewCenter", below);
    writer.Text(own, "ScrewDiameter",
                ConstructionWriter::Number(2 * (inclined ? plan.channel.TopRadius : plan.channel.SlotRadii)));
    writer.Curve(own, inclined ? "MarginScrewAboveAngulatedBend" : "MarginScrewOnImplantGeometry", below);
    writer.Curve(own, "MarginScrewOnTop", above);
    place("ScrewChannelStart", below);
    place("ScrewChannelEnd", above);
}

void WriteNotch(ConstructionWriter& writer, QDomElement& own, const AbutmentDesign& design, int tooth) {
    xPolyData* const notch = design.Mesh(AbutmentWorkflow::Notch, tooth);
    xPolyData* const outside = design.Mesh(AbutmentWorkflow::Outside, tooth);
    if (!notch || !outside) return;
    for (const Ring& margin : abutments::FindMeetings(outside, notch)) {
        writer.Point(own, "AxisNotch", design.plans.at(tooth).direction);
        writer.Curve(own, "MarginNotch", margin);
    }
}

}  // namespace

QByteArray MakeAbutmentInfo(const AbutmentDesign& design, int tooth, const QString& meshFile) {
    const abutments::Plan& plan = design.plans.at(tooth);
    ConstructionWriter writer;
    const QString number = QString::number(tooth);
    QDomElement teeth = writer.Add(writer.root, "Teeth"), own = writer.Add(teeth, "Tooth");
    writer.Text(own, "Number", number);
    writer.Text(own, "ReconstructionType", "Abutment");
    if (const xMarkerRegistration* const found = design.implants.Registered(tooth))
        writer.Text(own, "ImplantType", found->implant->GetImplantDisplayText());
    writer.Curve(own, "Margin", abutments::Sample(plan.profile.controls.back()));
    WriteChannel(writer, own, plan);
    writer.Point(own, "AxisAbutmentTop", plan.direction);
    WriteNotch(writer, own, design, tooth);

    return writer.Finish({meshFile, {tooth}, "Abutment", number + "-abutment", true});
}
