#pragma once

#include <QStringList>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/io/meshes/MeshFiles.h"

class QWidget;
class TMainForm;
class xDocument;
class xMeshLabel;

/// Surfaces from files and from the plan as objects of the CAD project.
namespace ScanImport {

constexpr TCADObjectType UpperJaw{156}, LowerJaw{157};

/// The name tells, or else the shape: an open scan shows its teeth. A closed one may be anything.
TCADObjectType TypeOf(xPolyData& mesh, const QString& file = {});
std::shared_ptr<xMeshLabel> Object(const xFileUtils::ImportedMesh& read, TCADObjectType type, const QString& path);
/// As one step of undo.
void Add(xDocument& document, const std::vector<std::shared_ptr<xMeshLabel>>& objects, const QString& step);

/// None when the user cancelled.
QStringList AskForFiles(QWidget* parent);
/// Of any kind that the program reads. Without a type each is what it looks like. Tells what couldn't be read.
void Import(TMainForm& form, xDocument& document, const QStringList& files, std::optional<TCADObjectType> type);

/// Long lists don't fit on the screen.
QString List(const QStringList& lines);

}  // namespace ScanImport
