#pragma once

#include <QString>
#include <optional>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

class QWidget;

/// Lets the user choose among all cross-sections.
std::optional<xParametricCrossSection> ChooseCrossSection(QWidget* parent);
/// The same, to design, import and change them.
void ShowCrossSectionLibrary(QWidget* parent);
/// From a file that the user names, with the file's name. Tells why one can't be used.
std::optional<std::pair<QString, xParametricCrossSection>> AskForCrossSection(QWidget* parent);
