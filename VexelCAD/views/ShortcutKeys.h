#pragma once

#include <qnamespace.h>

/// The keys that settings name by their numbers here. Shift, Control and Alt, which come first, aren't among them; -1
/// means none.
inline constexpr int ShortcutKeys[]{
    0,         0,         0,         Qt::Key_F1, Qt::Key_F2, Qt::Key_F3, Qt::Key_Left, Qt::Key_Right,
    Qt::Key_Z, Qt::Key_Y, Qt::Key_S, Qt::Key_D,  Qt::Key_F4};
