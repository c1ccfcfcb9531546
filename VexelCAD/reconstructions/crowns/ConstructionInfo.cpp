#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"

#include <numbers>

#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "foundation/settings/xIni.h"

namespace {

void WriteBottom(ConstructionWriter& writer, QDomElement& geometry, QDomElement& used, const CrownDesign& design,
                 int tooth) {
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

/// The curves along which a tool has milled the body, and the direction that it came from.
void WriteMilling(ConstructionWriter& writer, const CrownDesign& design, int body) {
    const auto milled = design.milled.find(body);
    if (milled == design.milled.end()) return;
    QDomElement milling = writer.Add(writer.root, "ParallelometerMilling");
    writer.Point(milling, "Axis", design.millingDirection);
    QDomElement curves = writer.Add(milling, "ExternalCurves");
    const std::span<const ml::vec3f> points = milled->second.points;
    std::size_t begin = 0;
    for (const int end : milled->second.ends) {
        writer.Curve(curves, "ExternalCurve", points.subspan(begin, end - begin));
        begin = end;
    }
}

/// A layer lies on its framework, not on teeth.
void WriteBlockout(ConstructionWriter& writer, QDomElement& geometry, const CrownDesign& design, int body) {
    ml::vec3f direction;
    for (const int tooth : design.TeethOf(body)) direction += design.DirectionOf(tooth);
    writer.Point(geometry, "Axis", ml::normalized(direction));
    xPolyData *const framework = design.Mesh(Overpress::BlockoutSurface, body), *const layer =
                                                                                    design.Mesh(Overpress::Layer, body);
    if (!layer) return;
    constexpr float Same = 0.001f;
    const auto tree = framework->polygon_tree();
    std::vector<unsigned char> under;
    for (const ml::vec3f& p : layer->Points()) under.push_back(bool(tree->closest(p, Same * Same)));
    const xPolyDataPtr seat = MakePolyData();
    ml::vtk::poly::subset_polys_from_point_mask(layer, seat.get(), under, false);
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(seat.get(), borders);
    const auto length = [](const xPolyDataPtr& one) { return one->GetNumberOfPoints(); };
    std::ranges::sort(borders, std::greater(), length);
    if (!borders.empty()) writer.Curve(geometry, "MarginOverpress", borders[0]->Points());
    // Around the way to a screw.
    constexpr vtkIdType Few = 20;
    if (borders.size() > 1 && length(borders[1]) > Few)
        writer.Curve(geometry, "InnerMarginOverpress", borders[1]->Points());
}

/// Other programs read it, whatever numbering the user has.
QString Number(int tooth) {
    return QString::number(tooth);
}

/// As people at the partner read it.
QString PartName(const CrownDesign& design, const std::vector<int>& teeth) {
    const QString place = TeethName(teeth, Number);
    if (teeth.size() > 1) return "Teeth " + place + " - Merged bridge";
    const int tooth = teeth.front();
    const bool cut = !design.Mesh(Overpress::BlockoutSurface, design.BodyOf(tooth)) &&
                     design.Mesh(CrownWorkflow::Shrunk, tooth) && !design.ShrinkOf(tooth).SkipShrink;
    return "Tooth " + place +
           (design.copings.count(tooth) ? " (Offset coping) - Restoration"
            : cut                       ? " (Anatomic coping) - Restoration"
                                        : " (Anatomic crown) - " + place);
}

}  // namespace

QByteArray MakeConstructionInfo(const CrownDesign& design, int body, const QString& meshFile) {
    ConstructionWriter writer;
    writer.root.setAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    writer.root.setAttribute("xmlns:xsd", "http://www.w3.org/2001/XMLSchema");
    writer.Text(writer.root, "EngineBuildString", ReadStringSetting("Custom", "CAMExportVersionDetected", {}));
    QDomElement list = writer.Add(writer.root, "Teeth");
    const std::vector<int> teeth = design.TeethOf(body);
    const bool pressed = design.Mesh(Overpress::BlockoutSurface, body);
    const auto isScrewed = [&](int tooth) { return design.Mesh(CrownWorkflow::ScrewAccess, tooth) != nullptr; };
    for (const int tooth : teeth) {
        QDomElement own = writer.Add(list, "Tooth");
        writer.Text(own, "Number", QString::number(tooth));
        if (const QString color = design.material.GetSelectedMaterialColor(); !color.isEmpty())
            writer.Text(own, "ToothColor", color);
        QDomElement used = writer.Add(own, "ParametersUsed");
        if (xPolyData* const merged = design.Mesh(CrownWorkflow::Merged, tooth))
            writer.Point(own, "Center", ml::vec3f(merged->GetPointsCenter()));
        const bool pontic = design.teeth.at(tooth).type == Tooth::Type::Pontic;
        const TCrownShrinkParams shrink = design.ShrinkOf(tooth);
        const bool cut = !pressed && design.Mesh(CrownWorkflow::Shrunk, tooth) && !shrink.SkipShrink;
        if (design.seat == crowns::Seat::Cavity && !pontic)
            own.setAttribute("type", "AnatomicInlay");
        else
            writer.Text(own, "ReconstructionType",
                        design.copings.count(tooth) ? "OffsetCoping"
                        : cut                       ? (pontic ? "ReducedPontic" : "Coping")
                                                    : (pontic ? "AnatomicPontic" : "AnatomicCrown"));
        if (cut) {
            writer.Parameter(used, "Shrinking", shrink.Shrink);
            writer.Parameter(used, "ShrinkingCustom", shrink.CustomShrink);
        }
        writer.Text(own, "CutBackPerformed", cut ? "true" : "false");
        writer.Text(own, "ImplantType", isScrewed(tooth) ? "WithoutAbutment" : "None");
        if (const auto joint = design.joints.find(tooth); joint != design.joints.end() && joint->second.enabled) {
            writer.Parameter(used, "ConnectorArea", joint->second.section);
            writer.Parameter(used, "ConnectorHeight", joint->second.shape.width);
            writer.Parameter(used, "ConnectorWidth", joint->second.shape.height);
        }
        if (pressed && tooth == teeth.front())
            WriteBlockout(writer, own, design, body);
        else if (!pressed && !pontic)
            WriteBottom(writer, own, used, design, tooth);
    }
    WriteMilling(writer, design, body);

    return writer.Finish({meshFile, teeth, teeth.size() > 1 ? "MergedBridge" : "MergedTooth", PartName(design, teeth),
                          std::ranges::any_of(teeth, isScrewed), design.material});
}
