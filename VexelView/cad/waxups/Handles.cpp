/*
 * Starts the transform tool on a mesh, or resets the tools when there is none, and takes the
 * started tool off the undo manager again.
 */
#include "VexelView/cad/waxups/Handles.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelView/cad/workflows/StepTool.h"

void MoveByHandles(const xMeshLabel* object) {
    if (!object) return xDocument::GetInputMode()->ResetTools();
    if (auto* const handles = StartStepTool<xTransformSelectionWidget>(object))
        xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(handles), false);
}
