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
#include "VexelView/window/layout/LayoutNames.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"

TLayoutType TLayoutManager::GetDefaultLayoutType() const {
    if (m_volume && !m_volume->HasImages()) return _WIZARD_CAD_RECONSTRUCTION_SETUP;
    return ReadIntegerSetting({}, "Use_3D_as_default_layout", 1) != 0 ? _WIZARD_TRIM_LAYOUT : _MPR_LAYOUT;
}

void TLayoutManager::LeaveStep(TLayoutType next) {
    TObject3DCollection& items = *m_form.Item3DCollection;
    m_form.FinishPoly();  // a measurement that was begun would take the next step's clicks
    if (m_layoutType == _WIZARD_DRAW_CPR_LAYOUT && next != _WIZARD_DRAW_CPR_LAYOUT) {
        const TObject3D* const curve = m_form.GetCurrentCPR();
        FinishCPRCurve(m_form);
        if (curve && curve->GetPointCount() < 2) items.DeleteItem(curve, true);  // one click is no curve
        for (const int window : {CoronalWindow, SagittalWindow}) Slices(window)->SetFilterMode(TFilterMode::MPR);
    } else if (m_layoutType == _WIZARD_DRAW_NERVE_LAYOUT) {
        if (items.CurrentItem() && items.CurrentItem()->GetType() == _NERVE_OBJECT) items.CurrentItem()->EndDraw();
        items.DeleteInvalidObjects();
        items.ClearMode();
    } else if (m_layoutType == _WIZARD_MODEL_TEETH_LAYOUT || items.GetMode() == TItem3DCollection::MarkTeeth) {
        items.ClearMode();
    }
}

void TLayoutManager::EnterStep() {
    if (m_layoutType == _WIZARD_DRAW_NERVE_LAYOUT) {
        Slices(PanoramaWindow)->SetFilterMode(TFilterMode::MPR);
        Slices(CoronalWindow)->SetFilterMode(TFilterMode::MPR);
    }
    if (m_layoutType == _TMJ_LAYOUT) {
        m_form.Item3DCollection->DeSelectAll(true);
        CreateTMJWindows();
    }
    xViewWidget3D* const space = Get3DWindow()->Widget3D();
    space->ShowScoutPlanes(m_layoutType == _IMPLANT_LAYOUT ? ReadIntegerSetting("Volume", "ScoutMode", 2) : 0);
    if (m_layoutType != _WIZARD_TRIM_LAYOUT) space->BoxWidgetOff();
}

void TLayoutManager::SetLayoutType(TLayoutType type, bool callDraw, bool notifyPages) {
    if (type != m_layoutType && m_form.Cad && !m_form.Cad->MayLeave()) return;
    const QString name = GetStringFromLayoutType(type) + ' ' + QString::number(type);
    tLog->writeStringToLog("START::TLayoutManager::SetLayoutType " + name);
    const bool first = m_layoutType == _NOT_DEFINED_TYPE;
    SetGlobalCursor(Qt::BusyCursor);
    m_changing = true;
    LeaveStep(type);
    m_previousLayoutType = m_layoutType;
    m_layoutType = type;
    EnterStep();
    SetDesktopView(GetDefaultDesktopView(), false);
    m_form.AfterDesktopViewChange();
    if (m_form.Cad) m_form.Cad->EnterStep(type);

    // A curve that is there can be edited at once; elsewhere the mouse picks implants and pins.
    if (type == _WIZARD_DRAW_CPR_LAYOUT) {
        StartCPRDrawing(m_form);
    } else if (type != _WIZARD_DRAW_NERVE_LAYOUT) {
        m_form.Tools.SetTool(TActiveTool::ImplantPinSelection);
    }

    m_form.MainTabWidget->setEnabledForNextButton(true);
    if (notifyPages) m_form.MainTabWidget->wizardChanged(type);
    m_form.UpperToolbar->UpdateMeasurementsMenu();
    m_changing = false;
    if (first) ResetZoom();
    // Without images the view has no middle of its own.
    if (!m_volume->HasImages()) Get3DWindow()->Widget3D()->ResetCamera(1);
    if (first || callDraw) Draw();
    if (!first && callDraw && m_form.Project) m_form.Project->TriggerAutosave();
    m_returnView = m_desktopView;
    QApplication::restoreOverrideCursor();
    tLog->writeStringToLog("END::TLayoutManager::SetLayoutType " + name);
}

void TLayoutManager::Step(int direction) {
    if (m_form.Cad && m_form.Cad->IsLoaded() && m_form.Cad->GoOn(direction)) return;
    if (!m_volume->HasImages()) return SetLayoutType(GetDefaultLayoutType());
    static constexpr TLayoutType steps[] = {_WIZARD_TRIM_LAYOUT,     _WIZARD_3D_SETTINGS_LAYOUT, _WIZARD_IMPORT_DATA,
                                            _WIZARD_DRAW_CPR_LAYOUT, _WIZARD_DRAW_NERVE_LAYOUT,  _IMPLANT_LAYOUT,
                                            _WIZARD_REPORTS_EXPORT};
    // What begins beside the scans leads back to them.
    if (m_layoutType == _WIZARD_STL_REGISTRATION || m_layoutType == _WIZARD_DOUBLESCAN_LAYOUT)
        return SetLayoutType(_WIZARD_IMPORT_DATA);
    if (m_layoutType == _WIZARD_ADVANCED_TOOLS || m_layoutType == _TMJ_LAYOUT)
        return SetLayoutType(GetDefaultLayoutType());
    const int count = int(std::size(steps));
    int at = int(std::find(std::begin(steps), std::end(steps), m_layoutType) - steps);
    if (at == count) return;
    for (at += direction; at >= 0 && at < count; at += direction) {
        if (m_form.MainTabWidget->HasPage(steps[at])) return SetLayoutType(steps[at]);
    }
}
