/*
 * Gives a replay the planning window and writes the bodies of its plan objects as STL files.
 * SaveObjects walks the 3D collection, gets a mesh from BodyOf and places it in the patient with
 * the help of the loaded volume.
 */
#include "VexelView/window/PlannerReplay.h"

#include <QDir>

#include "VexelView/items/TItem3D.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"

namespace {

const TPolyObjectVTK* BodyOf(const TObject3D& item) {
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&item)) return nerve->GetPolyObject();
    const auto* const body = dynamic_cast<const TItem3D*>(&item);
    // Null means nothing to write, as for tooth markers.
    return body && item.GetType() != _TOOTH_MARKER_OBJECT ? body->GetPolyObjectVTK() : nullptr;
}

}  // namespace

QWidget* PlannerReplay::MainWindow() {
    return m_window.isVisible() ? &m_window : nullptr;
}

std::optional<int> PlannerReplay::SaveObjects(const QString& folder) {
    int saved = 0;
    for (const TObject3D* const item : m_window.Item3DCollection->AllItems()) {
        const TPolyObjectVTK* const body = item->IsDeleted() ? nullptr : BodyOf(*item);
        // Only written files count; a failed write doesn't stop the loop.
        if (body &&
            WriteFile(QDir(folder).filePath(item->GetName() + ".stl"), body->InPatient(*m_window.Volume()).ToStl()))
            ++saved;
    }
    return saved;
}
