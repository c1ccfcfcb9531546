#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"

#include <QDateTime>

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"

using abutments::Ring;
using xSerializeLibrary::WriteString;

namespace {

class Writer {
public:
    Writer() {
        xSerializeLibrary::CreateProcessingInstruction(m_document);
        root = m_document.createElement("ConstructionInfo");
        m_document.appendChild(root);
    }
    QDomElement Add(QDomElement& parent, const char* name) {
        return parent.appendChild(m_document.createElement(name)).toElement();
    }
    void Text(QDomElement& parent, const char* name, const QString& text) {
        WriteString(m_document, parent, name, text);
    }
    void Point(QDomElement& parent, const char* name, const ml::vec3f& p) {
        QDomElement element = Add(parent, name);
        Text(element, "x", QString::number(p.x, 'g', 6));
        Text(element, "y", QString::number(p.y, 'g', 6));
        Text(element, "z", QString::number(p.z, 'g', 6));
    }
    void Curve(QDomElement& parent, const char* name, const Ring& ring) {
        QDomElement element = Add(parent, name);
        for (const ml::vec3f& p : ring) Point(element, "Vec3", p);
    }
    QByteArray Finish() const { return m_document.toByteArray(); }

    QDomElement root;

private:
    QDomDocument m_document;
};

void WriteChannel(Writer& writer, QDomElement& own, const abutments::Plan& plan) {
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
                QString::number(2 * (inclined ? plan.channel.TopRadius : plan.channel.SlotRadii), 'g', 6));
    writer.Curve(own, inclined ? "MarginScrewAboveAngulatedBend" : "MarginScrewOnImplantGeometry", below);
    writer.Curve(own, "MarginScrewOnTop", above);
    place("ScrewChannelStart", below);
    place("ScrewChannelEnd", above);
}

void WriteNotch(Writer& writer, QDomElement& own, const AbutmentDesign& design, int tooth) {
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
    Writer writer;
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

    QDomElement list = writer.Add(writer.root, "ConstructionFileList"), file = writer.Add(list, "ConstructionFile");
    writer.Text(file, "Filename", meshFile);
    QDomElement numbers = writer.Add(file, "ToothNumbers");
    writer.Text(numbers, "int", number);
    writer.Text(file, "PartType", "Abutment");
    writer.Text(file, "PartName", number + "-abutment");
    writer.Text(file, "IsScrewRetained", "true");
    writer.Text(file, "SaveTime", QDateTime::currentDateTime().toString("yyyyMMddHHmm"));
    writer.Text(writer.root, "ConstructionFileCount", "1");
    return writer.Finish();
}
