#include "VexelView/cad/abutments/ExportAbutments.h"

#include <QFileInfo>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "foundation/files/WriteFile.h"

using namespace AbutmentWorkflow;

void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form, bool metadata) {
    QStringList missing, outside;
    std::vector<ExportPart> parts;
    for (const AbutmentDesign& design : workflow.Take()) {
        for (const auto& [tooth, plan] : design.plans)
            if (!design.Mesh(Abutment, tooth)) missing << ToothText(tooth);  // its object was deleted
        for (const auto& [part, mesh] : design.meshes) {
            const auto& [role, tooth] = part;
            const bool abutment = role == Abutment;
            if (!abutment && !(role == Crown)) continue;
            // Brushes may have made it larger than its maker allows.
            if (abutment && !std::ranges::all_of(FindLimits(design, tooth, false), &Limit::IsKept)) {
                outside << ToothText(tooth);
                continue;
            }
            const QString name = ToothText(tooth) + (abutment ? "_abutment" : "_crown");
            parts.push_back(ExportPart::Stl(name, mesh));
            if (metadata && abutment)
                parts.push_back({'_' + name + ".xml", [design, tooth = tooth](const QString& path) {
                                     const QString file = QFileInfo(path).completeBaseName() + ".stl";
                                     return WriteFile(path, MakeAbutmentInfo(design, tooth, file));
                                 }});
        }
    }
    QStringList left;
    if (!missing.isEmpty()) left << QObject::tr("Without an abutment: %1").arg(missing.join(", "));
    if (!outside.isEmpty())
        left << QObject::tr("Not written, since the abutment is outside its constraints: %1").arg(outside.join(", "));
    ExportParts(workflow.GetName(), parts, form, left.join('\n'));
}
