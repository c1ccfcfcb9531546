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
