// From one step of the work to another.
#include <QApplication>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"

// A missing volume counts as one with images. The setting can force the MPR layout only when
// images are assumed or present; otherwise the first page that Pages offers decides, and the 3D
// layout stands in if there is none.
TLayoutType TLayoutManager::GetDefaultLayoutType() const {
    const bool images = !m_volume || m_volume->HasImages();
    if (images && ReadIntegerSetting({}, "Use_3D_as_default_layout", 1) == 0) return _MPR_LAYOUT;
    const TLayoutType first = m_form.Pages->GetFirst(images);
    return first == _NOT_DEFINED_TYPE ? _3D_LAYOUT : first;
}

// Runs while m_layoutType still names the step being left, so the mouse mode is the old page's.
// `next` matters only for the curve: setting the same layout again doesn't finish it, while nerve
// drawing is ended in either case.
void TLayoutManager::LeaveStep(TLayoutType next) {
    TObject3DCollection& items = *m_form.Item3DCollection;
    const PlannerPage::Mouse mouse = m_form.Pages->Get(m_layoutType).mouse;
    m_form.FinishPoly();  // a measurement that was begun would take the next step's clicks
    if (mouse == PlannerPage::Mouse::DrawsCurve && next != m_layoutType) {
        // Fetched before FinishCPRCurve, so the point count below is read from the curve that was
        // current while drawing. With 0 or 1 points it is deleted, with 2 it stays.
        const TObject3D* const curve = m_form.GetCurrentCPR();
        FinishCPRCurve(m_form);
        if (curve && curve->GetPointCount() < 2) items.DeleteItem(curve, true);  // one click is no curve
        for (const int window : {CoronalWindow, SagittalWindow}) Slices(window)->SetFilterMode(TFilterMode::MPR);
    } else if (mouse == PlannerPage::Mouse::DrawsNerves) {
        // The current nerve is ended before invalid objects are deleted, so one still being drawn
        // is closed by the time they are sorted out.
        if (items.CurrentItem() && items.CurrentItem()->GetType() == _NERVE_OBJECT) items.CurrentItem()->EndDraw();
        items.DeleteInvalidObjects();
        items.ClearMode();
    } else if (items.GetMode() == TItem3DCollection::MarkTeeth) {
        items.ClearMode();
    }
}

/// Implants are planned in sight of one another, and only those in sight are checked.
static void ShowImplants(TItem3DCollection& items) {
    for (TObject3D* const item : items.AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        if (!pin || pin->IsDeleted()) continue;
        pin->SetVisible(true);
        if (pin->HasSleeve()) pin->SetSleeveVisibility(true);
        // Plain pins stop here: they get their sleeve shown but have no abutments to switch.
        auto* const implant = dynamic_cast<TImplant*>(pin);
        if (!implant) continue;
        implant->SetPartVisibility(true, _ABUTMENT_OBJECT);
        for (const TObjectType part : {_PRIMARY_SCAN_ABUTMENT_OBJECT, _SECONDARY_SCAN_ABUTMENT_OBJECT})
            implant->SetPartVisibility(false, part);
    }
    // Has to follow the loop, because an implant still hidden would be left out of the check.
    items.CheckForImplantCollisions(nullptr, false, TItem3DCollection::Check::Silent);
}

// Expects m_layoutType and m_previousLayoutType to be updated already.
void TLayoutManager::EnterStep() {
    const PlannerPage& page = m_form.Pages->Get(m_layoutType);
    // Setting the implant layout while it is already active makes both types equal, so items
    // hidden during the step stay hidden.
    if (m_layoutType == _IMPLANT_LAYOUT && m_previousLayoutType != m_layoutType)
        ShowImplants(static_cast<TItem3DCollection&>(*m_form.Item3DCollection));
    if (page.mouse == PlannerPage::Mouse::DrawsNerves) {
        Slices(PanoramaWindow)->SetFilterMode(TFilterMode::MPR);
        Slices(CoronalWindow)->SetFilterMode(TFilterMode::MPR);
    }
    // The joint windows must exist before SetLayoutType goes on to choose the desktop view. Later
    // visits find them made already.
    if (m_layoutType == _TMJ_LAYOUT) {
        m_form.Item3DCollection->DeSelectAll(true);
        CreateTMJWindows();
    }
    xViewWidget3D* const space = Get3DWindow()->Widget3D();
    space->ShowScoutPlanes(page.showsSlices ? ReadIntegerSetting("Volume", "ScoutMode", 2) : 0);
    if (!page.showsBox) space->BoxWidgetOff();
}

