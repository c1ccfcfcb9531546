#pragma once

#include "VexelView/window/viewtools/TZapperToolbar.h"

class TPresenterWindow2D;

/// Moves a slice, in millimetres from the face where its normal enters, or along the panoramic curve. In the 3-D window
/// it moves the cross-section beside it.
class TMPRZapperToolbar : public TZapperToolbar {
    Q_OBJECT

public:
    TMPRZapperToolbar(TMainForm& form, TPresenterWindow& window);

    void UpdateToolbar() override;

private:
    void SliceChanged(int mm);
    TPresenterWindow2D* Slices() const;
};
