#pragma once

#include <Qt>

class xVisualObject;

/// What a click with the middle button does to an object in space while a key is held: F1 hides it, F4 all others, F2
/// makes it half transparent or solid, F3 shows again what was hidden last. Settings can name other keys.
namespace objectshortcuts {

/// Watches the keys, wherever the focus is. Call it once the application is there; again does nothing.
void WatchKeys();
/// Null where there is no object. False when the held keys mean nothing here.
bool Run(xVisualObject* object, Qt::KeyboardModifiers modifiers);

}  // namespace objectshortcuts
