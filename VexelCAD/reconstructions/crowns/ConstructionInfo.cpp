/*
 * Writes the construction info that goes with an exported mesh: teeth, margins, axes, milling
 * curves and the parameters used. MakeConstructionInfo does so for a body of crowns,
 * MakeTelescopeInfo for a single abutment, and both pass one ConstructionWriter through the
 * helpers and end with its Finish. The chosen format decides which elements are written and what
 * they are called; `isPart` marks the one that differs most. WriteBottom is shared by both, and
 * WriteType and WriteCentre also depend on the writer's `waxup`.
 */
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"

#include <numbers>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "foundation/settings/xIni.h"

// BlockoutMode is the opposite of AllowUndercuts: where undercuts are allowed it is false. The
// ratio is written only for a flat tool.
void WriteInside(ConstructionWriter& writer, QDomElement& used, const TMilledBottomParams& params) {
    writer.Parameter(used, "MillingMode", params.ApplyTool);
    writer.Parameter(used, "BlockoutMode", !params.AllowUndercuts);
    writer.Parameter(used, "MillingDiameter", params.ToolDiameter);
    if (params.FlatTool) writer.Parameter(used, "MillingDiameterFlatToolRatio", params.ToolRoundness);
    writer.Parameter(used, "MinThickness", params.MinimalThickness);
}

