/*
 * Describes a finished abutment or crown in XML for those who produce it. MakeAbutmentInfo writes
 * the construction file that goes with a mesh, MakeAbutmentPart the variant for hyperDENT; both go
 * through the teeth of the body and share WriteShape, which picks names and layout by the writer's
 * format. The plans decide what a tooth is: none means a pontic, one without a post a crown, one
 * with a post an abutment. A crown's body can stand for a whole bridge, an abutment's only for its
 * own tooth.
 */
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"

#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

using abutments::Ring;

void AbutmentInfo::WriteImplant(ConstructionWriter& writer, QDomElement& own, const xMarkerRegistration& found) {
    writer.Text(own, "ImplantType", found.implant->GetImplantDisplayText());
    writer.Implant(own, found);
}

namespace {

/// Where the channel doesn't come out there is no place to tell.
void WriteChannelCurves(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan, const Ring& below,
                        const Ring& above) {
    const bool inclined = plan.channel.Inclined;
    // The curves are written even when empty, but a point needs a ring that has a middle, hence
    // the tests below.
    writer.Curve(own, inclined ? "MarginScrewAboveAngulatedBend" : "MarginScrewOnImplantGeometry", below);
    writer.Curve(own, "MarginScrewOnTop", above);
    if (!below.empty()) writer.Point(own, "ScrewChannelStart", abutments::Middle(below));
    if (!above.empty()) writer.Point(own, "ScrewChannelEnd", abutments::Middle(above));
    // Without a wall there is no tube, and so no margin of one to look for.
    if (plan.params.TubeThickness <= 0) return;
    if (const Ring tube = abutments::FindTubeMargins(plan).second; !tube.empty())
        writer.Curve(own, "MarginScrewTubeOnAnatomyGeometry", tube);
}

}  // namespace

void AbutmentInfo::WriteChannel(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan) {
    // The lower and the upper ring of the channel; either can be empty.
    const auto [below, above] = abutments::FindScrewMargins(plan);
    const ml::vec3f axis = abutments::FindChannel(plan.seat, plan.channel).direction;
    const TPillarParams& channel = plan.channel;
    const bool inclined = channel.Inclined;
    // Twice the radius that applies: the top one for an inclined channel, even if it is parametric
    // too, then the screw's own for a parametric one, else that of the slot. A radius of 1.2 gives
    // 2.4.
    const QString diameter = ConstructionWriter::Number(2 * (inclined             ? channel.TopRadius
                                                             : channel.Parametric ? channel.ScrewRadius
                                                                                  : channel.SlotRadii));
    // This format gathers the values of the hole in an element of its own, after the curves. The
    // other one, below, puts them straight into the tooth, before the curves.
    if (writer.format == ConstructionFormat::HyperDENT) {
        WriteChannelCurves(writer, own, plan, below, above);
        QDomElement hole = writer.Add(own, "ScrewHole");
        writer.Point(hole, "Axis", axis);
        if (!below.empty()) writer.Point(hole, "Center", abutments::Middle(below));
        writer.Text(hole, "Diameter", diameter);
        if (channel.Parametric) writer.Text(hole, "Height", ConstructionWriter::Number(channel.ScrewV));
        return;
    }
    writer.Point(own, "AxisScrew", axis);
    writer.Text(own, "AngulatedScrewChannelType", inclined ? "1" : "0");
    if (!below.empty()) writer.Point(own, "ScrewCenter", abutments::Middle(below));
    writer.Text(own, "ScrewDiameter", diameter);
    if (channel.Parametric) {
        writer.Text(own, "ScrewHeight", ConstructionWriter::Number(channel.ScrewV));
        writer.Text(own, "AxisScrewAngulation", ConstructionWriter::Number(channel.Inclination));
    }
    WriteChannelCurves(writer, own, plan, below, above);
    // The same point as ScrewChannelStart, once more under a second name for parametric channels.
    if (channel.Parametric && !below.empty()) writer.Point(own, "ScrewChannelStartAngulated", abutments::Middle(below));
}

