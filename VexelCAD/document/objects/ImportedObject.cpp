/*
 * Turns what was read of a file into an object with its texture, gloss, import path and place set.
 */
#include "VexelCAD/document/objects/ImportedObject.h"

#include <vtkPointData.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"

bool ImportedObject::KeepsTexture(TCADObjectType type) {
    return IsPicture(type) || type == TCADObjectType::FaceScan || type == TCADObjectType::FaceScan2;
}

std::shared_ptr<xMeshLabel> ImportedObject::Make(const xFileUtils::ImportedMesh& read, TCADObjectType type,
                                                 const QString& path) {
    xPolyData* const mesh = read.content.mesh.get();
    auto object = std::make_shared<xMeshLabel>(read.name, type, -1, mesh);
    object->InitializeTexture(mesh->GetPointData()->GetArray(xArrayNames::Texture2DCoordinates), read.content.texture);
    // Comes after InitializeTexture, as there has to be a texture before it can become point
    // colours.
    if (!KeepsTexture(type)) object->ConvertTextureToColor();
    object->SetGlossy(!KeepsTexture(type), false);
    object->SetImportPath(path);
    object->SetCam5File(read.content.cam5File);
    if (IsPicture(type)) object->SetRender(RenderInView);
    // Without a transform from side files the object stays where its own coordinates put it, and
    // gets no import transform.
    if (read.transform) {
        object->SetTransform(read.transform);
        object->SetImportTransform(read.transform);
    }
    return object;
}
