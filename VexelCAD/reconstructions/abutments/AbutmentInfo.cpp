#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"

#include <vtkTransform.h>

#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

using abutments::Ring;

namespace {

/// Which implant it is, and how its files lie in the frame of the mesh.
void WriteImplant(ConstructionWriter& writer, QDomElement& own, const xMarkerRegistration& found) {
    const xImplantLibraryEntry& implant = *found.implant;
    teeth::ToothPose pose = *found.transform;
    if (const auto upright = implant.GetInitialAxisTransform())
        pose = pose * teeth::ToothPose::FromMatrix(upright->GetMatrix()->GetData());
    writer.Text(own, "ImplantType", implant.GetImplantDisplayText());
    for (const char* const name : {"ZRotationMatrix", "MatrixImplantGeometry"}) writer.Matrix(own, name, pose.Matrix());
    writer.Text(own, "FilenameImplantGeometry", implant.Filename(ImplantPart::Support));
    writer.Text(own, "ImplantLibraryEntryDescriptor", implant.GetImplantLibraryEntryDescriptor());
    writer.Text(own, "ImplantLibraryEntryDisplayInformation", implant.displayInformations.join(" : "));
    writer.Parameter(own, "ImplantLibraryEntryWithInterface", implant.isWithInterface);
    if (implant.material)
        writer.Text(own, "Material", GetAbutmentMaterialText(static_cast<TAbutmentMaterial>(*implant.material)));
}

void WriteChannel(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan) {
    const auto [below, above] = abutments::FindScrewMargins(plan);
    const ml::vec3f axis = abutments::FindChannel(plan.seat, plan.channel).direction;
    const TPillarParams& channel = plan.channel;
    const bool inclined = channel.Inclined;
    writer.Point(own, "AxisScrew", axis);
    writer.Text(own, "AngulatedScrewChannelType", inclined ? "1" : "0");
    // Where the channel doesn't come out there is no place to tell.
    const auto place = [&](const char* name, const Ring& margin) {
        if (!margin.empty()) writer.Point(own, name, abutments::Middle(margin));
    };
    place("ScrewCenter", below);
    writer.Text(own, "ScrewDiameter",
                ConstructionWriter::Number(2 * (inclined             ? channel.TopRadius
                                                : channel.Parametric ? channel.ScrewRadius
                                                                     : channel.SlotRadii)));
    if (channel.Parametric) {
        writer.Text(own, "ScrewHeight", ConstructionWriter::Number(channel.ScrewV));
        writer.Text(own, "AxisScrewAngulation", ConstructionWriter::Number(channel.Inclination));
    }
    writer.Curve(own, inclined ? "MarginScrewAboveAngulatedBend" : "MarginScrewOnImplantGeometry", below);
    writer.Curve(own, "MarginScrewOnTop", above);
    place("ScrewChannelStart", below);
    if (channel.Parametric) place("ScrewChannelStartAngulated", below);
    place("ScrewChannelEnd", above);
}

/// One lies among the abutment's own values, several in a list.
void WriteNotches(ConstructionWriter& writer, QDomElement& own, const AbutmentDesign& design, int tooth) {
    xPolyData* const outside = design.Mesh(AbutmentWorkflow::Outside, tooth);
    if (!outside) return;
    std::vector<Ring> margins;
    for (xPolyData* const notch : AbutmentNotches::Of(design, design.plans, tooth))
        if (notch)
            for (Ring& margin : abutments::FindMeetings(outside, notch)) margins.push_back(std::move(margin));
    QDomElement list = margins.size() > 1 ? writer.Add(own, "Notches") : own;
    for (const Ring& margin : margins) {
        QDomElement one = margins.size() > 1 ? writer.Add(list, "Notch") : own;
        writer.Point(one, "AxisNotch", design.plans.at(tooth).direction);
        writer.Curve(one, "MarginNotch", margin);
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
    if (const xMarkerRegistration* const found = design.implants.Registered(tooth)) WriteImplant(writer, own, *found);
    writer.Curve(own, "Margin", abutments::Sample(plan.profile.controls.back()));
    if (plan.type == 0) WriteChannel(writer, own, plan);
    writer.Point(own, "AxisAbutmentTop", plan.direction);
    WriteNotches(writer, own, design, tooth);

    return writer.Finish({meshFile, {tooth}, "Abutment", number + "-abutment", true});
}
