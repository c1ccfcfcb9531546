#include "VexelView/cad/waxups/Handles.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

void MoveByHandles(const xMeshLabel* object) {
    auto& input = *xDocument::GetInputMode();
    if (!object) return input.ResetTools();
    input.SetTool(xTransformSelectionWidget::Kind, ToolFor(object), TToolLayer::Default, true, nullptr, true);
    if (auto* const handles = dynamic_cast<xTransformSelectionWidget*>(input.GetToolWidget()))
        xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(handles), false);
}
