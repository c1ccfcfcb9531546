#pragma once

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/base/xWidget.h"

/// The tool of a step, while it is switched on; else null.
template <class Tool>
Tool* FindStepTool() {
    const auto& input = xDocument::GetInputMode();
    return input ? dynamic_cast<Tool*>(input->GetToolWidget()) : nullptr;
}

/// Switches it on, on an object. Null when there is none.
template <class Tool>
Tool* StartStepTool(const xMeshLabel* object) {
    if (!object) return nullptr;
    xDocument::GetInputMode()->SetTool(Tool::Kind, ToolFor(object), TToolLayer::Default, true, nullptr, true);
    return FindStepTool<Tool>();
}

/// Ends it, unless the user has switched to another one.
template <class Tool>
void EndStepTool() {
    if (FindStepTool<Tool>()) xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
}
