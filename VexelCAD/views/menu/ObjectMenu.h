#pragma once

#include <QPoint>
#include <vector>

class QWidget;
class xVisualObject;

/// What the user can do with objects, beside the place on the screen where he asked for it. The first object is the one
/// under the mouse; how it looks changes for all of them. Every change is a step that can be undone.
enum class ObjectMenuPlace { Tree, View };
void ShowObjectMenu(const std::vector<xVisualObject*>& objects, ObjectMenuPlace where, QPoint place, QWidget* parent);

/// Opens it for objects that are clicked in space with the right button.
void RegisterObjectMenu();
