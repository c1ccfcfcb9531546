#pragma once

#include <QString>
#include <optional>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

class QWidget;

/// Lets the user choose among all cross-sections. `forAll`, which may be null: with a second button, which applies it
/// to all places of a bar; then it is set.
std::optional<xParametricCrossSection> ChooseCrossSection(QWidget* parent, bool* forAll = nullptr);
/// The same, to design, import and change them.
void ShowCrossSectionLibrary(QWidget* parent);
/// From a file that the user names, with the file's name. Tells why one can't be used.
std::optional<std::pair<QString, xParametricCrossSection>> AskForCrossSection(QWidget* parent);
