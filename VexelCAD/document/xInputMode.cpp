/*
 * Switches tools on and off in their layers and keeps the registry they are made from. Modules
 * register makers by tool or by element name; SetTool looks the maker up, replaces the layer's
 * widget and reports the change before and after. A lock on the layer keeps a switch from starting
 * while another switch or a busy tool holds it. Saved work is kept in the project's data, apart
 * from the widgets, so it outlasts them.
 */
#include "VexelCAD/document/xInputMode.h"

#include "VexelCAD/document/observers/xDocumentState.h"

namespace {

// Built at the first call, so modules can register during static initialization, whatever order
// they are initialized in.
std::map<TTool, xInputMode::MakeTool>& Tools() {
    static std::map<TTool, xInputMode::MakeTool> tools;
    return tools;
}

std::map<QString, xInputMode::MakeData>& DataClasses() {
    static std::map<QString, xInputMode::MakeData> classes;
    return classes;
}

}  // namespace

void xInputMode::RegisterTool(TTool tool, MakeTool make) {
    // Registering a tool again replaces its maker.
    Tools()[tool] = std::move(make);
}

std::vector<TTool> xInputMode::GetRegisteredTools() {
    std::vector<TTool> numbers;
    for (const auto& [number, make] : Tools()) numbers.push_back(number);
    return numbers;
}

void xInputMode::RegisterToolData(const QString& elementName, MakeData make) {
    DataClasses()[elementName] = std::move(make);
}

xInputMode::~xInputMode() {
    Clear();
}

// Sends no events and heeds no lock. The tool is set to None first, so the layer no longer names
// it while its widget is being destroyed.
void xInputMode::Clear() {
    for (Layer& layer : m_layers) {
        layer.tool = TTool::None;
        layer.widget.reset();
    }
}

bool xInputMode::LockTool(TToolLayer layer) {
    // The exchange gives the former state, so true goes only to the caller that took the lock.
    return !std::exchange(At(layer).locked, true);
}

bool xInputMode::SetTool(TTool tool, std::unique_ptr<xObject> parameters, TToolLayer layer, bool updateViews,
                         IxToolChangeEvent* sender, bool force) {
    Layer& slot = At(layer);
    const TTool before = slot.tool;
    // The lock is tried last, so a call that changes nothing returns without touching it.
    if ((before == tool && !force) || !LockTool(layer)) return false;
    {
        // Unlocks at the end of the block, also when a callback or a maker throws. Until then a
        // SetTool for this layer from within a callback returns false.
        const std::unique_ptr<xInputMode, std::function<void(xInputMode*)>> unlock(
            this, [layer](xInputMode* mode) { mode->UnlockTool(layer); });
        slot.tool = tool;
        // The old widget still exists here, though GetTool already names the new tool.
        Notify<std::function<void(TTool, TTool, TToolLayer, TToolBeginChange)>>(tool, before, layer,
                                                                                TToolBeginChange::Begin);
        NotifyToolBeginChange(sender, tool, before, layer);
        // Destroyed before the new one is made, so the layer doesn't have two at once.
        slot.widget.reset();
        const auto make = Tools().find(tool);
        if (make != Tools().end()) slot.widget = make->second(parameters);
        // Without a maker, or when the maker gives null, the layer falls back to None, and the
        // events below report None and not the tool asked for.
        slot.widget ? slot.widget->SetToolLayer(layer) : void(slot.tool = TTool::None);
        Notify<std::function<void(TTool, TTool, TToolLayer, TToolEndChange)>>(slot.tool, before, layer,
                                                                              TToolEndChange::End);
        NotifyToolChange(sender, slot.tool, before, layer);
        NotifyToolEndChange(sender, slot.tool, before, layer);
        if (xDocumentState* state = xDocumentContext::Get().state; state && updateViews) {
            if (slot.tool == TTool::None) state->SetSceneRenderQuality(TRenderQuality::High);
            state->SceneRepaint();
        }
    }
    xDocumentContext::Get().SetProjectState(TProjectState::Changed);
    // A forced restart gives false although the tool was made anew, since the layer had the same
    // tool before.
    return slot.tool == tool && tool != before;
}

void xInputMode::ResetTools(bool updateViews, IxToolChangeEvent* sender) {
    // A locked layer keeps its tool, as SetTool refuses it.
    for (auto layer = TToolLayers::sLayers.rbegin(); layer != TToolLayers::sLayers.rend(); ++layer)
        if (GetToolWidget(*layer)) ResetTool(*layer, updateViews, sender);
}

TToolLayer xInputMode::GetLastActiveLayer() const {
    for (const TToolLayer layer : {TToolLayer::Top, TToolLayer::Third, TToolLayer::Second})
        if (GetToolWidget(layer)) return layer;
    // Also the answer when no layer has a tool.
    return TToolLayer::Default;
}

TToolLayer xInputMode::GetFirstNonActiveLayer() const {
    for (const TToolLayer layer : {TToolLayer::Default, TToolLayer::Second, TToolLayer::Third})
        if (!GetToolWidget(layer)) return layer;
    // Also the answer when all four layers are taken, so a caller that mustn't replace a tool has
    // to check it.
    return TToolLayer::Top;
}

xUndo* xInputMode::GetUndoWidget(TToolLayer layer, bool all) const {
    xToolBase* tool = GetToolWidget(layer);
    return tool && (all || !tool->IgnoreUndoWidget()) ? tool->GetUndoWidget() : nullptr;
}

xSerialize* xInputMode::GetToolData(TTool tool) const {
    // Uses find, as the index operator would add an empty entry to the project's data.
    const auto found = m_data.find(tool);
    return found == m_data.end() ? nullptr : found->second.get();
}

void xInputMode::SaveActiveToolData() {
    xToolBase* tool = GetToolWidget();
    if (!tool) return;
    // Removed first, so a tool with nothing to save leaves no outdated data behind.
    RemoveToolData(GetTool());
    if (auto data = tool->SaveData()) SetToolData(GetTool(), std::move(data));
}

std::unique_ptr<xSerialize> xInputMode::MakeToolData(const QString& elementName) {
    const auto make = DataClasses().find(elementName);
    return make == DataClasses().end() ? nullptr : make->second();
}
