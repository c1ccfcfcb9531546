/*
 * Builds a small row of buttons that floats over a CAD view, one for full screen and one for a
 * screenshot. Add appends each button to the row, and derived classes can use it for more.
 */
#include "VexelView/cad/FrameToolbar.h"

#include <QHBoxLayout>
#include <QToolButton>

#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/review/ReviewTools.h"
#include "VexelView/cad/xViewSlider.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/ScreenScale.h"

FrameToolbar::FrameToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view)
    : QFrame(&view), m_row(new QHBoxLayout(this)) {
    StyleReviewFrame(*this, "viewToolbarCAD");
    m_row->setContentsMargins(1, 1, 1, 1);
    m_row->setSpacing(1);
    // Ties the frame to the size its row needs, so it grows with each button added later.
    m_row->setSizeConstraint(QLayout::SetFixedSize);
    // The view mode is read once, here; the button keeps using it.
    connect(Add("btnFullscreen", "small-fullscreen", tr("Toggle Fullscreen")), &QToolButton::clicked, this,
            [&views, mode = view.GetViewMode()] { views.ToggleFullScreen(mode); });
    connect(Add("btnCapture", "TB_07", tr("Capture Screenshot")), &QToolButton::clicked, this, [this, &form, &view] {
        // The picture shows the view, not what floats over it.
        auto* const slider = view.findChild<xViewSlider*>();
        hide();
        // A view without a slider gives null here.
        if (slider) slider->hide();
        form.UpperToolbar->takeScreenshot(&view);
        show();
    });
    move(adjustWidth(4), adjustHeight(4));
}

QToolButton* FrameToolbar::Add(const char* name, const QString& icon, const QString& hint) {
    QToolButton* const button = page::IconButton(m_row, name, icon, hint, false);
    button->setFocusPolicy(Qt::NoFocus);  // keys go on to the view
    return button;
}
