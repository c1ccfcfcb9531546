/*
 * Shows the merged bars for their last shaping, lists what is wrong with them, measures them and
 * writes them into files. A design of a jaw may hold several bars; BarWorkflow::TakeBars separates
 * them, and the merged body of each is found by the first of its restored teeth. The panel and
 * ExportBars use the same two functions for bodies and findings, so an export is judged by the
 * rules the user sees in the panel. Brushes are kept off the fitting surfaces once, when the panel
 * is built.
 */
#include "VexelView/cad/bars/BarFinishPanel.h"

#include <QFileInfo>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/abutments/BaseWay.h"
#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/reconstructions/bars/BarInfo.h"
#include "VexelCAD/reconstructions/bars/BarVerification.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/widgets/xError.h"

namespace {

/// Also what fits the implants, and the wall along which a denture slides.
void ProtectFits(xMeshLabel& merged, const BarDesign& design) {
    std::vector<xPolyData*> fitted;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == BarRoles::Abutment) fitted.push_back(mesh.get());
    // Owns the walls made below until ProtectInsides has run, because fitted holds bare pointers
    // only. Growing this list moves the owners, not the meshes they point to.
    std::vector<xPolyDataPtr> walls;
    xPolyData* const bar = design.Mesh(BarRoles::Bar);
    // Without the mesh of the bar there is nothing to take a wall from, and the loop doesn't
    // start. A position that yields no wall is passed over.
    for (std::size_t one = 0; bar && one < design.telescopic.Count(); ++one)
        if (xPolyDataPtr wall = bars::TakeWall(design.telescopic.At(one), *bar))
            fitted.push_back(walls.emplace_back(std::move(wall)).get());
    ProtectInsides(merged, design, design.Restored().front(), std::move(fitted));
}

/// Their abutments belong into the gum.
std::vector<FinishedBody> TakeBars(const CrownReconstruction& workflow) {
    std::vector<FinishedBody> all = TakeFinishedBodies(workflow);
    for (FinishedBody& body : all) body.jaw = nullptr;
    return all;
}

/// With the pillars that are too thin for the material beside their bases, or stay away from these.
std::vector<Finding> FindKnownOfBars(const CrownReconstruction& workflow) {
    std::vector<Finding> found = FindKnown(workflow);
    // The designs are cast without a check, so the workflow must be one of bars.
    for (const auto& one : workflow.xReconstruction::Take()) {
        const auto& design = static_cast<const BarDesign&>(*one);
        const float wanted = design.material.MinimalThickness.usual;
        for (const auto& [tooth, plan] : design.abutments) {
            xPolyData* const body = design.Mesh(BarRoles::Merged, design.BodyOf(tooth));
            xPolyData* const base = design.Mesh(BarRoles::Base, tooth);
            // Before the merge, or on an implant without a base, there is no pillar beside a base
            // to measure.
            if (!body || !base) continue;
            // Height of the base above the platform, measured along the axis of the seat. Points
            // at -1, 2.5 and 4 give 4; a base wholly below the platform gives 0.
            float high = 0;
            for (const ml::vec3f& p : base->Points())
                high = std::max(high, dot(p - plan.seat.platform, plan.seat.axis));
            const float neck = abutments::FindNeck(body, plan.seat, high);
            // The edge comes from a stump made of the base, and AddOpenBase compares the merged
            // body with it. This is done whether or not the pillar is thick enough.
            const std::vector<ml::vec3f> edge = crowns::BorderOf(abutments::MakeBaseStump(base, plan.seat).get());
            AddOpenBase(tooth, body, edge, found);
            // A pillar of exactly the wanted thickness passes. With 0.42 found and 0.5 wanted the
            // text reads "pillar of 0.42 mm beside the base, needs 0.50 mm".
            if (neck < wanted)
                found.push_back({tooth, true,
                                 QObject::tr("pillar of %1 mm beside the base, needs %2 mm")
                                     .arg(neck, 0, 'f', 2)
                                     .arg(wanted, 0, 'f', 2),
                                 plan.seat.platform});
        }
    }
    return found;
}

}  // namespace

