#pragma once

#include "VexelView/window/viewtools/TMPRToolbar.h"

class TCPRCurve;

/// The toolbar of the panorama: its own projections and slabs, and the way back to the curve after it was shifted.
class TCPRToolbar : public TMPRToolbar {
    Q_OBJECT

public:
    TCPRToolbar(TMainForm& form, TPresenterWindow2D& window);

public slots:
    void resetCPROffset();
    void ExportCPRCoordinates();
    /// Its line on the slices; the panorama stays.
    void ShowHideCPRCurve(bool shown);

protected:
    std::vector<double> Thicknesses() const override;

private:
    TCPRCurve* Curve() const;
};