QString AbutmentInfo::MakeVerification(int tooth, const xMarkerRegistration& implant, abutments::Plan plan,
                                       xPolyData* body) {
    // Empty when the implant doesn't ask for the text or there is no post to measure; the caller
    // then leaves the element out.
    if (!implant.implant->ShouldExportVerification() || plan.post.empty()) return {};
    // The diameter of the platform: a radius of 2.25 gives "A = 4.500000".
    const float base = 2 * plan.seat.radius;
    // `plan` is a copy, so moving its platform leaves the design as it was.
    plan.seat.platform = ml::vec3f(implant.GetOrigin());  // heights count from there
    // Without a body the measures come from the plan alone.
    const abutments::Measures size = body ? abutments::Measure(plan, body) : abutments::Measure(plan);
    const auto number = [](float value) { return QString::number(value, 'f', 6); };
    const auto range = [&](float least, float most) { return "Min:" + number(least) + ", Max:" + number(most); };
    return QString("FDI %1\nAbutment Kit: %2\n").arg(tooth).arg(implant.implant->GetDisplayInformation()) +
           "A = " + number(base) + "\nB = " + range(size.LeastDiameter, size.MarginDiameter) +
           "\nC = " + range(size.LeastHeight, size.MarginHeight) + "\nD = " + number(size.PostHeight) +
           "\nE = " + number(size.Angulation) + "\nF = " + number(size.ExtrusionAngulation) +
           "\nG = " + number(size.Height);
}

namespace {

using namespace AbutmentInfo;

/// One lies among the abutment's own values, several in a list.
void WriteNotches(ConstructionWriter& writer, QDomElement& own, const AbutmentDesign& design, int tooth) {
    // The margins are where notches cut the outer surface, so without that surface there is
    // nothing to write.
    xPolyData* const outside = design.Mesh(AbutmentWorkflow::Outside, tooth);
    if (!outside) return;
    std::vector<std::pair<Ring, ml::vec3f>> margins;
    for (xPolyData* const notch : AbutmentNotches::Of(design, design.plans, tooth))
        if (notch)
            for (Ring& margin : abutments::FindMeetings(outside, notch))
                margins.emplace_back(std::move(margin), abutments::AxisOfNotch(*notch));
    // With one margin `list` and `one` are handles to the tooth's own element, and its values land
    // there directly. With none the loop writes nothing.
    QDomElement list = margins.size() > 1 ? writer.Add(own, "Notches") : own;
    for (const auto& [margin, axis] : margins) {
        QDomElement one = margins.size() > 1 ? writer.Add(list, "Notch") : own;
        writer.Point(one, "AxisNotch", axis);
        writer.Curve(one, "MarginNotch", margin);
    }
}

void WriteShape(ConstructionWriter& writer, QDomElement& own, const AbutmentDesign& design, int tooth) {
    // Only for teeth with a plan, as `at` throws otherwise; both callers leave pontics out first.
    const abutments::Plan& plan = design.plans.at(tooth);
    const Ring margin = abutments::Sample(plan.profile.controls.back());
    writer.Curve(own, "Margin", margin);
    // The same ring a second time, under the name by which each format knows the emergence
    // profile.
    writer.Curve(own, writer.format == ConstructionFormat::HyperDENT ? "Emergence" : "MarginEmergenceProfile", margin);
    // Only type 0 has a screw channel to describe.
    if (plan.type == 0) WriteChannel(writer, own, plan);
    writer.Point(own, "AxisAbutmentTop", plan.direction);
    WriteNotches(writer, own, design, tooth);
}

/// One that stands on the implant without an abutment.
bool IsCrown(const AbutmentDesign& design, int tooth) {
    // A missing plan counts too, so that a body kept under a pontic is taken for a crown.
    const auto plan = design.plans.find(tooth);
    return plan == design.plans.end() || plan->second.post.empty();
}

std::vector<int> TeethOf(const AbutmentDesign& design, int body) {
    // An abutment stands for its own tooth, whatever bridge is made on top of it; only for a crown
    // is the row of the bridge looked up.
    return IsCrown(design, body) ? design.TeethOf(body) : std::vector{body};
}

}  // namespace

