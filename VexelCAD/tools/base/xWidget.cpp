/*
 * Carries a tool from its start to its end: it registers for interactor events, builds the panel
 * and changes the document on the tool's behalf. Work that may replace the tool or its panel goes
 * through dispatch, so that it runs after the current event. Edits to a mesh run on a copy and are
 * recorded under the object, whereas the tool's own records go in the destructor. The input mode
 * and the history may be missing at either end of its life.
 */
#include "VexelCAD/tools/base/xWidget.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocumentUndo.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

xWidget::xWidget(bool undo) : m_document(xDocument::GetInstance()) {
    if (const auto& history = xDocument::GetUndoManager(); undo && history)
        history->PushPop(this, std::make_unique<xWidgetUndo>(), QObject::tr("Widget"), TUndoEvent::None);
    if (const auto& input = xDocument::GetInputMode())
        static_cast<xInteractorSource&>(*input).Register(static_cast<IxInteractorEvent*>(this));
    // Some tools have one only after their panel is there.
    QObject::connect(&m_hint, &xLabelParam::NotifyParamTextChanged,
                     [this] { m_hint.SetParamVisible(!m_hint.Param.Text.isEmpty()); });
}

xWidget::~xWidget() {
    if (const auto& input = xDocument::GetInputMode())
        static_cast<xInteractorSource&>(*input).Unregister(static_cast<IxInteractorEvent*>(this));
    // The history knows this tool as an owner of records, so they must go before it does.
    if (const auto& history = xDocument::GetUndoManager()) history->Remove(static_cast<xUndo*>(this), false);
}

void xWidget::SetToolLayer(TToolLayer layer) {
    xToolBase::SetToolLayer(layer);
    // SetToolLayer returns before OnStarted runs, so the caller can finish putting the tool in
    // place.
    dispatch([this] { OnStarted(); });
}

TWidgetParams xWidget::GetPanel() {
    TWidgetParams panel = GetParams();
    m_hint.Param.Visible = !m_hint.Param.Text.isEmpty();
    m_hint.Param.BottomBorder = false;
    // A tool without parameters gets an empty panel, even if it has a hint.
    if (!panel.isEmpty()) panel.push_back({"Append", &m_hint, false, false});
    return panel;
}

void xWidget::Bind(params::Button& button, std::function<void()> action) const {
    button.InvokeCallback = [this, action = std::move(action)] { dispatch(action); };
}

void xWidget::SetVisibility(bool visible) {
    // The new state is stored first, so IsVisible already gives it inside Show and Hide. A
    // repeated call runs neither.
    if (std::exchange(m_visible, visible) != visible) visible ? Show() : Hide();
}

void xWidget::AddObject(const std::shared_ptr<xVisualObject>& object) const {
    m_document->AddVisualObject(object, false);
    xSelection selection = m_document->GetSelection();
    selection.Add(object.get());
    m_document->SetSelection(selection, nullptr, false);
}

void xWidget::RemoveObject(xVisualObject* object) const {
    object->UndoRender();
    if (const auto& history = xDocument::GetUndoManager()) {
        // Steps may hold a record that added this object under another owner, and it would reach
        // for the object after its deletion. All are gathered first and removed in one call, after
        // the loop over the list.
        std::vector<xUndoManager::Item> records{static_cast<xUndo*>(object)};
        for (const auto& step : history->GetList())
            for (const auto& [owner, record] : step->GetStack())
                if (auto* const added = dynamic_cast<xDocumentAddVisualObjectUndo*>(record.get());
                    added && added->GetVisualObject() == object)
                    records.emplace_back(added);
        history->Remove(records, false);
    }
    xSelection selection = m_document->GetSelection();
    selection.Remove(object);
    m_document->SetSelection(selection, nullptr, false);
    m_document->DeleteVisualObject(object, false);
}

bool xWidget::Apply(xMeshLabel* object, const std::function<Status(xPolyData& mesh, Job& job)>& edit) {
    const auto mesh = MakePolyData();
    object->GetMesh(mesh.get());
    const ToolLock lock(m_toolLayer);
    const Status done = RunWithProgress(GetLabel(), [&](Job& job) {
        Status edited = edit(*mesh, job);
        // A cancelled job counts as failed even if the edit itself ended well, so a half-done mesh
        // isn't recorded.
        return edited && job.IsCancelled() ? Cancelled() : edited;
    });
    if (!Succeeded(done, GetLabel())) return false;
    xDocument::GetUndoManager()->PushPop(object, std::make_unique<xMeshLabelUpdateUndo>(object, mesh.get()), GetLabel(),
                                         TUndoEvent::Refresh);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

void xWidget::Finish() {
    // The layer is copied into the call, which therefore doesn't need this tool while it is being
    // replaced.
    dispatch([layer = m_toolLayer] { xDocument::GetInputMode()->ResetTool(layer); });
}

std::unique_ptr<xObject> ToolFor(const xVisualObject* object, const QString& key) {
    auto parameters = std::make_unique<xObject>();
    if (object) parameters->SetProperty(key, object->GetId());  // the user may have deleted it
    return parameters;
}

xMeshLabel* GetToolMesh(const std::unique_ptr<xObject>& parameters, const QString& key) {
    // ToolFor sets no key for a null object, so the id is invalid here and the result null.
    const QVariant id = parameters ? parameters->GetProperty(key) : QVariant();
    return id.isValid() ? xDocument::GetInstance()->GetMeshLabelById(id.toInt()) : nullptr;
}
