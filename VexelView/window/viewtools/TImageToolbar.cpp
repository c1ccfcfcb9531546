/*
 * Gives an image view its two common buttons and a menu, empty at first, that derived toolbars
 * fill through Menu(). The menu is made before the buttons and is there by the time a derived
 * constructor runs. A capture hides both floating toolbars for the length of the screenshot and
 * then brings them back.
 */
#include "VexelView/window/viewtools/TImageToolbar.h"

#include <QMenu>

#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/IxReportPage.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"

TImageToolbar::TImageToolbar(TMainForm& owner, TPresenterWindow& window)
    : TToolbar(owner, window), menu(new QMenu(this)) {
    connect(AddButton("small-fullscreen", tr("Toggle Fullscreen")), &TButton::clicked, this,
            &TImageToolbar::SetFullSreen);
    connect(AddButton("TB_07_a", tr("Capture Screenshot")), &TButton::clicked, this, &TImageToolbar::CaptureImage);
}

void TImageToolbar::SetFullSreen() {
    form.LayoutManager->SetFullScreen(&GetPresenterWindow());
}

void TImageToolbar::CaptureImage() {
    // The picture shows the view, not what floats over it.
    QWidget* const zapper = GetPresenterWindow().ZapperToolbar();
    // Remembered, so that a slider toolbar that was hidden before the capture is not shown by it.
    const bool zapping = zapper && zapper->isVisible();
    hide();
    if (zapping) zapper->hide();
    form.ShowInfo(" ");
    form.UpperToolbar->takeScreenshot(&GetPresenterWindow());
    if (zapping) zapper->show();
    show();
}

void TImageToolbar::AddReportEntries(bool stack) {
    // Without a maker for the report page, the menu gets neither the entries nor a separator.
    if (!form.Pages->Get(_WIZARD_CUSTOM_REPORTS).make) return;
    // Looked up at the click, not while the menu is built.
    const auto page = [this] {
        return dynamic_cast<IxReportPage*>(form.MainTabWidget->getWizard(_WIZARD_CUSTOM_REPORTS));
    };
    Menu()->addSeparator();
    Menu()->addAction(tr("Add To Report"), this, [=, this] { page()->ExportToXML(GetPresenterWindow()); });
    if (stack)
        Menu()->addAction(tr("Add Stack To Report"), this, [=, this] { page()->ExportStackToXML(GetPresenterWindow()); });
}
