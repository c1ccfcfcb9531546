/*
 * Brings the teeth library in use and the one recorded in a workflow into agreement. Two values
 * kept for the study remember the last workflow's hash and the wanted library, so a call without
 * changes returns early. When a workflow is opened its recorded library is borrowed, unless it is
 * the usual one; later calls record the usual library in the workflow instead.
 */
#include "VexelView/cad/workflows/KeepTeethLibrary.h"

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "foundation/log/xLog.h"

void KeepTeethLibrary(const xReconstruction& workflow) {
    static OfStudy<unsigned long long> open;
    static OfStudy<QString> chosen;
    // Stores the new hash while comparing the former one.
    const bool opens = std::exchange(*open, workflow.GetHash()) != workflow.GetHash();
    if (!opens && *chosen == xTeethDatabase::GetWanted()) return;
    if (opens) xTeethDatabase::Borrow({});
    const xTeethDatabase libraries(xTeethDatabase::Folders());
    if (const xTeethLibrary* library = libraries.GetUsualLibrary()) {
        // Stays empty unless the workflow is just being opened, and then the usual library counts
        // as known.
        const QString own = opens ? GetTeethLibraryGUID(workflow) : QString();
        const xTeethLibrary* const known = own.isEmpty() ? library : libraries.GetTeethLibrary(own, false);
        if (!known)
            logging::xGlobalLogger::GetLogger()->WriteString(
                QString("Reconstruction::Missing %1 Teeth Library Replaced With %2").arg(own, library->guid), true);
        if (known && known != library) {
            library = known;
            xTeethDatabase::Borrow(library->name);
        }
        SetTeethLibraryGUID(workflow, library->guid);
    }
    *chosen = xTeethDatabase::GetWanted();
}
