/*
 * Lets the user pick a surface of given types from the project or import one from a file, and
 * returns it as a mesh. ChooseProsthesis is the same with the type fixed.
 */
#include "VexelView/cad/stackedguides/ChooseProsthesis.h"

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/window/TMainForm.h"

MeshPtr ChooseSurface(const QString& title, const QString& import, const std::vector<TCADObjectType>& types,
                      TMainForm& form) {
    const auto isOne = [&](const xVisualObject& object) { return std::ranges::count(types, object.GetType()) > 0; };
    const auto answer = TSelectObjectToEditWidget({title, isOne, import}, &form).showDialog();
    if (answer.isImport) return AskForMesh(import);
    if (!answer.object) return nullptr;
    // The object's transform is worked into the points of a new mesh, so the caller gets the
    // surface in place without having to know the object.
    const MeshPtr own = MakePolyData();
    answer.object->GetTransformedMesh(own.get());
    return own;
}

MeshPtr ChooseProsthesis(const QString& title, const QString& import, TMainForm& form) {
    return ChooseSurface(title, import, {GuideWorkflow::Prosthesis.type}, form);
}
