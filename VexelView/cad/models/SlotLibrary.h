#pragma once

#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"

/// The slots that the user keeps by name, for all patients.
namespace slotlibrary {

/// The file that has them, and those that come with the program.
struct Shelf {
    const char *file = "gingivaslotsdatabase", *element = "GingivaSlotsDatabase";
    std::vector<std::pair<QString, xGingivaSlotsWidget::Slot>> ready = {};
};

/// Lets the user look around, rename and remove. Empty when nothing was chosen.
std::optional<xGingivaSlotsWidget::Slot> Choose(QWidget* parent, const Shelf& shelf = {});
/// Asks for a name.
void Save(const xGingivaSlotsWidget::Slot& slot, QWidget* parent, const Shelf& shelf = {});

}  // namespace slotlibrary
