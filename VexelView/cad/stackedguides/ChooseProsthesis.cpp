#include "VexelView/cad/stackedguides/ChooseProsthesis.h"

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/window/TMainForm.h"

MeshPtr ChooseProsthesis(const QString& title, const QString& import, TMainForm& form) {
    const auto isOne = [](const xVisualObject& object) { return object.GetType() == GuideWorkflow::Prosthesis.type; };
    const auto answer = TSelectObjectToEditWidget({title, isOne, import}, &form).showDialog();
    if (answer.isImport) return AskForMesh(import);
    if (!answer.object) return nullptr;
    const MeshPtr own = MakePolyData();
    answer.object->GetTransformedMesh(own.get());
    return own;
}
