/*
 * Builds the key sequence of a command from two key numbers in the settings, with built-in numbers
 * where the settings name none.
 */
#include "VexelView/window/toolbar/CommandKeys.h"

#include "VexelCAD/views/ShortcutKeys.h"
#include "foundation/settings/xIni.h"

QKeySequence GetKeys(CommandKeys command) {
    struct Setting {
        const char* name;
        int first, second;
    };
    // The rows follow the order of CommandKeys, whose value is the index. The -1 means no second
    // key.
    constexpr Setting settings[]{{"UNDO", 1, 8}, {"REDO", 1, 9}, {"SAVE", 1, 10}, {"VOLUME_VISIBILITY", 11, -1}};
    constexpr int modifiers[]{Qt::SHIFT, Qt::CTRL, Qt::ALT};
    const auto& [name, first, second] = settings[static_cast<int>(command)];
    int held = 0, pressed = 0;
    for (const auto& [place, standard] : {std::pair("_FIRST", first), {"_SECOND", second}}) {
        const int key = ReadIntegerSetting("Shortcuts", QString("eSHORTCUT_COMMAND_") + name + place, standard);
        if (key < 0 || key >= static_cast<int>(std::size(ShortcutKeys))) continue;
        // Numbers 0 to 2 are modifiers and add up; others index ShortcutKeys, where the second
        // replaces the first. UNDO with 1 and 8 gives Ctrl and ShortcutKeys[8]. Modifiers alone
        // give an empty sequence.
        key < 3 ? held |= modifiers[key] : pressed = ShortcutKeys[key];
    }
    return pressed ? QKeySequence(held | pressed) : QKeySequence();
}
