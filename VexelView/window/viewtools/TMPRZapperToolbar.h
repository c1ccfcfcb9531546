#pragma once

#include "VexelView/window/viewtools/TToolbar.h"

class TAnimSlider;
class TPresenterWindow2D;

/// The slider at the edge of a slice view that moves its slice, in millimetres from the face where the normal enters.
class TMPRZapperToolbar : public TToolbar {
    Q_OBJECT

public:
    TMPRZapperToolbar(TMainForm& form, TPresenterWindow2D& window);

    void UpdateToolbar() override;
    void moreTransparent(bool more) override;

private:
    void SliceChanged(int mm);

    TPresenterWindow2D& slices;
    TAnimSlider* slider;
};