namespace {

// The first border of the inside, or nothing when there is no inside or it is closed. Callers
// leave the element out when this is empty.
std::vector<ml::vec3f> EdgeOf(const CrownDesign& design, int tooth) {
    std::vector<xPolyDataPtr> borders;
    if (xPolyData* const bottom = design.Mesh(CrownWorkflow::Bottom, tooth))
        xMeshLibrary::BoundaryEdges(bottom, borders);
    if (borders.empty()) return {};
    const auto points = borders.front()->Points();
    return {points.begin(), points.end()};
}

/// Where the crown comes out of the gum, if it was led through it.
std::vector<ml::vec3f> EndOfProfile(const CrownDesign& design, int tooth) {
    constexpr TCADObjectType Profile{62};
    std::vector<ml::vec3f> end;
    for (const auto& [part, mesh] : design.meshes) {
        // Only the object type is compared, so the mesh is found whatever role it was stored
        // under.
        if (part.second != tooth || part.first.type != Profile) continue;
        std::vector<xPolyDataPtr> borders;
        xMeshLibrary::BoundaryEdges(mesh.get(), borders);
        const ml::vec3d up(design.DirectionOf(tooth));
        // A profile is open at both ends. The border whose centre lies highest along the insert
        // direction is the one where the crown comes out.
        const auto height = [&](const xPolyDataPtr& one) { return dot(ml::vec3d(one->GetPointsCenter()), up); };
        // Without a border the search below would have no element to point to.
        if (borders.empty()) continue;
        const auto points = (*std::ranges::max_element(borders, {}, height))->Points();
        end.assign(points.begin(), points.end());
    }
    return end;
}

void WriteBottom(ConstructionWriter& writer, QDomElement& geometry, QDomElement& used, const CrownDesign& design,
                 int tooth) {
    // The tooth must have a margin line, or `at` throws. WriteTooth therefore keeps pontics away
    // from here.
    const xMarginLine& line = design.margins.at(tooth);
    if (!design.Mesh(CrownWorkflow::Prepared, tooth)) {  // a shell, which is lined in the mouth, fits no tooth
        writer.Point(geometry, "Axis", line.direction);
        writer.Curve(geometry, "Margin", line.points);
        if (const auto edge = EdgeOf(design, tooth); !edge.empty()) writer.Curve(geometry, "MarginInternal", edge);
        return;
    }
    const TMilledBottomParams params = design.BottomOf(tooth);
    const bool isPart = writer.format == ConstructionFormat::HyperDENT,
               fills = design.SeatKindOf(tooth) == crowns::Seat::Cavity;
    // The implant counts only where its support mesh is there, too. It changes both the names of
    // the curves and the axes that are written.
    const xMarkerRegistration* const implant =
        design.Mesh(Roles::Support, tooth) ? design.implants.Registered(tooth) : nullptr;
    if (!isPart && !implant) writer.Curve(geometry, "MarginInternalCrownGapLimit", line.points);
    // With `isPart` the axis of the implant takes the place of the usual one; otherwise both are
    // written.
    if (!isPart || !implant) writer.Point(geometry, "Axis", line.direction);
    if (implant) {
        writer.Point(geometry, "AxisImplant", ml::vec3f(implant->GetAxis()));
        writer.Implant(geometry, *implant);
    }
    WriteInside(writer, used, params);
    // The same line gets its name from the case: without `isPart` it is "MarginImplantGeometry" on
    // an implant and "Margin" elsewhere; with it, "Onlay" in a cavity and "Coping" elsewhere.
    writer.Curve(geometry,
                 !isPart ? (implant ? "MarginImplantGeometry" : "Margin")
                 : fills ? "Onlay"
                         : "Coping",
                 line.points);
    if (const auto end = EndOfProfile(design, tooth); !end.empty())
        writer.Curve(geometry, isPart ? "Emergence" : "MarginEmergenceProfile", end);
    if (fills) return;  // an inlay has no edge of its own
    if (const auto edge = EdgeOf(design, tooth); !edge.empty()) writer.Curve(geometry, "MarginBorder", edge);
    writer.Parameter(used, "CrownBorderHorizontalSize", params.HorizontalOffset);
    writer.Parameter(used, "CrownBorderVerticalSize", params.VerticalOffset);
    writer.Parameter(used, "CrownBorderAngledSize", params.AngledLength);
    // Kept in radians and written in degrees: 0.7854 becomes 45.
    writer.Parameter(used, "CrownBorderAngle", params.Angle * 180 / std::numbers::pi);
}

void WriteCurves(ConstructionWriter& writer, QDomElement& parent, const MillingCurves& known) {
    QDomElement curves = writer.Add(parent, "ExternalCurves");
    // All curves lie in one list of points, and each entry of `ends` is the index after the last
    // point of its curve. With ends 4 and 9 the curves are the points 0 to 3 and 4 to 8. The ends
    // have to rise and stay within the list, or the length of a part would be wrong.
    const std::span<const ml::vec3f> points = known.points;
    std::size_t begin = 0;
    for (const int end : known.ends) {
        writer.Curve(curves, "ExternalCurve", points.subspan(begin, end - begin));
        begin = end;
    }
}

}  // namespace

// Both kinds of curves are stored by body and not by tooth. A body that was neither milled nor
// given an attachment adds nothing.
void WriteMilling(ConstructionWriter& writer, const CrownDesign& design, int body) {
    if (const auto milled = design.milled.find(body); milled != design.milled.end()) {
        QDomElement milling = writer.Add(writer.root, "ParallelometerMilling");
        writer.Point(milling, "Axis", design.millingDirection);
        WriteCurves(writer, milling, milled->second);
    }
    if (const auto attached = design.attached.find(body); attached != design.attached.end()) {
        QDomElement attachment = writer.Add(writer.root, "Attachment");
        WriteCurves(writer, attachment, attached->second);
    }
}

