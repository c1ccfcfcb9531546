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
class xVisualObject;

/// Surfaces from files and from the plan as objects of the CAD project.
namespace ScanImport {

constexpr TCADObjectType UpperJaw{156}, LowerJaw{157};
/// What the user may call a surface that he brings.
constexpr TCADObjectType Offered[]{LowerJaw,
                                   UpperJaw,
                                   TCADObjectType(159),
                                   TCADObjectType(158),
                                   TCADObjectType(161),
                                   TCADObjectType(160),
                                   TCADObjectType(163),
                                   TCADObjectType(162),
                                   TCADObjectType(228),
                                   TCADObjectType(229),
                                   TCADObjectType(141),
                                   TCADObjectType(240),
                                   TCADObjectType(93),
                                   TCADObjectType(13),
                                   TCADObjectType(102)};

/// The name tells, or else the shape: an open scan shows its teeth. A closed one may be anything.
TCADObjectType TypeOf(xPolyData& mesh, const QString& file = {});
std::shared_ptr<xMeshLabel> Object(const xFileUtils::ImportedMesh& read, TCADObjectType type, const QString& path);
/// As one step of undo.
void Add(xDocument& document, const std::vector<std::shared_ptr<xVisualObject>>& objects, const QString& step);

/// What the user took from his folders.
struct Choice {
    QStringList files;                        ///< none when he cancelled
    std::optional<TCADObjectType> type = {};  ///< without it each is what it looks like
    const xVisualObject* sameAs = nullptr;    ///< they lie as this one does
    bool again = false;                       ///< he wants to take more
    bool matches = false;                     ///< he brings them onto another object next
    bool upright = false;                     ///< jaws are turned as the patient stands
};
/// Surfaces of any kind that the program reads, and bodies that were marked in volume files. Tells what couldn't be
/// read.
void Import(TMainForm& form, xDocument& document, const Choice& chosen);

/// Long lists don't fit on the screen.
QString List(const QStringList& lines);

}  // namespace ScanImport
