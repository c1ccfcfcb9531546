#pragma once

#include "VexelView/window/viewtools/TToolbar.h"

class QMenu;

/// Base of the main toolbar of an image view: full screen, a picture of the view, and a menu that the view opens as its
/// context menu.
class TImageToolbar : public TToolbar {
    Q_OBJECT

public:
    TImageToolbar(TMainForm& form, TPresenterWindow& window);

    QMenu* Menu() const { return menu; }

public slots:
    void SetFullSreen();
    void CaptureImage();

private:
    QMenu* menu;
};
