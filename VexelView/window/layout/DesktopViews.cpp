// The arrangement of the windows.
#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"

/// A curve lays the upright slices across and along itself. Those that are called coronal and sagittal again have to
/// lie that way.
static void Straighten(TPresenterWindow2D& slices) {
    // Cross and tangent sections have to stay on the curve and are left alone. For the others the
    // origin is kept and only the directions are replaced, so the slices turn about the point they
    // show.
    const TImageType type = slices.MainWidget()->GetImageType();
    if (type != TImageType::Coronal && type != TImageType::Sagittal) return;
    const ViewPlane plane = ViewPlane::Standard(type, slices.MainWidget()->GetWidgetOrigin());
    slices.SetWidgetPosition3D(plane.Origin, plane.Normal, plane.ViewUp, plane.Tangent);
}

// Arranges the windows for a view and brings filter, slices, zoom and toolbar in line. The order
// matters: ArrangeWindows reads m_desktopView, and Straighten looks at the image types that
// ArrangeWindows has just set.
void TLayoutManager::SetDesktopView(TDesktopView view, bool callDraw) {
    tLog->writeStringToLog("TLayoutManager::SetDesktopView " + QString::number(view));
    if (ContainsCPR(view) && !HasCurve()) view = _MPR_3D_VIEW;
    // The first call goes on even if the view is the current one, because no window has been
    // placed yet.
    if (m_arranged && view == m_desktopView) {
        m_form.UpdateToolbar();
        return;
    }
    const TDesktopView before = m_desktopView;
    // Takes back the RAY filter that AfterArranging sets for this view alone; otherwise the
    // panorama would carry it into the next one.
    if (before == _3D_3x1_CPRRAYSUM) Slices(PanoramaWindow)->SetFilterMode(TFilterMode::MPR);
    m_form.Item3DCollection->DeSelectAll(false);
    m_desktopView = view;
    ArrangeWindows();
    if (HasCurve() && (IsCPRView(before) || before == _DRAW_CPR_VIEW) && !IsCPRView(view))
        for (const int window : {CoronalWindow, SagittalWindow}) Straighten(*Slices(window));
    // The first time there is no earlier arrangement, and _DEFAULT_DESK says so.
    UpdateZoom(m_arranged ? before : _DEFAULT_DESK);
    m_arranged = true;
    m_form.AfterDesktopViewChange();
    AfterDesktopViewChange();
    if (callDraw) Draw();
}

void TLayoutManager::ArrangeWindows() {
    if (!m_parent) return;
    // Windows that stay keep their picture; all others change places in one repaint.
    m_parent->setUpdatesEnabled(false);
    const int left = ReadIntegerSetting("MainSettings", "HalvornDruvonStyle", 0) != 0 ? 0 : 4;
    Arrangement plan = Arrange(m_desktopView, m_parent->size(), left);
    // Arrange gives no places for these views, so the one window is put in here over the whole
    // area. If none is found, the plan stays empty and all windows are hidden.
    if (const auto alone = FullScreenType(m_desktopView)) {
        TPresenterWindow* const window = FindPresenterWindow(*alone, true);
        for (int i = 0; i < int(m_windows.size()); ++i) {
            if (m_windows[i] != window) continue;
            plan.Places = {{i, QRect(left, 0, m_parent->width() - left, m_parent->height())}};
            plan.Hints = i;
            // The coronal and the sagittal window serve several types, so they are told which one
            // they show alone.
            if (i == CoronalWindow) plan.Second = *alone;
            if (i == SagittalWindow) plan.Third = *alone;
        }
    } else {
        ClearCrossSections();
    }
    if (plan.Second) Slices(CoronalWindow)->MainWidget()->SetImageType(*plan.Second);
    if (plan.Third) Slices(SagittalWindow)->MainWidget()->SetImageType(*plan.Third);

    std::vector<bool> used(m_windows.size());
    for (const auto& [index, area] : plan.Places) {
        // The plan may name windows of the second joint that haven't been created; with five
        // windows the indices 5 to 8 are passed over.
        if (index >= int(m_windows.size())) continue;
        used[index] = true;
        m_windows[index]->setGeometry(area);
        m_windows[index]->show();
    }
    for (std::size_t i = 0; i < m_windows.size(); ++i) {
        if (!used[i]) m_windows[i]->hide();
    }
    // Only after the windows are shown and hidden, since it asks whether the coronal window is
    // visible.
    AfterArranging();
    m_form.UpperToolbar->ShowHints(plan.Hints && *plan.Hints < int(m_windows.size()) ? m_windows[*plan.Hints]
                                                                                     : nullptr);
    m_form.UpdateToolbar();
    // Has to be reached whenever updates were switched off above, or the area would stop
    // repainting. A return in between would need this call too.
    m_parent->setUpdatesEnabled(true);
}

