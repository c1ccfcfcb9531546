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

protected:
    /// Entries of the menu that take the view, or a row of its slices, into the user's own report.
    void AddReportEntries(bool stack);

private:
    QMenu* menu;
};
