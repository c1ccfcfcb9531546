#pragma once

#include <QPoint>
#include <QString>
#include <functional>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"

class QMenu;
class QWidget;
class xVisualObject;

/// What the user can do with objects, beside the place on the screen where he asked for it. The first object is the one
/// under the mouse; how it looks changes for all of them. Every change is a step that can be undone.
enum class ObjectMenuPlace { Tree, View };
void ShowObjectMenu(const std::vector<xVisualObject*>& objects, ObjectMenuPlace where, QPoint place, QWidget* parent);

/// A tool that the menus start on the object under the mouse; "Objects" names all that are selected with it. It lies
/// over the tool of the page, which goes on after it.
struct ObjectTool {
    TTool kind;
    QString title;
    std::function<bool(const xVisualObject&)> suits;
    /// Moves or reshapes it. What belongs to a workflow fits the rest of it, so only its own steps do that.
    bool changes = true;
};
void OfferObjectTool(ObjectTool tool);
/// On the first of the objects.
void StartObjectTool(TTool kind, const std::vector<xVisualObject*>& objects);
/// Adds further entries for the object under the mouse.
using AddObjectEntries = void (*)(QMenu& menu, const xVisualObject& object);
void OfferObjectEntries(AddObjectEntries add);

/// Who edits how materials look. Without it the menus don't offer that.
using EditMaterials = void (*)(const std::vector<xVisualObject*>& objects, QWidget* parent);
void OfferMaterialOptions(EditMaterials edit);

/// Steps that design one thing only have no menu in their views.
bool HasObjectMenu();
/// Opens it for objects that are clicked in space with the right button; the middle one has shortcuts.
void RegisterObjectMenu();
