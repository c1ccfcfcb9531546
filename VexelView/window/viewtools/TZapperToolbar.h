#pragma once

#include "VexelView/window/viewtools/TToolbar.h"

class TAnimSlider;

/// Base of the sliders at the edge of a view.
class TZapperToolbar : public TToolbar {
    Q_OBJECT

public:
    TZapperToolbar(TMainForm& form, TPresenterWindow& window, const QString& hint);

    void moreTransparent(bool more) override;

protected:
    /// Shows a value without telling it to the view.
    void ShowValue(int least, int value, int most);
    void enterEvent(QEvent* event) override;

    TAnimSlider* slider;
};
