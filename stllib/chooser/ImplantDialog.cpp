/*
 * Runs the library viewer in a modal dialog and returns what was chosen there, storing its names
 * as the next starting point.
 */
#include "stllib/chooser/ImplantDialog.h"

#include <QDialog>
#include <QVBoxLayout>

#include "foundation/widgets/ScreenScale.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"

namespace stllib {

std::optional<ImplantChoice> chooseImplant(STLLibraryManager& manager, QWidget* parent, const ChoiceNames& present) {
    QDialog dialog(parent);
    dialog.setObjectName("ImplantDialog");
    dialog.setWindowTitle(QDialog::tr("Implant Library"));
    auto* layout = new QVBoxLayout(&dialog);
    layout->setContentsMargins(0, 0, 0, 0);
    auto* viewer = new TSTLLibraryBaseViewer(&manager, &dialog);
    layout->addWidget(viewer);
    QObject::connect(viewer, &TSTLLibraryBaseViewer::applied, &dialog, &QDialog::accept);
    QObject::connect(viewer, &TSTLLibraryBaseViewer::cancelled, &dialog, &QDialog::reject);
    // A present choice counts only if it has a size, the same test readLastChoice makes. When
    // select fails, the viewer begins with selectFirst instead.
    const auto last = present.size.isEmpty() ? readLastChoice() : std::optional(present);
    if (!last || !viewer->select(*last)) viewer->selectFirst();
    dialog.resize(adjustSz({1440, 820}));
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    const auto choice = viewer->choice();
    // Applying with nothing chosen leaves the stored names alone.
    if (choice) writeLastChoice(namesOf(*choice));
    return choice;
}

}  // namespace stllib
