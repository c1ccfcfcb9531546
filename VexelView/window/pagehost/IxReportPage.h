#pragma once

class TPresenterWindow;

/// The page on which the user puts his own reports together. The window has it under _WIZARD_CUSTOM_REPORTS.
class IxReportPage {
public:
    virtual ~IxReportPage() = default;
    /// Takes what a window shows.
    virtual void ExportToXML(TPresenterWindow& window) = 0;
    /// Asks for a row of slices through the window's view, or of sections along the panoramic curve.
    virtual void ExportStackToXML(TPresenterWindow& window) = 0;
};
