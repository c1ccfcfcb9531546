/*
 * Makes the window for the panorama, refusing other image types and a null volume.
 */
#include "VexelView/panorama/TPresenterWindowCPR.h"

#include "VexelView/panorama/xViewWidgetCPR.h"

bool TPresenterWindowCPR::CreatePresenterWindow(TImageType type, TRawData* volume) {
    // Set before the base class runs, because CreateView passes it to the new view.
    m_data = volume;
    return type == TImageType::CPR && volume && TPresenterWindow2D::CreatePresenterWindow(type, volume);
}

xViewWidgetBase* TPresenterWindowCPR::CreateView(TImageType) {
    return new xViewWidgetCPR(this, m_data, Host());
}

xViewWidgetCPR* TPresenterWindowCPR::Panorama() const {
    return static_cast<xViewWidgetCPR*>(MainWidget());
}
