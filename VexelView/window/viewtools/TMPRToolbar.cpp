/*
 * Controls how a slice view sums up, spaces and windows its slices. UpdateToolbar() carries the
 * state of the view to the buttons; the mode and length menus go the other way, changing the view
 * through Slices() and then redrawing. Lengths are millimetres in labels and menus but volume
 * units in the view, so ToMm() and ToUnits() stand between them and need a loaded volume.
 * SetMode() does the most: it picks a thickness, sets the projection and then lets
 * ChangeContrast() swap the grey-value window.
 */
#include "VexelView/window/viewtools/TMPRToolbar.h"

#include <vtkCamera.h>

#include <QActionGroup>
#include <QInputDialog>
#include <QMenu>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/toolbar/ContrastPresets.h"
#include "VexelView/window/viewtools/CurveTemplates.h"
#include "VexelView/window/viewtools/SlabValues.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

static QString Mm(double length, int decimals) {
    return QStringLiteral("%1 mm").arg(length, 0, 'f', decimals);
}

/// Only when it differs: a button that is told its own text paints again.
static void Show(TButton* button, const QString& text) {
    if (button->text() == text) return;
    button->setText(text);
    // Polishing applies the style sheet first, so the width is measured in the font that will be
    // drawn.
    button->ensurePolished();
    button->setFixedWidth(button->fontMetrics().horizontalAdvance(text) + adjustWidth(14));
}