void TLayoutManager::AfterArranging() {
    TPresenterWindow2D* const sections = Slices(CoronalWindow);
    switch (m_desktopView) {
        case _3D_AXIAL_5X1:
            SetCrossSection(sections, 5, 1);
            break;
        case _3D_3x1_CPRRAYSUM:
            SetCrossSection(sections, 3, 1);
            // The 20 is converted to units of the loaded volume first, so the setting follows the
            // scale of the study.
            Slices(PanoramaWindow)->SetFilterMode(TFilterMode::RAY, m_volume->ConvertScalar_mm_3D({20}).units);
            break;
        case _TMJ_LAYOUT_MPR:
            for (const int index : {SpaceWindow, JointSpaceWindow}) {
                if (index >= int(m_windows.size())) continue;
                m_windows[index]->GetMainWidget3D()->SetCoronalView(1, 1);
            }
            break;
        default:
            if (sections->isVisible()) ReStoreCrossSection(sections);
            break;
    }
}

void TLayoutManager::AfterDesktopViewChange() {
    // A full-screen window gets no new fit here.
    if (FullScreenType(m_desktopView)) return;
    const auto fit = [this](int window) {
        // Hidden windows are left out, so they aren't fitted to a size they don't have on screen.
        if (m_windows[window]->isVisible()) m_windows[window]->SetZoomToFitTarget();
    };
    switch (m_desktopView) {
        case _MPR_VIEW:
        case _MPR_3D_VIEW:
        case _MPR_3D_COMPACT_VIEW:
        case _3D_AXIAL_5X1:
            ResetZoom();
            break;
        case _3D_CROSS_AXIAL:
        case _CPR_CROSS_AXIAL_VIEW:
        case _CROSS_AXIAL_3D_VIEW:
            fit(AxialWindow);
            break;
        case _3D_CROSS_TANGENT_AXIAL:
        case _3D_CPR_CROSS_TANGENT_AXIAL:
            fit(AxialWindow);
            fit(SagittalWindow);
            break;
        case _3D_3x1_CPRRAYSUM:
            fit(PanoramaWindow);
            break;
        default:
            break;
    }
}

void TLayoutManager::ResizeEvent() {
    // Before the first SetDesktopView there is nothing to place. Afterwards ArrangeWindows is
    // called directly, because SetDesktopView would return early for the same view.
    if (!m_arranged) return;
    ArrangeWindows();
    AfterDesktopViewChange();
    Draw();
}

// Works as a switch: while a window fills the area, a call for any window goes back to the view
// from before.
void TLayoutManager::SetFullScreen(TPresenterWindow* window) {
    if (GetFullScreenPresenterWindow()) {
        SetDesktopView(m_returnView);
        return;
    }
    static constexpr std::pair<TImageType, TDesktopView> views[] = {
        {TImageType::View3D, _3D_FULLSCREEN_VIEW},         {TImageType::CPR, _CPR_FULLSCREEN_VIEW},
        {TImageType::Axial, _AXIAL_FULLSCREEN_VIEW},       {TImageType::CrossSection, _CROSS_FULLSCREEN_VIEW},
        {TImageType::Tangent, _TANGENT_FULLSCREEN_VIEW},   {TImageType::Coronal, _CORONAL_FULLSCREEN_VIEW},
        {TImageType::Sagittal, _SAGITTAL_FULLSCREEN_VIEW},
    };
    m_returnView = m_desktopView;
    for (const auto& [type, view] : views) {
        // If two windows show the same type, only the one that FindPresenterWindow names can fill
        // the area, because ArrangeWindows looks it up in the same way. For another window nothing
        // happens.
        if (window->GetImageType() == type && FindPresenterWindow(type, true) == window) return SetDesktopView(view);
    }
}

bool TLayoutManager::ScoutsShown() const {
    const TPresenterWindow3D* const window = Get3DWindow();
    // Without a 3D window the answer is false.
    return window && window->Widget3D()->GetScoutMode() != 0;
}

// The first rule that applies wins: a volume without images shows only 3D, a page without a view
// of its own keeps the current one, and a page that doesn't remember gives its fixed view. Only
// then is the user's last choice read.
TDesktopView TLayoutManager::GetDefaultDesktopView() const {
    if (m_volume && !m_volume->HasImages()) return _3D_FULLSCREEN_VIEW;
    const PlannerPage& page = m_form.Pages->Get(m_layoutType);
    if (page.view == _DEFAULT_DESK) return m_desktopView;
    if (!page.remembersView) return page.view;
    const int chosen = ReadIntegerSetting("DesktopViews", GetStringFromLayoutType(m_layoutType), page.view);
    // A stored number that belongs to no view has no name, and the page's own view takes its
    // place.
    return GetStringFromDesktopView(TDesktopView(chosen)).isEmpty() ? page.view : TDesktopView(chosen);
}
