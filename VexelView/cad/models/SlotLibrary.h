#pragma once

#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"

/// The slots that the user keeps by name, for all patients.
namespace slotlibrary {

/// Lets the user look around, rename and remove. Empty when nothing was chosen.
std::optional<xGingivaSlotsWidget::Slot> Choose(QWidget* parent);
/// Asks for a name.
void Save(const xGingivaSlotsWidget::Slot& slot, QWidget* parent);

}  // namespace slotlibrary
