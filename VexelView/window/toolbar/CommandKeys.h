#pragma once

#include <QKeySequence>

/// The keys of commands that work everywhere in the window. The group "Shortcuts" of the settings file can name others.
enum class CommandKeys { Undo, Redo, Save, Volume };
QKeySequence GetKeys(CommandKeys command);
