// Zoom, slabs and cross-sections of the windows.
#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/settings/xIni.h"

// static_cast checks nothing at run time, so the 3D-like and CPR windows must be dropped before
// it; whatever image type is left has to belong to a TPresenterWindow2D.
template <class Each>
void TLayoutManager::ForSlices(Each each) const {
    for (TPresenterWindow* const window : m_windows) {
        if (!Is3DLike(window->GetImageType()) && window->GetImageType() != TImageType::CPR)
            each(static_cast<TPresenterWindow2D&>(*window));
    }
}

// Zoom.

void TLayoutManager::ResetZoom() {
    for (TPresenterWindow* const window : m_windows) {
        // Unlike ForSlices, this takes in the CPR window too; hidden windows keep the zoom they
        // have.
        if (window->isVisible() && !Is3DLike(window->GetImageType())) window->SetZoomToFitTarget();
    }
}

void TLayoutManager::UpdateZoom(TDesktopView before) {
    for (const int index : {AxialWindow, CoronalWindow, SagittalWindow}) {
        TPresenterWindow* const window = m_windows[index];
        // Fits just the windows that the change of desktop brought into view. One that `before`
        // showed as well keeps its zoom.
        if (window->isVisible() && !window->IsVisibleOnDesktop(before)) window->SetZoomToFitTarget();
    }
}

void TLayoutManager::SetWidgetZoomToFitClippingPlanes() {
    ResetZoom();
}

// Slabs.

bool TLayoutManager::GetMipStatus() const {
    bool any = false;
    // ForSlices can't stop early, so `|=` keeps a hit while the later windows are visited.
    ForSlices([&any](TPresenterWindow2D& window) { any |= window.MainWidget()->GetFilterMode() != TFilterMode::MPR; });
    return any;
}

bool TLayoutManager::GetCPRMipStatus() const {
    const xViewWidgetBase* const view = FindImageWidget(TImageType::CPR);
    return view && view->GetFilterMode() != TFilterMode::MPR;
}

void TLayoutManager::ResetMPRFilters() {
    ForSlices([](TPresenterWindow2D& window) { window.SetFilterMode(TFilterMode::MPR); });
}

// Cross-sections.

bool TLayoutManager::GetCrossSectionStatus() const {
    return std::any_of(m_windows.begin(), m_windows.end(),
                       [](const TPresenterWindow* window) { return window->IsCrossSection(); });
}

void TLayoutManager::SetCrossSection(TPresenterWindow* window, int columns, int rows) {
    TControl3DCollection& controls = *m_form.Control3DCollection;
    // In a CPR layout the caller's window doesn't count: the grid goes to the cross-section window
    // instead.
    if (IsCPRLayout()) window = FindPresenterWindow(TImageType::CrossSection, true);
    auto* const target = dynamic_cast<TPresenterWindow2D*>(window);
    // A null window, one of another kind or one that has this grid already isn't rebuilt; the
    // indicators below are still brought up to date.
    if (target && !target->IsCrossSection(rows, columns)) {
        // Read before the old sections go and put back once the new ones exist, so that the
        // contrast survives the change of grid.
        const auto contrast = target->GetWindowWL();
        target->ClearCrossSections();
        // A grid of 1 x 1 means no sections: the old ones are cleared and no new ones made.
        if (columns * rows > 1) target->CreateCrossSection(columns, rows);
        target->SetWindowWL(contrast);
        // The setting is in millimetres, 1 by default, and is converted to the volume's units
        // here.
        target->SetSpacing(m_volume->ConvertScalar_mm_3D({ReadFloatSetting({}, "CrossSectionSpacing", 1)}).units);
        target->PanToCenterPosition3D();
    }
    const bool along = IsCPRLayout() && target && target->GetImageType() == TImageType::CrossSection;
    controls.EnableCrossIndicator(GetCrossSectionStatus());
    controls.EnableCPRCrossIndicator(along);
    if (target) StoreCrossSectionParams(target);
}

// Nothing is stored here, so the grid remembered for this desktop stays and ReStoreCrossSection
// can bring it back.
void TLayoutManager::ClearCrossSections() {
    ForSlices([](TPresenterWindow2D& window) { window.ClearCrossSections(); });
    m_form.Control3DCollection->EnableCPRCrossIndicator(false);
    m_form.Control3DCollection->EnableCrossIndicator(false);
}

void TLayoutManager::StoreCrossSectionParams(const TPresenterWindow* window) {
    // A hidden window must not overwrite the grid that was remembered while it was in view.
    if (!window || window->GetImageType() != TImageType::CrossSection || !window->isVisible()) return;
    const QStringList grid = window->GetCrosssectionString().split('x');
    const QString view = GetStringFromDesktopView(m_desktopView);
    // A string such as "3x2" gives COL 3 and ROW 2. The keys begin with the name of the desktop
    // view, so that desktops can have grids of their own. A missing part reads as 0.
    WriteIntegerSetting("CROSS_DEFAULTS", view + "COL", grid.value(0).toInt());
    WriteIntegerSetting("CROSS_DEFAULTS", view + "ROW", grid.value(1).toInt());
}

void TLayoutManager::ReStoreCrossSection(TPresenterWindow* window) {
    if (!window || window->GetImageType() != TImageType::CrossSection) return;
    const QString view = GetStringFromDesktopView(m_desktopView);
    SetCrossSection(window, ReadIntegerSetting("CROSS_DEFAULTS", view + "COL", 1),
                    ReadIntegerSetting("CROSS_DEFAULTS", view + "ROW", 1));
}

void TLayoutManager::Set3DSliderVisibility(bool show) {
    const TPresenterWindow3D* const window = Get3DWindow();
    if (window && window->ZapperToolbar()) window->ZapperToolbar()->setVisible(show);
}

void TLayoutManager::SetWizardPanleVisility(bool visible) {
    if (visible == m_pagesVisible) return;
    m_pagesVisible = visible;
    StoreCrossSectionParams(FindPresenterWindow(TImageType::CrossSection, true));
    // The view area gets its new size with the next layout pass, and the windows follow it.
    m_form.MainTabWidget->showWizardPanel(visible);
}
