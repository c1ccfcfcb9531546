/*
 * Gathers the meshes of abutments, crowns and layers from all designs, with data files where the
 * partner wants them, and passes them on to be written. Alongside, each mesh is described for
 * MayExport, which can stop the export. Abutments that are gone or outside their limits are
 * collected by tooth and end up as text for ExportParts.
 */
#include "VexelView/cad/abutments/ExportAbutments.h"

#include <QFileInfo>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelCAD/reconstructions/abutments/DravikAbutment.h"
#include "VexelView/cad/abutments/AbutmentReview.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"

using namespace AbutmentWorkflow;

void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form, AbutmentFiles files) {
    QStringList missing, outside;
    std::vector<ExportPart> parts;
    std::vector<FinishedBody> bodies;
    const bool coded = workflow.GetElementName() == DravikAbutment::Table().element;
    for (const AbutmentDesign& design : workflow.Take()) {
        // A plan without a post has no abutment to miss: there the crown sits on the implant
        // itself.
        for (const auto& [tooth, plan] : design.plans)
            if (!plan.post.empty() && !design.Mesh(Abutment, tooth))
                missing << ToothText(tooth);  // its object was deleted
        for (const auto& [part, mesh] : design.meshes) {
            const auto& [role, tooth] = part;
            const bool abutment = role == Abutment;
            if (!abutment && !(role == Crown) && !(role == Layer)) continue;
            // Brushes may have made it larger than its maker allows.
            if (abutment && !std::ranges::all_of(FindLimits(design, tooth, false), &Limit::IsKept)) {
                outside << ToothText(tooth);
                // Leaves out the abutment alone; a crown on that tooth is a mesh of its own and is
                // still written.
                continue;
            }
            const std::vector<int> row = abutment ? std::vector{tooth} : design.TeethOf(tooth);
            const QString name = TeethName(row) + (abutment ? "_abutment" : role == Layer ? "_layer" : "_crown");
            parts.push_back(ExportPart::Stl(name, mesh));
            bodies.push_back(DescribeFinished(design, tooth, *mesh));
            // One tooth of the row that has a plan without a post is enough. Teeth without a plan,
            // such as those between implants, don't count.
            const bool isScrewed = role == Crown && std::ranges::any_of(row, [&design](int one) {
                                       const auto plan = design.plans.find(one);
                                       return plan != design.plans.end() && plan->second.post.empty();
                                   });
            // The writers hold copies of the design, since they run in ExportParts, after this
            // loop is over.
            if (files != AbutmentFiles::Meshes && (abutment || isScrewed))
                parts.push_back({'_' + name + ".xml", [design, tooth = tooth, files, coded](const QString& path) {
                                     if (files == AbutmentFiles::HyperDent)
                                         return WriteFile(path, MakeAbutmentPart(design, tooth));
                                     // Names the mesh after the data file's own path, up to the
                                     // last dot: a.b.xml tells of a.b.stl.
                                     const QString file = QFileInfo(path).completeBaseName() + ".stl";
                                     return WriteFile(path, MakeAbutmentInfo(design, tooth, file, coded));
                                 }});
        }
    }
    // With nothing to write there is nothing to ask, but ExportParts still gets the text about
    // what was left out.
    if (!parts.empty() && !MayExport(bodies, {}, &form)) return;
    ExportParts(workflow, parts, form, AbutmentsLeftOut(missing, outside));
}

QString AbutmentsLeftOut(const QStringList& missing, const QStringList& outside) {
    QStringList left;
    if (!missing.isEmpty()) left << QObject::tr("Without an abutment: %1").arg(missing.join(", "));
    if (!outside.isEmpty())
        left << QObject::tr("Not written, since the abutment is outside its constraints: %1").arg(outside.join(", "));
    return left.join('\n');
}
