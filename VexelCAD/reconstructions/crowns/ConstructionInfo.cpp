#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"

#include <QDateTime>
#include <numbers>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "foundation/settings/xIni.h"

using xSerializeLibrary::WriteString;

namespace {

class Writer {
public:
    Writer() {
        xSerializeLibrary::CreateProcessingInstruction(m_document);
        root = m_document.createElement("ConstructionInfo");
        root.setAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
        root.setAttribute("xmlns:xsd", "http://www.w3.org/2001/XMLSchema");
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
        Text(element, "x", Number(p.x));
        Text(element, "y", Number(p.y));
        Text(element, "z", Number(p.z));
    }
    void Curve(QDomElement& parent, const char* name, std::span<const ml::vec3f> points) {
        QDomElement element = Add(parent, name);
        for (const ml::vec3f& p : points) Point(element, "Vec3", p);
    }
    void Parameter(QDomElement& parent, const char* name, double value) {
        QDomElement element = Add(parent, "Parameter");
        Text(element, "Type", name);
        Text(element, "Value", Number(value));
    }
    QByteArray Finish() const { return m_document.toByteArray(); }

    QDomElement root;

private:
    static QString Number(double value) { return QString::number(value, 'g', 6); }

    QDomDocument m_document;
};

void WriteBottom(Writer& writer, QDomElement& geometry, QDomElement& used, const CrownDesign& design, int tooth) {
    const xMarginLine& line = design.margins.at(tooth);
    const TMilledBottomParams params = design.BottomOf(tooth);
    writer.Curve(geometry, "MarginInternalCrownGapLimit", line.points);
    writer.Point(geometry, "Axis", line.direction);
    writer.Parameter(used, "MillingMode", params.ApplyTool);
    writer.Parameter(used, "BlockoutMode", !params.AllowUndercuts);
    writer.Parameter(used, "MillingDiameter", params.ToolDiameter);
    if (params.FlatTool) writer.Parameter(used, "MillingDiameterFlatToolRatio", params.ToolRoundness);
    writer.Parameter(used, "MinThickness", params.MinimalThickness);
    writer.Curve(geometry, "Margin", line.points);
    if (design.seat == crowns::Seat::Cavity) return;  // an inlay has no edge of its own
    std::vector<xPolyDataPtr> borders;
    if (xPolyData* const bottom = design.Mesh(CrownWorkflow::Bottom, tooth))
        xMeshLibrary::BoundaryEdges(bottom, borders);
    if (!borders.empty()) writer.Curve(geometry, "MarginBorder", borders.front()->Points());
    writer.Parameter(used, "CrownBorderHorizontalSize", params.HorizontalOffset);
    writer.Parameter(used, "CrownBorderVerticalSize", params.VerticalOffset);
    writer.Parameter(used, "CrownBorderAngledSize", params.AngledLength);
    writer.Parameter(used, "CrownBorderAngle", params.Angle * 180 / std::numbers::pi);
}

/// Other programs read it, whatever numbering the user has.
QString Number(int tooth) {
    return QString::number(tooth);
}

}  // namespace

QByteArray MakeConstructionInfo(const CrownDesign& design, int body, const QString& meshFile) {
    Writer writer;
    writer.Text(writer.root, "EngineBuildString", ReadStringSetting("Custom", "CAMExportVersionDetected", {}));
    QDomElement list = writer.Add(writer.root, "Teeth");
    const std::vector<int> teeth = design.TeethOf(body);
    for (const int tooth : teeth) {
        QDomElement own = writer.Add(list, "Tooth");
        writer.Text(own, "Number", QString::number(tooth));
        QDomElement used = writer.Add(own, "ParametersUsed");
        if (xPolyData* const merged = design.Mesh(CrownWorkflow::Merged, tooth))
            writer.Point(own, "Center", ml::vec3f(merged->GetPointsCenter()));
        const bool pontic = design.teeth.at(tooth).type == Tooth::Type::Pontic;
        const TCrownShrinkParams shrink = design.ShrinkOf(tooth);
        const bool cut = design.Mesh(CrownWorkflow::Shrunk, tooth) && !shrink.SkipShrink;
        if (design.seat == crowns::Seat::Cavity && !pontic)
            own.setAttribute("type", "AnatomicInlay");
        else
            writer.Text(own, "ReconstructionType",
                        cut ? (pontic ? "ReducedPontic" : "Coping") : (pontic ? "AnatomicPontic" : "AnatomicCrown"));
        if (cut) {
            writer.Parameter(used, "Shrinking", shrink.Shrink);
            writer.Parameter(used, "ShrinkingCustom", shrink.CustomShrink);
        }
        writer.Text(own, "CutBackPerformed", cut ? "true" : "false");
        writer.Text(own, "ImplantType", "None");
        if (const auto joint = design.joints.find(tooth); joint != design.joints.end() && joint->second.enabled) {
            writer.Parameter(used, "ConnectorArea", joint->second.section);
            writer.Parameter(used, "ConnectorHeight", joint->second.shape.width);
            writer.Parameter(used, "ConnectorWidth", joint->second.shape.height);
        }
        if (!pontic) WriteBottom(writer, own, used, design, tooth);
    }

    QDomElement files = writer.Add(writer.root, "ConstructionFileList"), file = writer.Add(files, "ConstructionFile");
    writer.Text(file, "Filename", meshFile);
    QDomElement numbers = writer.Add(file, "ToothNumbers");
    for (const int tooth : teeth) writer.Text(numbers, "int", QString::number(tooth));
    writer.Text(file, "PartType", "MergedTooth");
    writer.Text(file, "PartName", TeethName(teeth, Number) + (teeth.size() > 1 ? "-bridge" : "-crown"));
    writer.Text(file, "IsScrewRetained", "false");
    writer.Text(file, "SaveTime", QDateTime::currentDateTime().toString("yyyyMMddHHmm"));
    writer.Text(writer.root, "ConstructionFileCount", "1");
    return writer.Finish();
}
