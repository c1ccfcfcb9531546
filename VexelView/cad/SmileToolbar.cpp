#include "VexelView/cad/SmileToolbar.h"

#include <QToolButton>

#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/SmileView.h"

SmileToolbar::SmileToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view) : FrameToolbar(form, views, view) {
    connect(Add("btnSmilePreview", "ik_smileDesignPreview", tr("Show/Hide Smile Setup Preview")), &QToolButton::clicked,
            this, [] {
                const PatientPicture* const picture = PatientPicture::Get();
                if (SmileView* const smile = picture ? picture->GetSmileView() : nullptr)
                    smile->SetPreview(!smile->IsPreviewShown());
            });
}
