#pragma once

#include <QString>
#include <vector>

class QWidget;
class xVisualObject;

/// Objects of the document as mesh files.
namespace ExportObjects {

enum class Format { Stl, Obj, Ply, X3d, Off };

/// Parts from catalogues and pictures stay here.
bool IsPossible(const xVisualObject& object);

/// Asks for the file and writes the objects with their colours and textures. Several become several files, whose names
/// tell them apart. Asks once before files are replaced. What can't be written is told by name.
void Run(const std::vector<xVisualObject*>& objects, Format format, QWidget* parent);

/// The file of one of several objects: the chosen name, the initials of its kind, its own name, and a number when
/// another one has that too.
QString FileOfMany(const QString& chosen, const QString& suffix, const xVisualObject& object, int number);

}  // namespace ExportObjects
