/*
 * Defines a workflow with a single step that shows the model for editing, and registers it with
 * the jaw scans as the start of its designs.
 */
#include "VexelCAD/reconstructions/models/EditWorkflow.h"

#include "VexelCAD/reconstructions/steps/JawScans.h"

// clang-format off
const Workflow<Design> EditWorkflow::Table =
    Workflow<Design>(5, "STLEditReconstruction", QT_TR_NOOP("STL Edit"))
        .step(0, QT_TR_NOOP("STL Edit"), "ObjectEdit").shows({{Roles::Model, 1}});
// clang-format on

void EditWorkflow::Register() {
    Workflows::Register<Design>(
        Table, "EditObject",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation</ul>"),
        TakeJawScans<Design>);
}
