// What plan objects, views and tools ask of the window.
#include <QColorDialog>
#include <QFileDialog>
#include <QMenu>
#include <map>
#include <optional>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/OwnSteps.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "VexelView/window/toolbar/WarningBar.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/xError.h"

// Views and layout.

TLayoutType TMainForm::GetLayoutType() const {
    // Without a layout manager the queries of this group answer with neutral values: an undefined
    // type, the default desktop, false or null.
    return LayoutManager ? LayoutManager->GetLayoutType() : _NOT_DEFINED_TYPE;
}
const PlannerPage& TMainForm::GetPage() const {
    return Pages->Get(GetLayoutType());
}
TDesktopView TMainForm::GetDesktopView() const {
    return LayoutManager ? LayoutManager->GetDesktopView() : _DEFAULT_DESK;
}
bool TMainForm::IsCPRLayout() const {
    return LayoutManager && LayoutManager->IsCPRLayout();
}
IxPresenterWindow* TMainForm::FindPresenterWindow(TImageType type, bool anyState) const {
    return LayoutManager ? LayoutManager->FindPresenterWindow(type, anyState) : nullptr;
}
IxPresenterWindow* TMainForm::FindTMJWindow(TImageType type) const {
    return LayoutManager ? LayoutManager->FindTMJWindow(type) : nullptr;
}

void TMainForm::Draw() {
    if (LayoutManager) LayoutManager->Draw();
}

void TMainForm::SetIsSceneChanged() {
    // Only marks the 3D view as changed. Undo and Redo call Draw after it to show the result.
    if (TPresenterWindow3D* const space = LayoutManager ? LayoutManager->Get3DWindow() : nullptr)
        space->Widget3D()->SetIsSceneChanged(true);
}

void TMainForm::UpdateToolbar() {
    const TDesktopView view = GetDesktopView();
    // Pages of the CAD module have views of their own, whatever the plan shows below them.
    const bool drawing = GetPage().cadMode == TMode::CAD_UNKNOWN &&
                         (view == _DRAW_CPR_VIEW || view == _DRAW_NERVE_VIEW || view == _DRAW_AIRWAYS);
    // The button is named by its translated text, so the translation is taken from the toolbar's
    // context and not from the window's.
    UpperToolbar->EnableButton(TUpperToolbar::tr("Layout"), !drawing && GetPage().choosesView);
}

// Plan objects.

TObject3D* TMainForm::GetCurrentCPR() const {
    return Item3DCollection ? FindCurrentCPR(*Item3DCollection) : nullptr;
}

int TMainForm::GetClosestImplant(const VolumePoint& point, VolumePoint& origin, VolumeVector& up) const {
    const auto* const items = qobject_cast<TItem3DCollection*>(Item3DCollection.get());
    // The cast gives null for a missing collection as well as for one of another class. The answer
    // is then 0, and origin and up stay as the caller set them.
    return items ? items->GetClosestImplant(point, origin, up) : 0;
}

bool TMainForm::IsMaxillaOrientation() const {
    const TCPRCurve* const curve = FindCurrentCPR(*Item3DCollection);
    // False also when there is no curve, so it doesn't prove that a curve of the other kind
    // exists.
    return curve && curve->GetMaxilla_0_Mandibla() == 1;
}

void TMainForm::OnCurveViewMoved() {
    const IxPresenterWindow* const axial = FindPresenterWindow(TImageType::Axial, true);
    TCPRCurve* const curve = FindCurrentCPR(*Item3DCollection);
    if (curve && axial) curve->ResetOwner(axial->GetMainWidgetVTK());
}

void TMainForm::OnItemChange(TObject3D*, bool) {
    MainTabWidget->wizardUpdate();
}
void TMainForm::OnItemAdded(TObject3D*) {
    MainTabWidget->wizardUpdate();
}
void TMainForm::OnItemMoved(TObject3D*) {
    // Changes, additions and deletions update the page in any case, a move only while its panel is
    // shown.
    if (MainTabWidget->getWizardPanelVisibility()) MainTabWidget->wizardUpdate();
}
void TMainForm::OnItemDeleted(TObject3D*) {
    MainTabWidget->wizardUpdate();
}

void TMainForm::OnItemDestroyed(TObject3D* item) {
    for (xActiveTool* const tool : Tools.Chain()) {
        // The chain can hold empty places, hence the test.
        if (tool) tool->DeleteFromItem(item);
    }
    if (TBaseWizard* const page = MainTabWidget->getCurrentWizard()) page->onCustomEvent(item);
}

