/*
 * Adds two buttons to the frame toolbar that act on the smile view, one for its preview and one
 * for its guides. Both go through the local `add`, which looks the view up at each click and
 * passes it to the button's action.
 */
#include "VexelView/cad/SmileToolbar.h"

#include <QToolButton>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/SmileView.h"

SmileToolbar::SmileToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view) : FrameToolbar(form, views, view) {
    const auto add = [this](const char* name, const char* icon, const QString& hint, void (*act)(SmileView&)) {
        connect(Add(name, icon, hint), &QToolButton::clicked, this, [act] {
            const PatientPicture* const picture = PatientPicture::Get();
            // No pointer to the view is kept between clicks. Without a picture or a smile view the
            // click does nothing.
            if (SmileView* const smile = picture ? picture->GetSmileView() : nullptr) act(*smile);
        });
    };
    add("btnSmilePreview", "ik_smileDesignPreview", tr("Show/Hide Smile Setup Preview"),
        [](SmileView& smile) { smile.SetPreview(!smile.IsPreviewShown()); });
    add("btnHelperPrimitives", "ik_helperPrimitives", tr("Show/Hide Helper Primitives"), [](SmileView& smile) {
        smile.GetGuides().SetVisibility(!smile.GetGuides().IsVisible());
        // SetPreview requests its own refresh; for the guides it is done here.
        xDocument::GetDocumentState()->SceneRefresh();
    });
}
