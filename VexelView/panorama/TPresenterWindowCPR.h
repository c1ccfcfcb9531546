#pragma once

#include "VexelView/views/TPresenterWindow2D.h"

class xViewWidgetCPR;

/// The window of the panorama.
class TPresenterWindowCPR : public TPresenterWindow2D {
    Q_OBJECT

public:
    using TPresenterWindow2D::TPresenterWindow2D;

    /// Takes the type CPR alone.
    bool CreatePresenterWindow(TImageType type, TRawData* volume) override;
    xViewWidgetCPR* Panorama() const;

protected:
    xViewWidgetBase* CreateView(TImageType type) override;

private:
    TRawData* m_data = nullptr;
};