void TLayoutManager::SetLayoutType(TLayoutType type, bool callDraw, bool notifyPages) {
    // The CAD module can refuse the switch. This comes before any state or cursor changes, so a
    // refusal leaves nothing to undo; setting the same type again isn't asked about.
    if (type != m_layoutType && m_form.Cad && !m_form.Cad->MayLeave()) return;
    const QString name = GetStringFromLayoutType(type) + ' ' + QString::number(type);
    tLog->writeStringToLog("START::TLayoutManager::SetLayoutType " + name);
    const bool first = m_layoutType == _NOT_DEFINED_TYPE;
    m_form.MainTabWidget->getWizard(type);  // a page of the CAD module brings what the module needs to enter it
    SetGlobalCursor(Qt::BusyCursor);
    // Makes Draw return at once, so calls from the steps below can't paint a half-switched layout.
    m_changing = true;
    LeaveStep(type);
    // Also done when the type stays the same, which is how EnterStep recognizes a repeated call.
    m_previousLayoutType = m_layoutType;
    m_layoutType = type;
    EnterStep();
    SetDesktopView(GetDefaultDesktopView(), false);
    m_form.AfterDesktopViewChange();
    if (m_form.Cad) m_form.Cad->EnterStep(type);

    // A curve that is there can be edited at once; elsewhere the mouse picks implants and pins.
    const PlannerPage::Mouse mouse = m_form.Pages->Get(type).mouse;
    if (mouse == PlannerPage::Mouse::DrawsCurve) StartCPRDrawing(m_form);
    if (mouse == PlannerPage::Mouse::PicksItems) m_form.Tools.SetTool(TActiveTool::ImplantPinSelection);

    m_form.MainTabWidget->setEnabledForNextButton(true);
    if (notifyPages) m_form.MainTabWidget->wizardChanged(type);
    m_form.UpperToolbar->UpdateMeasurementsMenu();
    // Must be cleared before the Draw below, which would otherwise do nothing.
    m_changing = false;
    if (first) ResetZoom();
    // Without images the view has no middle of its own.
    if (!m_volume->HasImages()) Get3DWindow()->Widget3D()->ResetCamera(1);
    // The first layout is drawn even if the caller asked for no drawing, but it doesn't trigger an
    // autosave.
    if (first || callDraw) Draw();
    if (!first && callDraw && m_form.Project) m_form.Project->TriggerAutosave();
    // A full screen opened during this step thus returns to the view the step began with.
    m_returnView = m_desktopView;
    QApplication::restoreOverrideCursor();
    tLog->writeStringToLog("END::TLayoutManager::SetLayoutType " + name);
}

// `direction` is 1 for forward and -1 for back. A loaded CAD module may use up the move for
// itself, and without images the only goal is the default layout.
void TLayoutManager::Step(int direction) {
    if (m_form.Cad && m_form.Cad->IsLoaded() && m_form.Cad->GoOn(direction)) return;
    if (!m_volume->HasImages()) return SetLayoutType(GetDefaultLayoutType());
    const PlannerPage& page = m_form.Pages->Get(m_layoutType);
    if (page.layout == _NOT_DEFINED_TYPE) return;
    // A page outside the sequence ignores the direction and leads to its own `back` page.
    TLayoutType next = page.step ? m_form.Pages->GetStepBeside(page.layout, direction) : page.back;
    // Upper jaws have no canals.
    const auto drawsNerves = [&] { return m_form.Pages->Get(next).mouse == PlannerPage::Mouse::DrawsNerves; };
    // Skips in the direction of travel: if the neighbour at +1 draws nerves, the page at +1 from
    // that neighbour is taken; going back it is the one at -1.
    if (page.step && drawsNerves() && m_form.IsMaxillaOrientation())
        next = m_form.Pages->GetStepBeside(next, direction);
    if (next == PlannerPage::First) next = GetDefaultLayoutType();
    if (next != _NOT_DEFINED_TYPE) SetLayoutType(next);
}
