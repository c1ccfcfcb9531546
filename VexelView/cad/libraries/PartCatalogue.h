#pragma once

#include <optional>

#include "VexelCAD/catalogues/PartLibrary.h"

class QWidget;

/// Lets the user choose a prefabricated part of that sort. It begins with those texts, as `Part::names` has them.
std::optional<parts::Part> ChoosePart(const parts::Sort& sort, const QStringList& first, const QString& hint,
                                      QWidget* parent);
