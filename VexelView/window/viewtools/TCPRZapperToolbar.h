#pragma once

#include "VexelView/window/viewtools/TZapperToolbar.h"

class TDentalCoordinate;

/// Moves the panorama's surface towards cheek or tongue.
class TCPRZapperToolbar : public TZapperToolbar {
    Q_OBJECT

public:
    TCPRZapperToolbar(TMainForm& form, TPresenterWindow& window);

    void UpdateToolbar() override;

private:
    void offsetSettingsSliderChanged(int offset);
    TDentalCoordinate* Dental() const;
};
