// Which toolbars float over which view.
#include <QMenu>

#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/viewtools/T3DToolbar.h"
#include "VexelView/window/viewtools/TCPRToolbar.h"
#include "VexelView/window/viewtools/TCPRZapperToolbar.h"
#include "VexelView/window/viewtools/TMPRZapperToolbar.h"

// The window's class decides first, then its image type and the kind asked for. A window that is
// neither 3D nor 2D gets null, so the result can't be used unchecked.
QWidget* TMainForm::CreateToolbar(TPresenterWindow* window, ToolbarKind kind) {
    if (auto* const space = qobject_cast<TPresenterWindow3D*>(window)) {
        if (kind == ToolbarKind::Zapper) return new TMPRZapperToolbar(*this, *space);
        return new T3DToolbar(*this, *space);
    }
    auto* const slices = qobject_cast<TPresenterWindow2D*>(window);
    if (!slices) return nullptr;
    const bool panorama = slices->GetImageType() == TImageType::CPR;
    if (kind == ToolbarKind::Zapper) {
        if (panorama) return new TCPRZapperToolbar(*this, *slices);
        return new TMPRZapperToolbar(*this, *slices);
    }
    if (panorama) return new TCPRToolbar(*this, *slices);
    return new TMPRToolbar(*this, *slices);
}

void TMainForm::UpdateToolbar(TPresenterWindow* window) {
    if (!Item3DCollection || !Control3DCollection) return;  // the window goes, and its views report it
    // Either may be null or no TToolbar; qobject_cast gives null for both cases, so those are
    // passed over.
    for (QWidget* const toolbar : {window->ObjectToolbar(), window->ZapperToolbar()}) {
        if (auto* const own = qobject_cast<TToolbar*>(toolbar)) own->UpdateToolbar();
    }
}

// Does nothing unless the object toolbar is a TImageToolbar, as only there is a menu to be had.
// exec comes back once the menu has closed, and expects the point in screen coordinates.
void TMainForm::ShowContextMenu(TPresenterWindow* window, QPoint global) {
    if (const auto* const toolbar = qobject_cast<TImageToolbar*>(window->ObjectToolbar()))
        toolbar->Menu()->exec(global);
}
