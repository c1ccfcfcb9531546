/*
 * Builds and registers a workflow of two steps: jaw scans are orientated, then scan bodies and
 * implants are made on them. The designs come from the loaded scans, one function filling in their
 * tooth numbers before the first step.
 */
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"

#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"

// clang-format off
const Workflow<Design> TessalyDecoding::Table =
    Workflow<Design>(50, "TessalyDecodingReconstruction", QT_TR_NOOP("Tessaly\u00ae Decoding"), "TDOpposingReconstructionsMap")
        .step(0, QT_TR_NOOP("Scan Orientering"), "ScanOrientering").shows({{Roles::Model, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"))
        .step(1, QT_TR_NOOP("Register Scan Abutment"), "ScanBodies").makes({Roles::ScanBody, Roles::Implant})
            .shows({{Roles::Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}});
// clang-format on

/// An implant may be in any place.
static Result<std::vector<Design>> Begin(const WorkflowCase& material) {
    // `operator[]` adds an empty tooth where a number is missing and leaves those that are there.
    // The upper jaw gets 11 to 18 and 21 to 28, the other 31 to 38 and 41 to 48.
    return TakeJawScans<Design>(material).map([](std::vector<Design>&& jaws) {
        for (Design& design : jaws) {
            for (const int quadrant : design.jaw == xDocument::Maxilla ? std::array{10, 20} : std::array{30, 40})
                for (int tooth = 1; tooth <= 8; ++tooth) design.teeth[quadrant + tooth];
        }
        return std::move(jaws);
    });
}

void TessalyDecoding::Register() {
    Workflows::Register<Design>(
        Table, "TessalyDecoding",
        QT_TR_NOOP("<b>SCAN BASED</b> workflow that includes:<ul><li>Coded healing abutments<li>Export of scan bodies"
                   "</ul>"),
        Begin);
}
