// The menu of the ruler button.
#include <QMenu>

#include "VexelView/measure/TItem2DCollection.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "VexelView/window/viewtools/T3DToolbar.h"
#include "foundation/settings/xIni.h"

// Builds the ruler menu from nothing each time, so the pointers to the bone density action and the
// submenu are set anew. The entries of the submenu come from GenerateMeasurementMenu, which also
// runs on its own whenever the menu is about to show.
void TUpperToolbar::UpdateMeasurementsMenu() {
    measurementMenu->clear();
    // clear() removes the submenu's entry but not the submenu, which is a child widget of the menu
    // and would pile up with every call.
    delete findMenu;
    const auto add = [this](const QString& text, auto act) {
        measurementMenu->addAction(text, this, act);
        measurementMenu->addSeparator();
    };
    add(tr("Distance"), &TUpperToolbar::openRuler);
    add(tr("Angle"), &TUpperToolbar::openAngle);
    add(tr("Annotation"), &TUpperToolbar::openAnnotation);
    add(tr("ROI"), &TUpperToolbar::openPoly);
    add(tr("Volume"), &TUpperToolbar::ShowVolumeMeasurement);
    boneDensityAction = measurementMenu->addAction(tr("Bone Density"));
    boneDensityAction->setCheckable(true);
    // The cast gives null when there is no such tool, and the action then starts unchecked.
    const auto* const measuring = dynamic_cast<const xMeasurementsTool*>(form.Tools.MeasurementsTool());
    boneDensityAction->setChecked(measuring && measuring->IsBoneDensityShown());
    boneDensityAction->setVisible(form.BoneDensityShown);
    // triggered comes from the user's choice and not from setChecked, so bringing the check mark
    // up to date does not switch anything.
    connect(boneDensityAction, &QAction::triggered, this, &TUpperToolbar::setBoneDensity);
    measurementMenu->addSeparator();
    findMenu = measurementMenu->addMenu(tr("Find Measurements"));
    // One connection serves all entries, and it outlasts the clear() in GenerateMeasurementMenu.
    connect(findMenu, &QMenu::triggered, this, &TUpperToolbar::mnuBookmarkTriggered);
    measurementMenu->addSeparator();
    measurementMenu->addAction(tr("Clear All Measurements"), this, &TUpperToolbar::clearAllMeasurements);
    measurementMenu->addAction(tr("Clear All Except Annotations"), this, &TUpperToolbar::clearAllExcept);
    GenerateMeasurementMenu();
}

void TUpperToolbar::GenerateMeasurementMenu() {
    // The constructor ties this method to the opening of the menu, which may come before the
    // submenu exists.
    if (!findMenu) return;
    findMenu->clear();
    for (const TLayoutManagerState& bookmark : form.LayoutManager->Bookmarks()) {
        if (bookmark.GetBookmarkType() != 1) continue;
        // A bookmark whose item is not found is still listed, by its id alone.
        const TObject3D* const item = form.Item2DCollection->GetItem(bookmark.stateId);
        if (item && item->IsDeleted()) continue;  // undo may bring it back, with its bookmark
        QString text = bookmark.stateId;
        if (item && item->GetType() != _ANNOTATION_OBJECT) {
            // Just the first line of the value is used: an id "D1" with "12.5 mm" there would read
            // "D1 (12.5 mm)". Annotations go without a value.
            const QString value = QString::fromStdString(item->GetStdInfoString()).section('\n', 0, 0).trimmed();
            if (!value.isEmpty()) text += " (" + value + ")";
        }
        // The id travels as data because the text may have a value added; mnuBookmarkTriggered
        // loads the bookmark by it.
        findMenu->addAction(text)->setData(bookmark.stateId);
    }
    findMenu->setEnabled(!findMenu->isEmpty());
}

void TUpperToolbar::mnuBookmarkTriggered(QAction* action) {
    if (form.LayoutManager->LoadBookmark(action->data().toString())) form.Draw();
}

void TUpperToolbar::Measure(int mode) {
    form.Item2DCollection->SetMode(mode);
}

static void Clear(TMainForm& form, bool keepAnnotations) {
    if (auto* const items = qobject_cast<TItem2DCollection*>(form.Item2DCollection.get()))
        items->DeleteMeasurements(keepAnnotations);
    form.SetIsSceneChanged();
    form.Draw();
}

void TUpperToolbar::ShowVolumeMeasurement() {
    // A 3D view is needed for this tool. The layout is tried first, and if that brings none, the
    // desktop view is changed as well.
    if (!form.FindPresenterWindow(TImageType::View3D, false)) form.LayoutManager->SetLayoutType(_3D_LAYOUT);
    if (!form.FindPresenterWindow(TImageType::View3D, false)) form.LayoutManager->SetDesktopView(_MPR_3D_VIEW);
    const TPresenterWindow3D* const space = form.LayoutManager->Get3DWindow();
    // Without a 3D window, or with another kind of toolbar on it, nothing happens.
    if (auto* const tools = space ? qobject_cast<T3DToolbar*>(space->ObjectToolbar()) : nullptr)
        tools->ShowVolumeMeasurement();
}

void TUpperToolbar::clearAllMeasurements() {
    Clear(form, false);
}

void TUpperToolbar::clearAllExcept() {
    Clear(form, true);
}

void TUpperToolbar::setBoneDensity(bool on) {
    // Bone density needs the implant info, so switching it on shows the info whatever the setting
    // says. Switching it off goes back to the setting: with ShowImplantInfo at 0 the info is
    // hidden again, with 1 it stays.
    const bool info = on || ReadIntegerSetting("Implant", "ShowImplantInfo", 1) == 1;
    form.Item3DCollection->SetItemInfoVisiblility(_IMPLANT_OBJECT, info);
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        // AllItems also holds deleted implants, which are left alone.
        if (item->GetType() == _IMPLANT_OBJECT && !item->IsDeleted()) item->UpdateBoneDensity(nullptr, on);
    }
    if (auto* const measuring = dynamic_cast<xMeasurementsTool*>(form.Tools.MeasurementsTool()))
        measuring->ShowBoneDensity(on);
    form.Draw();
}