namespace {

/// A layer lies on its framework, not on teeth.
void WriteBlockout(ConstructionWriter& writer, QDomElement& geometry, const CrownDesign& design, int body) {
    // The sum of the directions of all teeth, normalized, is their common axis: a tilt to the left
    // and an equal one to the right cancel out.
    ml::vec3f direction;
    for (const int tooth : design.TeethOf(body)) direction += design.DirectionOf(tooth);
    writer.Point(geometry, "Axis", ml::normalized(direction));
    xPolyData *const framework = design.Mesh(Overpress::BlockoutSurface, body), *const layer =
                                                                                    design.Mesh(Overpress::Layer, body);
    // The seat is found between the layer and the framework, so it needs a layer; the axis is
    // written even without one.
    if (layer) writer.SeatEdges(geometry, FindSeat(layer, framework).get());
}

/// Other programs read it, whatever numbering the user has.
QString Number(int tooth) {
    return QString::number(tooth);
}

/// A layer over a crown that was cut back isn't.
bool IsReduced(const CrownDesign& design, int tooth) {
    return !design.Mesh(Overpress::BlockoutSurface, design.BodyOf(tooth)) && IsCutBack(design, tooth);
}

bool IsScrewed(const CrownDesign& design, int tooth) {
    return design.Mesh(CrownWorkflow::ScrewAccess, tooth);
}

/// As people at the partner read it.
QString PartName(const CrownDesign& design, const std::vector<int>& teeth, bool waxup) {
    // The number is written plainly through `Number`, not in the numbering that the user has set.
    const QString place = TeethName(teeth, Number);
    if (teeth.size() > 1) return "Teeth " + place + (waxup ? " (Anatomic waxup) - Merged bridge" : " - Merged bridge");
    const int tooth = teeth.front();
    // The first match wins: an offset coping is named so even when it was cut back or is a waxup,
    // and a cut-back crown keeps "Anatomic coping" in a waxup, too.
    return "Tooth " + place +
           (design.copings.count(tooth) ? " (Offset coping) - Restoration"
            : IsReduced(design, tooth)  ? " (Anatomic coping) - Restoration"
            : waxup                     ? " (Anatomic waxup) - " + place
                                        : " (Anatomic crown) - " + place);
}

/// What becomes of the tooth.
void WriteType(ConstructionWriter& writer, QDomElement& own, const CrownDesign& design, int tooth) {
    const bool pontic = IsPontic(design, tooth), cut = IsReduced(design, tooth), coping = design.copings.count(tooth);
    // A pontic has no tooth to sit in, so it never counts as an inlay.
    const bool fills = design.SeatKindOf(tooth) == crowns::Seat::Cavity && !pontic;
    // Picks between the usual name and that for a waxup, which keeps the tables below to one entry
    // for each case.
    const auto name = [&](const char* usual, const char* waxed) { return writer.waxup ? waxed : usual; };
    // With `isPart` the type is an attribute and a pontic comes before all else, so one that was
    // cut back is told apart only in a waxup. The other branch writes an element, has names of its
    // own for cut-back pontics, and uses the attribute just for inlays.
    if (writer.format == ConstructionFormat::HyperDENT)
        own.setAttribute("type", pontic   ? name("Pontic", cut ? "ReducedWaxupPontic" : "WaxupPontic")
                                 : coping ? name("OffsetCoping", "OffsetCopingWaxup")
                                 : cut    ? name("Coping", "ReducedWaxup")
                                 : fills  ? "Inlay"
                                          : name("Crown", "Waxup"));
    else if (fills)
        own.setAttribute("type", "AnatomicInlay");
    else
        writer.Text(own, "ReconstructionType",
                    coping ? name("OffsetCoping", "OffsetCopingWaxup")
                    : cut  ? (pontic ? name("ReducedPontic", "ReducedWaxupPontic") : name("Coping", "ReducedWaxup"))
                           : (pontic ? name("AnatomicPontic", "WaxupPontic") : name("AnatomicCrown", "AnatomicWaxup")));
}

void WriteCentre(ConstructionWriter& writer, QDomElement& own, const CrownDesign& design, int tooth) {
    xPolyData* const merged = design.Mesh(CrownWorkflow::Merged, tooth);
    if (!merged || writer.waxup) return;
    const ml::vec3f centre(merged->GetPointsCenter());
    // This format gets the centre of each tooth that has a merged mesh; the others get it for
    // pontics only, as a position.
    if (writer.format == ConstructionFormat::ProductionMetadata) return writer.Point(own, "Center", centre);
    if (!IsPontic(design, tooth)) return;
    QDomElement pontic = writer.Add(own, "Pontic");
    writer.Point(pontic, "Position", centre);
}

void WriteTooth(ConstructionWriter& writer, QDomElement& list, const CrownDesign& design, int tooth, bool onBases) {
    const bool isPart = writer.format == ConstructionFormat::HyperDENT, cut = IsReduced(design, tooth);
    const int body = design.BodyOf(tooth);
    QDomElement own = writer.Add(list, "Tooth");
    writer.Text(own, "Number", QString::number(tooth));
    if (const QString color = design.material.GetSelectedMaterialColor(); !isPart && !color.isEmpty())
        writer.Text(own, "ToothColor", color);
    // The parameters go either to the element from Drop or to one under the tooth. The code below
    // writes them to `used` without having to ask which.
    QDomElement used = isPart ? writer.Drop("ParametersUsed") : writer.Add(own, "ParametersUsed");
    WriteCentre(writer, own, design, tooth);
    WriteType(writer, own, design, tooth);
    if (cut) {
        const TCrownShrinkParams shrink = design.ShrinkOf(tooth);
        writer.Parameter(used, "Shrinking", shrink.Shrink);
        writer.Parameter(used, "ShrinkingCustom", shrink.CustomShrink);
    }
    writer.Text(own, "CutBackPerformed", cut ? "true" : "false");
    // Bases come first: a screwed crown on bases is still "CustomAbutment". "WithoutAbutment" is
    // left for a screw access without them.
    if (!isPart)
        writer.Text(own, "ImplantType",
                    onBases                    ? "CustomAbutment"
                    : IsScrewed(design, tooth) ? "WithoutAbutment"
                                               : "None");
    // A joint is stored under the first tooth of its pair, so each connector is written once, and
    // the last tooth of a bridge has none.
    if (const auto joint = design.joints.find(tooth);
        joint != design.joints.end() && joint->second.enabled && joint->second.HasConnector()) {
        writer.Parameter(used, "ConnectorArea", joint->second.section);
        writer.Parameter(used, "ConnectorHeight", joint->second.shape.width);
        writer.Parameter(used, "ConnectorWidth", joint->second.shape.height);
    }
    // A body with a blockout surface is a layer, and its seat belongs to the body as a whole. So
    // it is written with the first tooth only, while otherwise each tooth but a pontic gets its
    // own inside.
    if (!design.Mesh(Overpress::BlockoutSurface, body)) {
        if (!IsPontic(design, tooth)) WriteBottom(writer, own, used, design, tooth);
    } else if (tooth == design.TeethOf(body).front()) {
        WriteBlockout(writer, own, design, body);
    }
    // An empty edge means that the tooth has no thimble.
    if (const xMarginLine edge = design.ThimbleEdge(tooth); !edge.points.empty()) {
        QDomElement thimble = writer.Add(own, "ThimbleBottom");
        writer.Point(thimble, "Axis", edge.direction);
        writer.Curve(thimble, "Margin", edge.points);
    }
}

/// What the whole part is, by its teeth.
void WriteRestoration(ConstructionWriter& writer, const CrownDesign& design, const std::vector<int>& teeth) {
    // One full crown makes the part whole. Pontics don't count, so a row of copings with a pontic
    // between them is a "cap_bridge", and "onlaycrown_bridge" needs both a full crown and a tooth
    // with a cavity.
    const bool whole = std::ranges::any_of(teeth, [&](int tooth) {
        return !IsPontic(design, tooth) && !IsReduced(design, tooth) && !design.copings.count(tooth);
    });
    QDomElement restoration = writer.Add(writer.root, "Restoration");
    const bool fills =
        std::ranges::any_of(teeth, [&](int tooth) { return design.SeatKindOf(tooth) == crowns::Seat::Cavity; });
    restoration.setAttribute("type", !whole ? "cap_bridge" : fills ? "onlaycrown_bridge" : "crown_bridge");
}

void WriteHead(ConstructionWriter& writer) {
    // Only this format declares the XML Schema namespaces on its root.
    if (writer.format == ConstructionFormat::ProductionMetadata) {
        writer.root.setAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
        writer.root.setAttribute("xmlns:xsd", "http://www.w3.org/2001/XMLSchema");
    }
    writer.Text(writer.root, "EngineBuildString", ReadStringSetting("Custom", "CAMExportVersionDetected", {}));
}

QDomElement AddTeeth(ConstructionWriter& writer, const CrownDesign& design) {
    QDomElement list = writer.Add(writer.root, "Teeth");
    // The main direction is along z, down (-1) for the upper jaw and up (1) for the lower one.
    if (writer.format == ConstructionFormat::HyperDENT)
        writer.Point(list, "MainDirection", {0, 0, design.jaw == xDocument::Maxilla ? -1.f : 1.f});
    return list;
}

}  // namespace