BarFinishPanel::BarFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : ShapePanel(workflow, CrownWorkflow::Finished, parent) {
    // The bodies are given as a function and can be taken anew, while the known findings are
    // worked out once, as the panel opens.
    AddFindings([&workflow] { return TakeBars(workflow); }, FindKnownOfBars(workflow), form);
    // Without a format only the STL files are written. The connection is queued so that the
    // dialogs of the export open after the click has been dealt with.
    const auto button = [&](const char* name, const QString& text, std::optional<ConstructionFormat> metadata = {}) {
        QToolButton* const save = page::Button(m_items, name, text);
        connect(
            save, &QToolButton::clicked, this, [this, &form, metadata] { ExportBars(m_workflow, form, metadata); },
            Qt::QueuedConnection);
    };
    QToolButton* const measure = page::Button(m_items, "btnMeasureBar", tr("Measure Bar"));
    connect(
        measure, &QToolButton::clicked, this, [this] { ShowMeasures(); }, Qt::QueuedConnection);
    button("btnExportBars", tr("Export STL"));
    button("btnExportMetadata", tr("Export Production Metadata"), ConstructionFormat::ProductionMetadata);
    button("btnExportHyperDENT", tr("Export HyperDENT"), ConstructionFormat::HyperDENT);
    for (const auto& design : workflow.xReconstruction::Take()) {
        // Each bar gets its own protection from its own abutments and walls. A bar whose first
        // restored tooth is 14 has its object under {Merged, 14}; if that object is gone, the bar
        // is skipped.
        for (const BarDesign& own : BarWorkflow::TakeBars(static_cast<const BarDesign&>(*design)))
            if (xMeshLabel* const body = workflow.Find({BarRoles::Merged, own.Restored().front()}))
                ProtectFits(*body, own);
    }
    AddContacts(true);
    AddTools();
    if (const xMeshLabel* const body =
            workflow.Find({BarRoles::Merged, BarWorkflow::TakeJaw(workflow, Jaw()).Restored().front()}))
        if (TurnsTo(0)) LookAt(body->GetMesh()->Points(), AroundTooth);
}

void BarFinishPanel::ShowMeasures() {
    const auto line = [](const QString& what, const bars::Range& range, const QString& unit) {
        // One decimal for both ends: a height from 3.04 to 5.5 becomes "Height: 3.0 - 5.5 mm".
        return QString("%1: %2 - %3 %4").arg(what).arg(range.least, 0, 'f', 1).arg(range.most, 0, 'f', 1).arg(unit);
    };
    QStringList told;
    // Taken at the click and not when the panel opens, so the numbers are those of the present
    // design.
    const std::vector<BarDesign> bars = BarWorkflow::TakeBars(BarWorkflow::TakeJaw(m_workflow, Jaw()));
    for (const BarDesign& bar : bars) {
        const auto found = MeasureBar(bar);
        if (!found) continue;
        // The teeth are named only where several bars have to be told apart.
        if (bars.size() > 1) told << TeethName(bar.Restored());
        told << line(tr("Between neighbouring implants"), found->span, "mm")
             << line(tr("Beyond the last implants"), found->cantilever, "mm")
             << line(tr("Angle between implants"), found->angulation, QChar(0xb0))
             << line(tr("Height"), found->height, "mm") << line(tr("Width"), found->width, "mm");
    }
    // Reached when the jaw has no bars as well as when none of them could be measured.
    if (told.isEmpty()) told << tr("There is no bar on these implants any more.");
    xError::ShowError(told.join('\n'), tr("Measure Bar"), false, this);
}

void ExportBars(const CrownReconstruction& workflow, TMainForm& form, std::optional<ConstructionFormat> metadata) {
    std::vector<ExportPart> parts;
    QStringList missing;
    const bool isMilled = FindStep(workflow, "CrownMilling").has_value();
    for (const auto& one : workflow.xReconstruction::Take()) {
        auto& design = static_cast<BarDesign&>(*one);
        // Has to come before TakeBars, so that neither the bars nor the copies from which the
        // metadata is written carry these.
        if (!isMilled) design.milled.clear(), design.attached.clear();  // they are kept when the user goes back
        for (const BarDesign& bar : BarWorkflow::TakeBars(design)) {
            const std::vector<int> teeth = bar.Restored();
            // Shared ownership: the part keeps the mesh until its file is written.
            const MeshPtr mesh = bar.Shared(BarRoles::Merged, teeth.front());
            const QString name = TeethName(teeth) + "_bar";
            if (!mesh) {  // its object was deleted
                missing << TeethName(teeth);
                continue;
            }
            parts.push_back(ExportPart::Stl(name, mesh));
            // The metadata follows its STL in the list. The bar and the format are copied into the
            // function, since the file is written only after this loop has ended.
            if (metadata)
                parts.push_back({'_' + name + ".xml", [bar, format = *metadata](const QString& path) {
                                     // The metadata names the STL file by the path the user chose,
                                     // so both must differ in their ending only. Just the last
                                     // ending is cut off: "a.b_14_bar.xml" becomes
                                     // "a.b_14_bar.stl".
                                     const QString file = QFileInfo(path).completeBaseName() + ".stl";
                                     return WriteFile(path, MakeBarInfo(bar, file, format));
                                 }});
        }
    }
    // Asked only when there is something to write. With no parts at all the call below still goes
    // ahead and carries the message about the missing bars.
    if (!parts.empty() && !MayExport(TakeBars(workflow), FindKnownOfBars(workflow), &form)) return;
    ExportParts(workflow, parts, form,
                missing.isEmpty() ? QString() : QObject::tr("Without a bar: %1").arg(missing.join(", ")));
}
