/*
 * Turns the finished bodies of a workflow into a list of files to be written, each with an XML
 * description beside it if metadata is wanted. The user can still stop at MayExport; after that, a
 * registered function may add the parts under the crowns, and ExportParts gets the whole list with
 * a text about what was left out.
 */
#include "VexelView/cad/crowns/ExportCrowns.h"

#include <QFileInfo>
#include <array>

#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"

/// As partners understand it: what a provisional on spacers alone was modelled in doesn't count.
static bool IsWaxupBased(const CrownReconstruction& workflow) {
    return workflow.GetTable().waxup && workflow.GetTable().type != Restorations::WaxedOnSpacers;
}

static bool StandsOnBases(const CrownReconstruction& workflow) {
    using enum Restorations::Type;
    return std::ranges::count(
               std::array<int, 5>{WaxedOnBases, OnImplants, WaxedOnImplants, LocatorOverdenture, WaxedProvisional},
               workflow.GetTable().type) > 0;
}

// One function for the whole program, null until ExportWithCrowns sets it. A later call replaces
// the earlier function.
static FindUnder findUnder = nullptr;

void ExportWithCrowns(FindUnder find) {
    findUnder = find;
}

void ExportCrowns(const CrownReconstruction& workflow, TMainForm& form, std::optional<ConstructionFormat> metadata) {
    QStringList missing;
    std::vector<ExportPart> parts;
    const bool isMilled = FindStep(workflow, "CrownMilling").has_value();
    for (CrownDesign& design : workflow.Take()) {
        if (!isMilled)
            design.milled.clear(), design.attached.clear();  // they are kept for the next time when the user goes back
        for (const int tooth : design.Restored()) {
            // Joined teeth share one body, which is written once. If BodyOf gives 14 for 14, 15
            // and 16, only 14 goes on, and the file is named after all three.
            if (design.BodyOf(tooth) != tooth) continue;
            const MeshPtr mesh = design.Shared(CrownWorkflow::Finished, tooth);
            if (!mesh) {  // its object was deleted
                missing << ToothText(tooth);
                continue;
            }
            const QString name = TeethName(design.TeethOf(tooth));
            parts.push_back(ExportPart::Stl(name, mesh));
            if (metadata)
                parts.push_back(
                    {'_' + name + ".xml", [design, tooth, format = *metadata, waxup = IsWaxupBased(workflow),
                                           onBases = StandsOnBases(workflow)](const QString& path) {
                         // The description names the STL beside it, by the name that was finally
                         // chosen: "case_14.xml" refers to "case_14.stl".
                         const QString file = QFileInfo(path).completeBaseName() + ".stl";
                         return WriteFile(path, MakeConstructionInfo(design, tooth, file, format, waxup, onBases));
                     }});
        }
    }
    // With nothing to export there is nothing to ask, but ExportParts is still called below to
    // tell which crowns are missing.
    if (!parts.empty() && !MayExport(TakeFinishedBodies(workflow), FindKnown(workflow), &form)) return;
    QStringList left, outside;
    if (!missing.isEmpty()) left << QObject::tr("Without a finished crown: %1").arg(missing.join(", "));
    // Fills `outside` as well, so this has to run before that list is read.
    if (findUnder && !parts.empty())
        for (ExportPart& part : findUnder(workflow, metadata, outside)) parts.push_back(std::move(part));
    if (!outside.isEmpty())
        left << QObject::tr("Not written, since the abutment is outside its constraints: %1").arg(outside.join(", "));
    ExportParts(workflow, parts, form, left.join('\n'));
}
