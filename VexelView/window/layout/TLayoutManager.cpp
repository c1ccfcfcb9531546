/*
 * Creates, finds, draws and deletes the view windows. They sit in one vector whose order is fixed
 * by Init and extended by CreateTMJWindows, and several look-ups rely on that order by indexing it
 * directly. Init must therefore run before windows are used by index. Drawing and toolbar updates
 * go only to visible windows, and m_changing holds back Draw while a layout is being switched.
 */
#include "VexelView/window/layout/TLayoutManager.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/Modules.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/log/tLog.h"

// A 4x4 matrix row by row, with the ones at indices 0, 5, 10 and 15.
static constexpr TLayoutManager::Matrix Identity{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

TLayoutManager::TLayoutManager(TMainForm& form) : userMatrix(Identity), registrationMatrix(Identity), m_form(form) {}

TLayoutManager::~TLayoutManager() {
    m_changing = true;
    // Each window goes while the others can still be asked for.
    while (!m_windows.empty()) {
        // Taken off the list before it is deleted, so a look-up made during its destruction can't
        // return it.
        TPresenterWindow* const window = m_windows.back();
        m_windows.pop_back();
        delete window;
    }
}

// The order of the add calls is the order of the window indices: axial, coronal, sagittal, 3-D,
// panorama. Changing it would make Slices and Get3DWindow cast the wrong window.
void TLayoutManager::Init(QWidget* parent, TRawData* volume) {
    tLog->writeStringToLog("TLayoutManager::Init()->Start");
    m_parent = parent;
    m_volume = volume;
    const auto add = [&](TPresenterWindow* window, TImageType type) {
        window->hide();
        // Listed before CreatePresenterWindow runs, so the window can already be looked up while
        // it is being set up.
        m_windows.push_back(window);
        window->CreatePresenterWindow(type, volume);
        window->UpdateToolbar();
    };
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal})
        add(new TPresenterWindow2D(m_form, parent), type);
    add(new TPresenterWindow3D(m_form, parent), TImageType::View3D);
    add(modules::MakePanoramaWindow(m_form, parent), TImageType::CPR);
    tLog->writeStringToLog("TLayoutManager::Init()->End");
}

// Does nothing once the joint windows exist, so each visit to the step may call it. They follow
// the five from Init, in the order that FindTMJWindow counts on.
void TLayoutManager::CreateTMJWindows() {
    if (m_windows.size() > JointAxialWindow) return;
    const auto add = [&](TPresenterWindow* window, TImageType type) {
        window->hide();
        m_windows.push_back(window);
        window->CreatePresenterWindow(type, m_volume);
    };
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal})
        add(new TPresenterWindow2D(m_form, m_parent), type);
    auto* const joint = new TPresenterWindow3D(m_form, m_parent);
    add(joint, TImageType::View3D);
    if (xVolumeVTK* const volume = joint->MainWidget()->GetViewVolume()) volume->FollowLook(*GetPresenter3D());
}

// Look-ups.

TPresenterWindow2D* TLayoutManager::Slices(int window) const {
    return static_cast<TPresenterWindow2D*>(m_windows[window]);
}

// A window that shows the type now wins, and in vector order the main windows come before the
// joint ones. With anyState, a window that could show the type stands in: asked for a
// cross-section while none is shown, it returns the coronal window.
TPresenterWindow* TLayoutManager::FindPresenterWindow(TImageType type, bool anyState) const {
    for (TPresenterWindow* const window : m_windows) {
        if (window->GetImageType() == type && (anyState || window->isVisible())) return window;
    }
    if (!anyState || m_windows.size() < PanoramaWindow) return nullptr;
    if (type == TImageType::Coronal || type == TImageType::CrossSection) return m_windows[CoronalWindow];
    if (type == TImageType::Sagittal || type == TImageType::Tangent) return m_windows[SagittalWindow];
    return nullptr;
}

TPresenterWindow3D* TLayoutManager::Get3DWindow() const {
    return m_windows.size() > SpaceWindow ? static_cast<TPresenterWindow3D*>(m_windows[SpaceWindow]) : nullptr;
}

xVolumeVTK* TLayoutManager::GetPresenter3D() const {
    const TPresenterWindow3D* const window = Get3DWindow();
    return window ? window->MainWidget()->GetViewVolume() : nullptr;
}

// The widget may be hidden or be showing another type at present, since the search accepts any
// state.
xViewWidgetBase* TLayoutManager::FindImageWidget(TImageType type) const {
    const TPresenterWindow* const window = FindPresenterWindow(type, true);
    return window ? window->MainWidget() : nullptr;
}

// The type's number serves as the offset from the first joint window, so types beyond View3D have
// none.
TPresenterWindow* TLayoutManager::FindTMJWindow(TImageType type) const {
    if (m_windows.size() <= JointSpaceWindow || type > TImageType::View3D) return nullptr;
    return m_windows[JointAxialWindow + int(type)];
}

TPresenterWindow* TLayoutManager::GetFullScreenPresenterWindow() const {
    const auto type = FullScreenType(m_desktopView);
    return type ? FindPresenterWindow(*type, true) : nullptr;
}

bool TLayoutManager::HasCurve() const {
    return m_form.Item3DCollection->GetObject3D(_CPR_CURVE_OBJECT);
}

// Relies on the order of the enumerators: every view numbered between these two counts as MPR.
bool TLayoutManager::IsMPRLayout() const {
    return m_desktopView >= _MPR_VIEW && m_desktopView <= _MPR_3D_COMPACT_VIEW;
}
// The airways view counts even without a curve; the other CPR views need one.
bool TLayoutManager::IsCPRLayout() const {
    return IsAirwaysLayout() || (IsCPRView(m_desktopView) && HasCurve());
}

// Drawing.

void TLayoutManager::Draw() {
    // A call made during a switch is dropped, not queued; SetLayoutType draws at its end if
    // wanted.
    if (m_changing) return;
    for (TPresenterWindow* const window : m_windows) {
        if (window->isVisible()) window->DrawWidget(0);
    }
}

// Unlike Draw, this isn't held back by m_changing, and a view passed in is rendered without asking
// whether it is visible.
void TLayoutManager::Render(xViewWidgetBase* view) {
    if (view) {
        view->Render(1);
        return;
    }
    for (TPresenterWindow* const window : m_windows) {
        if (window->isVisible()) window->RenderWidget();
    }
}

void TLayoutManager::UpdateToolbar() {
    for (TPresenterWindow* const window : m_windows) {
        if (window->isVisible()) window->UpdateToolbar();
    }
}

// Hidden windows are included, so one that is shown later doesn't come up with its former source.
void TLayoutManager::ResetWidgetSource() {
    for (TPresenterWindow* const window : m_windows) window->ResetWidgetSource();
}
