#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <vector>

enum class TCADObjectType : int;
class QWidget;
class xUndoData;
class xVisualObject;

/// What menus do with objects of the document. Each change of the document is one step that can be undone.
namespace objectcommands {

using Objects = std::vector<xVisualObject*>;
/// Their names tell them apart where a design asks for one.
inline constexpr TCADObjectType ReferencePlane{199};

/// Adds a record for each object; null leaves one as it is. Without any record there is no step.
void Change(const Objects& objects, const QString& step,
            const std::function<std::unique_ptr<xUndoData>(xVisualObject&)>& record);
/// Asks for a colour, which the objects show meanwhile.
void ChooseColor(const Objects& objects, bool outline, QWidget* parent);
void Rename(xVisualObject& object, QWidget* parent);
/// "Scan Copy", "Scan Copy 2" and so on, by the first number that is free. Null for objects that can't be copied.
xVisualObject* Duplicate(const xVisualObject& object);
/// Not what is locked, belongs to a workflow or was declared to stay.
bool CanRemove(const xVisualObject& object);
/// Off while the user works on one object alone, and doesn't see what he would remove.
void EnableRemoving(bool on);
/// Those of them that can be.
void Remove(Objects objects);
void ShowVolume(const xVisualObject& object);

}  // namespace objectcommands
