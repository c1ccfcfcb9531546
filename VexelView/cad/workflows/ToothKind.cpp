/*
 * Picks the chart look of a tooth: a pontic is shown as one whatever its workflow, otherwise the
 * element name is looked up in a short table, and a name not listed there gives `Used`.
 */
#include "VexelView/cad/workflows/ToothKind.h"

#include "VexelCAD/reconstructions/engine/Design.h"
#include "VexelView/pages/TeethLook.h"

ItemStatus LookOfKind(const Tooth& tooth, const QString& workflow) {
    if (tooth.type == Tooth::Type::Pontic) return ItemStatus::Pontic;
    // The first entry spells out `std::pair`, so the others can be plain braces.
    for (const auto& [name, look] : {std::pair("InlayOnlayReconstruction", ItemStatus::Inlay),
                                     {"CustomAbutmentReconstruction", ItemStatus::Abutment},
                                     {"DravikAbutmentReconstruction", ItemStatus::Abutment},
                                     {"WaxupBridgeReconstruction", ItemStatus::CrownOnBase},
                                     {"ScanAbutmentReconstruction", ItemStatus::CrownOnScanBody},
                                     {"ScanAbutmentWaxupReconstruction", ItemStatus::CrownOnScanBody}})
        if (workflow == name) return look;
    return ItemStatus::Used;
}
