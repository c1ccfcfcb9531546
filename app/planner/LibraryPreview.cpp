/*
 * Shows the library chooser in a dialog of its own and blocks until that is closed.
 */
#include "app/planner/LibraryPreview.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>
#include <QVBoxLayout>

#include "foundation/widgets/TPButton.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"
#include "stllib/manager/STLLibraryManager.h"

int ExecSTLLibraryPreview(STLLibraryManager* library) {
    QDialog dialog(QApplication::activeWindow());
    dialog.setObjectName("libraryPreview");
    dialog.setWindowTitle(QDialog::tr("STL Library"));
    auto* const column = new QVBoxLayout(&dialog);
    column->setContentsMargins(0, 0, 0, 0);
    auto* const viewer = new TSTLLibraryBaseViewer(library ? library : &assetLibrary());
    // The layout makes the dialog the viewer's parent, so the viewer is deleted with it.
    column->addWidget(viewer);
    viewer->selectFirst();
    viewer->ui().btnApply->hide();  // there is no plan that could take an implant
    viewer->ui().btnCancel->setText(QDialog::tr("Close"));
    // Return belongs to the search.
    for (QPushButton* const button : viewer->findChildren<QPushButton*>()) button->setAutoDefault(false);
    // The viewer only tells that it was cancelled; without this connection its Close button would
    // leave the dialog open.
    QObject::connect(viewer, &TSTLLibraryBaseViewer::cancelled, &dialog, &QDialog::reject);
    // Places the dialog on the primary screen before it is maximised, and gives it a size to
    // return to.
    dialog.setGeometry(QApplication::primaryScreen()->availableGeometry());
    dialog.setWindowState(Qt::WindowMaximized);
    dialog.exec();
    return 0;
}