// A selection that isn't interactive leaves the tools alone. A pin or surface picked by the user
// turns the selection tool on; another object turns it off but leaves other tools running. Picking
// nothing ends the current tool and goes back to selecting, except on pages where the mouse draws
// nerves: there no tool remains.
void TMainForm::OnItemSelect(TObject3D* item, bool interactive) {
    // Read before the tool is changed below, since it asks what was active when the selection
    // came.
    const bool selecting = Tools.GetTool() == TActiveTool::ImplantPinSelection;
    if (interactive && (dynamic_cast<TPin*>(item) || dynamic_cast<TSurface*>(item))) {
        // The step through None lets the selection tool be set afresh even if it was already
        // active.
        Tools.SetTool(TActiveTool::None);
        Tools.SetTool(TActiveTool::ImplantPinSelection);
    } else if (interactive) {
        if (selecting || !item) Tools.SetTool(TActiveTool::None);
        if (!item && GetPage().mouse != PlannerPage::Mouse::DrawsNerves)
            Tools.SetTool(TActiveTool::ImplantPinSelection);
    }
    if (MainTabWidget->getWizardPanelVisibility()) MainTabWidget->wizardUpdate();
}

void TMainForm::OnChangeItemCount() {
    MainTabWidget->wizardUpdate();
}

void TMainForm::SetItemVisibility(TObject3D* item, bool visible) {
    item->SetVisible(visible);
    SetIsSceneChanged();
}

void TMainForm::ClearSelection() {
    Item3DCollection->DeSelectAll(true);
    // Handled like a click by the user on nothing, so the active tool changes along with the
    // selection.
    OnItemSelect(nullptr, true);
}

// Bookmarks.

bool TMainForm::HasBookmark(const QString& name) const {
    return LayoutManager && LayoutManager->GetBookmarkIndexID(name) >= 0;
}
void TMainForm::SaveBookmark(const QString& name) {
    if (LayoutManager) LayoutManager->SaveBookmark(name, nullptr);
}
void TMainForm::RenameBookmark(const QString& from, const QString& to) {
    if (LayoutManager) LayoutManager->ChangeBookmarkStateID(from, to);
}
void TMainForm::DeleteBookmark(const QString& name) {
    if (LayoutManager) LayoutManager->DeleteBookmark(name);
}
void TMainForm::DeleteAllBookmarks() {
    if (LayoutManager) LayoutManager->DeleteAllBookmarks();
}

// Undo.

int TMainForm::StartUndoOperation(TUndoObject* object, const QString& name, int kind) {
    // The number is what EndUndoOperation takes to close this operation. A kind other than 0
    // refreshes the page here, and again when Undo or Redo gets it back from the stack.
    const int number = m_undo.StartUndoOperation(object, name, kind);
    if (kind != 0) OnChangeItemCount();
    return number;
}
bool TMainForm::EndUndoOperation(int number, int kind) {
    return m_undo.EndUndoOperation(number, kind);
}

/// Null while the plan itself is worked on.
static OwnSteps* StepsOfPage(const TMainForm& form) {
    // Null as well for a page without steps of its own; undo then falls to the CAD module or to
    // the plan.
    return form.IsPointMatchingMode() ? dynamic_cast<OwnSteps*>(form.MainTabWidget->getCurrentWizard()) : nullptr;
}

void TMainForm::ShowUndo() {
    // Such a page offers no redo, so its name is left empty, and Redo returns at once for it.
    if (const OwnSteps* const page = StepsOfPage(*this)) return UpperToolbar->ShowUndo(page->UndoName(), {});
    UpperToolbar->ShowUndo(m_undo.CanUndo() ? m_undo.UndoName() : QString(),
                           m_undo.CanRedo() ? m_undo.RedoName() : QString());
}

// The first owner that applies takes the step: the page, then the loaded CAD module, then the
// plan's stack. The result tells whether there is more to undo.
bool TMainForm::Undo() {
    // The comma makes the page undo first; its name is asked afterwards and tells of the step that
    // is then next.
    if (OwnSteps* const page = StepsOfPage(*this)) return page->Undo(), !page->UndoName().isEmpty();
    // The module's interface can't say whether steps remain, so the answer is true each time.
    if (Cad && Cad->IsLoaded()) return Cad->Undo(), true;
    if (m_undo.CanUndo()) {
        const Result<int> kind = m_undo.Undo();
        if (!kind) ReportError(QString::fromStdString(kind.error().text));
        if (kind && *kind != 0) OnChangeItemCount();
        // Reached after a failure too, so the views show whatever state the objects are in.
        SetIsSceneChanged();
        Draw();
    }
    return m_undo.CanUndo();
}

