/*
 * Passes each view event to the 3-D items and then the 2-D ones, and finds the 3-D item that owns
 * a picked prop. Either collection may be null, and the search skips deleted items.
 */
#include "VexelView/views/ViewHost.h"

#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/xViewWidgetBase.h"

void ViewHost::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    for (const TObject3DCollection* const items : {Items3D(), Items2D()}) {
        if (!items) continue;
        for (TObject3D* const item : items->AllItems()) item->OnViewWidgetEvent(view, event);
    }
}

TObject3D* ViewHost::GetImplantFromVTKProp(vtkProp* prop) const {
    if (!prop || !Items3D()) return nullptr;
    for (TObject3D* const item : Items3D()->AllItems()) {
        if (!item->IsDeleted() && item->ContainsProp(prop) != 0) return item;
    }
    return nullptr;
}