QByteArray MakeAbutmentInfo(const AbutmentDesign& design, int tooth, const QString& meshFile, bool coded) {
    ConstructionWriter writer;
    writer.namesKit = coded;
    // Decided once, by the tooth under which the body is kept, and used for the whole row.
    const bool isCrown = IsCrown(design, tooth);
    // IsCrown is false only where there is a plan, which is what makes `at` below sure to find
    // one.
    if (const xMarkerRegistration* const found = design.implants.Registered(tooth); found && !isCrown)
        if (const QString text =
                MakeVerification(tooth, *found, design.plans.at(tooth), design.Mesh(AbutmentWorkflow::Abutment, tooth));
            !text.isEmpty())
            writer.Text(writer.root, "AbutmentVerification", text);
    const std::vector<int> row = TeethOf(design, tooth);
    QDomElement teeth = writer.Add(writer.root, "Teeth");
    for (const int one : row) {
        // With plans for 35 and 37 a bridge from 35 to 37 gets a pontic at 36 and crowns at both
        // ends.
        const bool isPontic = !design.plans.count(one);
        QDomElement own = writer.Add(teeth, "Tooth");
        writer.Text(own, "Number", QString::number(one));
        writer.Text(own, "ReconstructionType", isPontic ? "AnatomicPontic" : isCrown ? "AnatomicCrown" : "Abutment");
        if (const xMarkerRegistration* const found = design.implants.Registered(one))
            AbutmentInfo::WriteImplant(writer, own, *found);
        if (!isPontic) WriteShape(writer, own, design, one);
    }
    const QString place = TeethName(row, [](int one) { return QString::number(one); });
    // Only crowns get here with several teeth, so a merged bridge needs no further test. A single
    // tooth is named by what it is: 35 gives "35-crown" or "35-abutment".
    if (row.size() > 1)
        return writer.Finish({meshFile, row, "MergedBridge", "Teeth " + place + " - Merged bridge", true});
    return writer.Finish(
        {meshFile, row, isCrown ? "MergedTooth" : "Abutment", place + (isCrown ? "-crown" : "-abutment"), true});
}

QByteArray MakeAbutmentPart(const AbutmentDesign& design, int tooth) {
    const std::vector<int> row = TeethOf(design, tooth);
    // The body may be kept under a pontic, which has neither direction nor implant, so the first
    // tooth with a plan speaks for the row. There must be one, as the result is used at once.
    const int first = *std::ranges::find_if(row, [&](int one) { return design.plans.count(one) > 0; });
    ConstructionWriter writer(ConstructionFormat::HyperDENT);
    QDomElement restoration = writer.Add(writer.root, "Restoration");
    const bool isCrown = IsCrown(design, tooth);
    restoration.setAttribute("type", isCrown ? "crown_bridge" : "abutment_single");
    writer.Point(restoration, "SecondaryDirection", design.plans.at(first).direction);
    QDomElement teeth = writer.Add(writer.root, "Teeth");
    // In FDI numbers the permanent upper teeth are 11 to 28 and the lower ones 31 to 48: tooth 15
    // gives a direction down along z, tooth 35 one up.
    writer.Point(teeth, "MainDirection", {0, 0, tooth < 30 ? -1.f : 1.f});
    for (const int one : row) {
        const bool isPontic = !design.plans.count(one);
        QDomElement own = writer.Add(teeth, "Tooth");
        own.setAttribute("type", isPontic ? "Pontic" : isCrown ? "Crown" : "Abutment");
        writer.Text(own, "Number", QString::number(one));
        if (!isPontic) WriteShape(writer, own, design, one);
    }
    QDomElement data = writer.Add(writer.root, "PartData");
    const xMarkerRegistration* const found = design.implants.Registered(first);
    // The material is optional, so it is read only after the test that it is set, and left out
    // otherwise.
    if (found && found->implant->material)
        writer.Text(data, "Material",
                    GetAbutmentMaterialText(static_cast<TAbutmentMaterial>(*found->implant->material)));
    return writer.root.ownerDocument().toByteArray();
}