QByteArray MakeConstructionInfo(const CrownDesign& design, int body, const QString& meshFile, ConstructionFormat format,
                                bool waxup, bool onBases) {
    ConstructionWriter writer(format);
    // Has to be set before the teeth are written, as WriteType and WriteCentre read it.
    writer.waxup = waxup;
    WriteHead(writer);
    WriteMilling(writer, design, body);
    const std::vector<int> teeth = design.TeethOf(body);
    if (format == ConstructionFormat::HyperDENT) WriteRestoration(writer, design, teeth);
    QDomElement list = AddTeeth(writer, design);
    for (const int tooth : teeth) WriteTooth(writer, list, design, tooth, onBases);
    // One screwed tooth is enough for the whole part to count as screwed.
    const bool screwed = std::ranges::any_of(teeth, [&](int tooth) { return IsScrewed(design, tooth); });
    return writer.Finish({meshFile, teeth, teeth.size() > 1 ? "MergedBridge" : "MergedTooth",
                          PartName(design, teeth, waxup), screwed, design.material});
}

// Describes the abutment of one tooth, without milling curves, connectors or centre. Its inside is
// written as for a crown, and the tooth needs a margin line for that.
QByteArray MakeTelescopeInfo(const CrownDesign& design, int tooth, const QString& meshFile, ConstructionFormat format,
                             const QString& verification) {
    ConstructionWriter writer(format);
    WriteHead(writer);
    if (!verification.isEmpty()) writer.Text(writer.root, "AbutmentVerification", verification);
    const bool isPart = format == ConstructionFormat::HyperDENT, screwed = IsScrewed(design, tooth);
    if (isPart) {
        QDomElement restoration = writer.Add(writer.root, "Restoration");
        restoration.setAttribute("type", "abutment_single");
        writer.Point(restoration, "SecondaryDirection", design.DirectionOf(tooth));
    }
    // The list has to be added first, as the tooth goes into it; declarations in one line are made
    // from left to right.
    QDomElement list = AddTeeth(writer, design), own = writer.Add(list, "Tooth");
    writer.Text(own, "Number", Number(tooth));
    QDomElement used = isPart ? writer.Drop("ParametersUsed") : writer.Add(own, "ParametersUsed");
    if (isPart)
        own.setAttribute("type", "Abutment");
    else
        writer.Text(own, "ReconstructionType", "Abutment");
    writer.Text(own, "CutBackPerformed", "false");
    // Here a screw access makes it a "CustomAbutment", while WriteTooth calls a screwed crown
    // "WithoutAbutment", because this part is itself the abutment.
    if (!isPart) writer.Text(own, "ImplantType", screwed ? "CustomAbutment" : "None");
    WriteBottom(writer, own, used, design, tooth);
    writer.Point(own, "AxisAbutmentTop", design.DirectionOf(tooth));
    return writer.Finish({meshFile, {tooth}, "Abutment", Number(tooth) + "-abutment", screwed, design.material});
}
