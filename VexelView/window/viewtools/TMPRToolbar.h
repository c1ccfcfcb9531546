#pragma once

#include "VexelView/scene/PlannerViews.h"
#include "VexelView/window/viewtools/TImageToolbar.h"

class QActionGroup;
class TPresenterWindow2D;

/// The toolbar of a slice view: a grid of cross-sections, how a slab is summed up, its thickness, the distance of the
/// sections, and the grey-value window.
class TMPRToolbar : public TImageToolbar {
    Q_OBJECT

public:
    TMPRToolbar(TMainForm& form, TPresenterWindow2D& window);

    void UpdateToolbar() override;

protected:
    using ModeEntry = std::pair<QString, TFilterMode>;
    void FillModeMenu(std::initializer_list<ModeEntry> entries);
    /// The slabs to choose from, in millimetres. The first is a single slice.
    virtual std::vector<double> Thicknesses() const;
    TPresenterWindow2D& Slices() const;

    std::size_t thickEntry = 1;  ///< the slab with which a projection starts

private:
    void AddLayoutMenu();
    void AddModeMenu();
    void ShowAngle();
    void SetMode(int mode);
    /// Radiographs are seen in a window of their own, which the user can keep; slices get theirs back.
    void ChangeContrast(TFilterMode before);
    void SaveContrast();
    void ShowThicknesses();
    void ShowSpacings();
    void ShowContrasts();
    /// Lists lengths; `choose` gets the chosen one, or one that the user types.
    void ShowLengths(TButton* below, const std::vector<double>& values, double current, const QString& title,
                     const QString& label, const std::function<void(double mm)>& choose);
    double ToMm(double units) const;
    double ToUnits(double mm) const;

    TButton *layoutButton, *modeButton, *thicknessButton, *spacingButton, *contrastButton, *angleButton;
    QActionGroup* modes;
    QAction* saveContrast = nullptr;
    IxPresenterWindow::Contrast sliceContrast{};
};