void TMainForm::Redo() {
    if (StepsOfPage(*this)) return;
    if (Cad && Cad->IsLoaded()) return Cad->Redo();
    if (!m_undo.CanRedo()) return;
    const Result<int> kind = m_undo.Redo();
    if (!kind) ReportError(QString::fromStdString(kind.error().text));
    if (kind && *kind != 0) OnChangeItemCount();
    SetIsSceneChanged();
    Draw();
}

void TMainForm::ClearUndoStack() {
    m_undo.ClearUndoStack();
}

// Talking to the user.

void TMainForm::ShowInfo(const QString& text) {
    THintWidget* const hints = UpperToolbar->HintWidget();
    // An empty text takes the last message away and brings the default hint back.
    if (hints) text.isEmpty() ? hints->restoreDefaultText() : hints->ShowStatusInfo(text);
}

void TMainForm::InfoChangeOnButtonEnter() {
    // sender() is set only while a signal is calling this slot; after a direct call it is null and
    // nothing happens.
    auto* const button = qobject_cast<QWidget*>(sender());
    THintWidget* const hints = UpperToolbar->HintWidget();
    if (button && hints) hints->ExplainButton(button);
}

void TMainForm::ReportError(const QString& text) {
    xError::CatchException(text);
}

void TMainForm::ShowWarning(const QString& text) {
    m_warning->ShowWarning(text);
}

std::optional<QColor> TMainForm::ChooseColor(const QColor& start, const std::function<void(const QColor&)>& preview) {
    QColorDialog dialog(start, this);
    // An empty std::function would throw when called, so it isn't connected. After a cancel the
    // caller gets nullopt and has to take back what the preview changed.
    if (preview) connect(&dialog, &QColorDialog::currentColorChanged, this, preview);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.selectedColor()) : std::nullopt;
}

std::optional<QString> TMainForm::ChooseText(const QString& caption, const QString& start) {
    bool accepted = false;
    const QString text = GetInputText(this, caption, {}, QLineEdit::Normal, start, &accepted);
    // Keeps an accepted empty text apart from a cancelled dialog, which gives nullopt.
    return accepted ? std::optional(text) : std::nullopt;
}

QString TMainForm::ChooseSaveFile(const QString& caption, const QString& start, const QString& filter) {
    return QFileDialog::getSaveFileName(this, caption, start, filter);
}

bool TMainForm::Ask(const QString& title, const QString& question) {
    // The answer 0 counts as yes and any other as no; AskCautiously reads it the same way.
    return xError::ShowError(question, title, true, this, true) == 0;
}

bool TMainForm::AskCautiously(const QString& title, const QString& question) {
    xError::QtShowErrorConfig config(title, true, this, true, false);
    config.cautious = true;
    return xError::ShowError(question, config) == 0;
}

// False means that there was nothing to show. Once the menu has been open the result is true, even
// if the user dismissed it.
bool TMainForm::ShowObjectPopup(TObject3D* object, QPoint global) {
    const auto commands = object->SetupPopup(nullptr);
    if (commands.isEmpty()) return false;
    QMenu menu(this);
    // The empty name stands for the popup itself, so commands without a menu land there.
    std::map<QString, QMenu*> menus{{QString(), &menu}};
    for (const ContextCommand& command : commands) {
        // A reference into the map: a name met for the first time yields null, and the submenu
        // made for it is stored for later commands. Two commands with the same Menu therefore
        // share one submenu.
        QMenu*& into = menus[command.Menu];
        if (!into) into = menu.addMenu(command.Menu);
        QAction* const action = into->addAction(command.Text);
        action->setData(command.Command);
        action->setEnabled(command.Enabled);
        action->setCheckable(command.Checked.has_value());
        // A command without a value for Checked gets no check mark at all, which differs from one
        // that is switched off.
        action->setChecked(command.Checked.value_or(false));
    }
    const QAction* const chosen = menu.exec(global);
    if (!chosen) return true;
    // The object doesn't delete itself inside its own method but asks for it by its result. After
    // the deletion the pointer isn't used again.
    if (object->popupTriggered(chosen->data().toString()) == TObject3D::PopupResult::DeleteObject)
        designedon::Delete({object});
    Draw();
    return true;
}