static TDentalCoordinate* Dental(const TMainForm& form) {
    return qobject_cast<TDentalCoordinate*>(form.Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
}

TMPRToolbar::TMPRToolbar(TMainForm& owner, TPresenterWindow2D& window) : TImageToolbar(owner, window) {
    layoutButton = AddTextButton({}, tr("Layout"));
    modeButton = AddTextButton({}, tr("Visualization mode"));
    thicknessButton = AddTextButton({}, tr("Slice thickness"));
    spacingButton = AddTextButton({}, tr("Cross section spacing"));
    contrastButton = AddTextButton({}, tr("W/L"));
    angleButton = AddTextButton({}, tr("CPR angle"));
    // These two menus stay attached to their buttons; the lists of thicknesses, spacings and
    // contrasts are built afresh at each click.
    AddLayoutMenu();
    AddModeMenu();
    connect(thicknessButton, &TButton::clicked, this, &TMPRToolbar::ShowThicknesses);
    connect(spacingButton, &TButton::clicked, this, &TMPRToolbar::ShowSpacings);
    connect(contrastButton, &TButton::clicked, this, &TMPRToolbar::ShowContrasts);
    connect(angleButton, &TButton::clicked, this, [this] {
        if (TDentalCoordinate* const dental = Dental(form)) dental->upperMiddleCPRButtonClicked();
    });

    Menu()->addAction(tr("Reset MPR Angles"), this, [this] {
        TCoordinateSystem* const control = form.Control3DCollection->GetActiveWheelControl(MainView());
        if (!control) return;
        control->Reset(1);
        control->DrawOwnerImages(0);
    });
    // The parallel scale of a VTK camera is half the height of the view in world units: a view 600
    // pixels high gets 300, and one unit then covers one pixel.
    Menu()->addAction(tr("Zoom: 100%"), this, [this] {
        // A voxel of the finest direction on each pixel.
        for (xViewWidgetBase* const view : Slices().Views())
            view->GetCamera()->SetParallelScale(view->DisplaySize().height() / 2.0);
        Slices().DrawWidget(0);
    });
    Menu()->addAction(tr("Zoom: Best Fit"), this, [this] {
        Slices().SetZoomToFitTarget();
        Slices().DrawWidget(0);
    });
    if (window.GetImageType() == TImageType::Axial) AddCurveTemplates(*Menu(), form);
    AddReportEntries(window.GetImageType() != TImageType::CPR && window.GetImageType() != TImageType::Tangent);
}

TPresenterWindow2D& TMPRToolbar::Slices() const {
    return static_cast<TPresenterWindow2D&>(GetPresenterWindow());
}

double TMPRToolbar::ToMm(double units) const {
    return form.Volume()->ConvertScalar3D_mm({units}).mm;
}
double TMPRToolbar::ToUnits(double mm) const {
    return form.Volume()->ConvertScalar_mm_3D({mm}).units;
}

void TMPRToolbar::UpdateToolbar() {
    xViewWidgetBase* const view = MainView();
    if (!view) return;
    const bool sections = GetPresenterWindow().IsCrossSection();
    // True for the panorama and, in its layout, for the other views that are not cross-sections;
    // they get no layout button.
    const bool along = view->GetImageType() == TImageType::CPR ||
                       (form.IsCPRLayout() && view->GetImageType() != TImageType::CrossSection);
    layoutButton->setVisible(!along && form.GetDesktopView() != _DRAW_CPR_VIEW && form.GetPage().choosesView);
    Show(layoutButton, GetPresenterWindow().GetCrosssectionString());
    Show(modeButton, GetStringFromFilterMode(view->GetFilterMode()));
    CheckActionGroup(modes, int(view->GetFilterMode()));
    saveContrast->setEnabled(IsRadiograph(view->GetFilterMode()));
    Show(thicknessButton, tr("Th:") + Mm(ToMm(view->GetFilterThickness()), 1));
    spacingButton->setVisible(sections);
    if (sections) Show(spacingButton, tr("Sp:") + Mm(ToMm(Slices().GetSpacing()), 1));

    ShowAngle();

    double window = 0, level = 0;
    view->GetScalarRange(window, level);
    const QString values = QStringLiteral("%1 / %2").arg(window, 0, 'g', 6).arg(level, 0, 'g', 6);
    Show(contrastButton, tr("W/L") + ' ' + values);
    // The long label is tried first. If the buttons then need a second row, the numbers are
    // dropped and the toolbar is fitted once more; in a wider view they come back at the next
    // update.
    FitToButtons();
    if (!IsOneRow()) {
        Show(contrastButton, tr("W/L"));
        FitToButtons();
    }
}

void TMPRToolbar::ShowAngle() {
    const TDentalCoordinate* const dental = Dental(form);
    const bool shown = dental && form.IsCPRLayout() && MainView()->GetImageType() == TImageType::CrossSection;
    angleButton->setVisible(shown);
    // Without a current curve the text stays as it was. The angle is in radians and its sign is
    // dropped: -0.5 reads as 28.6°.
    if (shown && form.GetCurrentCPR())
        Show(angleButton,
             tr("Angle: ") + QStringLiteral("%1°").arg(std::abs(dental->GetCrossAngle()) * 180 / M_PI, 3, 'f', 1));
}

// Menus.

void TMPRToolbar::AddLayoutMenu() {
    auto* const menu = new QMenu(layoutButton);
    for (const auto& [columns, rows] :
         std::initializer_list<std::pair<int, int>>{{1, 1}, {1, 3}, {3, 1}, {3, 3}, {1, 5}, {5, 1}}) {
        menu->addAction(QStringLiteral("%1x%2").arg(columns).arg(rows), this, [this, columns = columns, rows = rows] {
            form.LayoutManager->SetCrossSection(&Slices(), columns, rows);
            if (TObject3D* const control = form.Control3DCollection->GetActiveWheelControl(nullptr))
                control->LayoutChanged();
            form.Draw();
        });
    }
    layoutButton->setPopup(menu);
}

void TMPRToolbar::AddModeMenu() {
    auto* const menu = new QMenu(modeButton);
    // The group is a child of the menu, and FillModeMenu() finds the menu through it, so it must
    // exist before the first fill.
    modes = new QActionGroup(menu);
    connect(modes, &QActionGroup::triggered, this, [this](const QAction* action) { SetMode(action->data().toInt()); });
    modeButton->setPopup(menu);
    FillModeMenu({{tr("MPR"), TFilterMode::MPR},
                  {tr("Raysum (Thick MPR)"), TFilterMode::RAY},
                  {tr("MIP (Maximum Intensity Projection)"), TFilterMode::MIP},
                  {tr("MIN (Minimum intesity Projection)"), TFilterMode::MIN},
                  {tr("SCT (Scout Image)"), TFilterMode::SCT},
                  {tr("X-ray (Bones)"), TFilterMode::TMP1},
                  {tr("X-ray (Cephalometry)"), TFilterMode::TMP2},
                  {tr("X-ray (User defined 1)"), TFilterMode::TMP3},
                  {tr("X-ray (User defined 2)"), TFilterMode::TMP4}});
}

// May be called again by a derived toolbar with entries of its own. clear() deletes the save
// action too, so it is made anew and saveContrast has to take the new pointer, which
// UpdateToolbar() uses.
void TMPRToolbar::FillModeMenu(std::initializer_list<ModeEntry> entries) {
    auto* const menu = static_cast<QMenu*>(modes->parent());
    menu->clear();
    for (const auto& [text, mode] : entries) {
        if (mode == TFilterMode::TMP1) menu->addSeparator();
        AddActToMenu(menu, {}, text, int(mode), modes);
    }
    saveContrast = menu->addAction(tr("Save W/L to Template"), this, &TMPRToolbar::SaveContrast);
}

std::vector<double> TMPRToolbar::Thicknesses() const {
    double spacing = 0, extent = 0;
    if (const auto* const view = dynamic_cast<const xViewWidget2D*>(MainView()))
        view->GetSpacingAndTotalThick_mm(spacing, extent);
    return ThicknessValues(spacing, extent);
}

// With single slices of 0.3 mm, going from MPR to MIP takes values[thickEntry], the second choice
// by default, while a slab already at 5 mm is kept. A radiograph outside the panorama takes the
// last choice instead. The list must therefore have more than thickEntry entries.
void TMPRToolbar::SetMode(int mode) {
    const std::vector<double> values = Thicknesses();
    double thickness = ToMm(MainView()->GetFilterThickness());
    const auto filter = TFilterMode(mode);
    // A projection through one slice would show nothing new.
    if (filter != TFilterMode::MPR && thickness <= values[0] + 1e-5) thickness = values[thickEntry];
    // From the side of the head to the other, as on film.
    if (IsRadiograph(filter) && MainView()->GetImageType() != TImageType::CPR) thickness = values.back();
    const bool whole = filter == TFilterMode::MPR || filter == TFilterMode::SCT;
    // Read before SetFilterMode() replaces it: ChangeContrast() compares this mode with the new
    // one, which it asks of the view.
    const TFilterMode before = MainView()->GetFilterMode();
    Slices().SetFilterMode(filter, whole ? 0 : ToUnits(thickness));
    ChangeContrast(before);
    form.Draw();
}

// The panorama has keys of its own because a mode can mean another projection there: TMP1 is the
// X-ray of bones on slices, but the panoramic image on the panorama.
static QString ContrastGroup(const xViewWidgetBase& view) {
    return (view.GetImageType() == TImageType::CPR ? "_CPR_TMP_CONTRAST_" : "_MPR_TMP_CONTRAST_") +
           QString(GetStringFromFilterMode(view.GetFilterMode()));
}

/// From the palest of the picture, past a few spots, to the densest.
static IxPresenterWindow::Contrast FullContrast(xViewWidgetBase& view) {
    const xViewWidgetBase::SliceData* const picture = view.UpdateSliceData();
    if (!picture || picture->Values.empty()) return {1000, 500};
    // A copy, because nth_element() reorders what it searches and the slice data must keep the
    // order of its pixels.
    std::vector<short> values = picture->Values;
    // Finds the value at a rank without sorting everything. Of 1001 values, 0.02 gives the one at
    // index 20 and 0.998 the one at index 998, so a few extreme pixels do not stretch the window.
    const auto at = [&values](double part) {
        const auto place = values.begin() + std::ptrdiff_t(part * double(values.size() - 1));
        std::nth_element(values.begin(), place, values.end());
        return double(*place);
    };
    // A picture of one single value would give a width of 0; low + 1 keeps it at 1 or more. From
    // 100 and 2100 comes a window 2000 wide around the level 1100.
    const double low = at(0.02), high = std::max(low + 1, at(0.998));
    return {high - low, (low + high) / 2};
}

void TMPRToolbar::ChangeContrast(TFilterMode before) {
    xViewWidgetBase& view = *MainView();
    const bool was = IsRadiograph(before), is = IsRadiograph(view.GetFilterMode());
    // Kept only on the way from slices to a radiograph. Going from one radiograph to another must
    // not overwrite it, or the slices would later get a radiograph's window back.
    if (!was && is) sliceContrast = Slices().GetWindowWL();
    if (is) {
        const bool panorama = view.GetImageType() == TImageType::CPR;
        // The default for what the user has not saved: the panorama goes on with the window of its
        // slices, other views span the picture of the new projection.
        const IxPresenterWindow::Contrast standard = panorama ? sliceContrast : FullContrast(view);
        const QString group = ContrastGroup(view);
        Slices().SetWindowWL(
            {ReadFloatSetting(group, "ww", standard.Width), ReadFloatSetting(group, "wl", standard.Level)});
    } else if (was) {
        // A width of 0 means that no slice window was kept, as when the view began as a
        // radiograph; the volume's own window is used then.
        const TRawData& volume = *form.Volume();
        Slices().SetWindowWL(sliceContrast.Width > 0
                                 ? sliceContrast
                                 : IxPresenterWindow::Contrast{double(volume.WindowWidth), double(volume.WindowLevel)});
    }
}

void TMPRToolbar::SaveContrast() {
    const IxPresenterWindow::Contrast contrast = Slices().GetWindowWL();
    // The same group that ChangeContrast() reads, so the saved window returns when this mode is
    // next chosen.
    const QString group = ContrastGroup(*MainView());
    WriteFloatSetting(group, "wl", contrast.Level);
    WriteFloatSetting(group, "ww", contrast.Width);
}

void TMPRToolbar::ShowLengths(TButton* below, const std::vector<double>& values, double current, const QString& title,
                              const QString& label, const std::function<void(double)>& choose) {
    QMenu menu;
    for (std::size_t i = 0; i < values.size(); ++i) {
        // The first length and all spacings show a decimal: a slice of 0.3 reads "0.3 mm", a slab
        // of 5 reads "5 mm".
        QAction* const action = menu.addAction(Mm(values[i], i == 0 || below == spacingButton ? 1 : 0));
        action->setCheckable(true);
        // The current length has been through volume units and back, so it is compared with a
        // tolerance.
        action->setChecked(std::abs(values[i] - current) < 1e-5);
        action->setData(values[i]);
    }
    menu.addSeparator();
    const QAction* const custom = menu.addAction(tr("Custom ..."));
    const QAction* const chosen = menu.exec(below->mapToGlobal(QPoint(0, below->height())));
    if (!chosen) return;
    double length = chosen->data().toDouble();
    if (chosen == custom) {
        bool accepted = false;
        // The last value is the ceiling for a typed length, so `values` must not be empty and has
        // to end with the largest.
        length = QInputDialog::getDouble(&form, title, label, current, 0, values.back(), 1, &accepted);
        if (!accepted) return;
    }
    choose(length);
    form.Draw();
}

void TMPRToolbar::ShowThicknesses() {
    ShowLengths(thicknessButton, Thicknesses(), ToMm(MainView()->GetFilterThickness()), tr("Set MIP thickness"),
                tr("Thickness:"), [this](double mm) { Slices().SetThickness(ToUnits(mm)); });
}

void TMPRToolbar::ShowSpacings() {
    const auto* const view = dynamic_cast<xViewWidget2D*>(MainView());
    if (!view) return;
    double spacing, extent;
    view->GetSpacingAndTotalThick_mm(spacing, extent);
    // The extent is divided among the sections: 90 mm and 9 sections pass on 10 mm.
    ShowLengths(spacingButton, SpacingValues(spacing, extent / Slices().GetCrossSectionCount()),
                ToMm(Slices().GetSpacing()), tr("Set crosssection spacing"), tr("Spacing:"),
                [this](double mm) { Slices().SetSpacing(ToUnits(mm)); });
}

void TMPRToolbar::ShowContrasts() {
    QMenu menu;
    FillContrastMenu(menu, form);
    menu.exec(contrastButton->mapToGlobal(QPoint(0, contrastButton->height())));
}
