#include "VexelView/window/viewtools/TImageToolbar.h"

#include <QMenu>

#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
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
    const bool zapping = zapper && zapper->isVisible();
    hide();
    if (zapping) zapper->hide();
    form.ShowInfo(" ");
    form.UpperToolbar->takeScreenshot(&GetPresenterWindow());
    if (zapping) zapper->show();
    show();
}
