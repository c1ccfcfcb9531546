#pragma once

#include <QStringList>
#include <functional>
#include <vector>

class QWidget;
class xVisualObject;

/// Objects of the document as mesh files.
namespace ExportObjects {

enum class Format { Stl, Obj, Ply, X3d, Off };

/// Parts from catalogues and pictures stay here.
bool IsPossible(const xVisualObject& object);

/// Asked before objects leave the program. Who has a plan installs it.
extern std::function<bool(const std::vector<xVisualObject*>&)> MayLeave;

/// Asks for the file and writes the objects with their colours and textures. Several become several files, whose names
/// tell them apart. Asks once before files are replaced. What can't be written is told by name.
void Run(const std::vector<xVisualObject*>& objects, Format format, QWidget* parent);

/// Writes the objects as STL files for the milling program and starts it with them: a blank of their own, or the one
/// that is open there. The user shows where the program is, once. Upper jaws are turned over.
void ToMillbox(const std::vector<xVisualObject*>& objects, bool existingBlank, QWidget* parent);

/// The files of several objects: the chosen name, the initials of the object's kind, its own name, and a number when
/// others have that too. All differ, also where case doesn't count.
QStringList FilesOfMany(const QString& chosen, const QString& suffix, const std::vector<xVisualObject*>& objects);
/// The file that a dialog proposes for an object.
QString Propose(const xVisualObject& object, const QString& suffix);
/// Asks when some of the files are there already, which the dialog couldn't know.
bool MayReplace(const QStringList& files, QWidget* parent);

}  // namespace ExportObjects
