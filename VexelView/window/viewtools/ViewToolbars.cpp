// Which toolbars float over which view.
#include <QMenu>

#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/viewtools/T3DToolbar.h"
#include "VexelView/window/viewtools/TCPRToolbar.h"
#include "VexelView/window/viewtools/TMPRZapperToolbar.h"

QWidget* TMainForm::CreateToolbar(TPresenterWindow* window, ToolbarKind kind) {
    if (auto* const space = qobject_cast<TPresenterWindow3D*>(window)) {
        return kind == ToolbarKind::Objects ? new T3DToolbar(*this, *space) : nullptr;
    }
    auto* const slices = qobject_cast<TPresenterWindow2D*>(window);
    if (!slices) return nullptr;
    if (kind == ToolbarKind::Zapper)
        return slices->GetImageType() == TImageType::CPR ? nullptr : new TMPRZapperToolbar(*this, *slices);
    if (slices->GetImageType() == TImageType::CPR) return new TCPRToolbar(*this, *slices);
    return new TMPRToolbar(*this, *slices);
}

void TMainForm::UpdateToolbar(TPresenterWindow* window) {
    if (!Item3DCollection || !Control3DCollection) return;  // the window goes, and its views report it
    for (QWidget* const toolbar : {window->ObjectToolbar(), window->ZapperToolbar()}) {
        if (auto* const own = qobject_cast<TToolbar*>(toolbar)) own->UpdateToolbar();
    }
}

void TMainForm::ShowContextMenu(TPresenterWindow* window, QPoint global) {
    if (const auto* const toolbar = qobject_cast<TImageToolbar*>(window->ObjectToolbar()))
        toolbar->Menu()->exec(global);
}
