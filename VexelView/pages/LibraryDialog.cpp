/*
 * Puts the library wizard into a frameless dialog and turns the wizard's end into Accepted or
 * Rejected, with Escape passed on as a click on its cancel button.
 */
#include "VexelView/pages/LibraryDialog.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include "VexelView/library/TSTLLibraryWizard.h"
#include "foundation/widgets/TPButton.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/manager/STLLibraryManager.h"

LibraryDialog::LibraryDialog(TItem3DCollection& items, QWidget* window)
    : QDialog(window, Qt::Dialog | Qt::FramelessWindowHint),
      m_library(new TSTLLibraryWizard(&assetLibrary(), items, this)) {
    setObjectName("ImplantLibrary");
    setWindowTitle(tr("Implant Library"));
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_library);
    connect(m_library, &TSTLLibraryWizard::finished, this, [this](bool kept) { done(kept ? Accepted : Rejected); });
}

void LibraryDialog::OpenBelowViews() {
    m_library->ui().lineedit_search->clear();  // the last search would hide the other sizes
    // Needs the parent given at construction, whose size and place decide the geometry.
    const QWidget& window = *parentWidget();
    // Below a window 1000 high the dialog takes 600, from 400 down. A larger minimum moves its top
    // up, while its lower edge stays at the window's.
    const int height = std::max(minimumSizeHint().height(), window.height() * 6 / 10);
    setGeometry({window.mapToGlobal({0, window.height() - height}), QSize(window.width(), height)});
    open();
}

/// Escape takes back what was tried, like the button.
void LibraryDialog::reject() {
    m_library->ui().btnCancel->click();
}
