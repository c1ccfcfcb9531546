#pragma once

#include <QStringList>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/io/meshes/MeshFiles.h"

class TMainForm;
class xDocument;

/// Photographs of the patient as textured planes among the objects of the CAD project.
namespace PictureImport {

struct Picture {
    QString file;
    TCADObjectType type;  ///< the side from which it shows the patient
};
Result<xFileUtils::ImportedMesh> Read(const Picture& picture);
/// Each in the middle of what is there already. Tells what couldn't be read.
void Import(xDocument& document, const std::vector<Picture>& pictures);

/// What the user kept of the planning window, beside the projects.
QStringList FindSaved(const TMainForm& form);

}  // namespace PictureImport
