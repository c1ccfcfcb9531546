#pragma once

#include "VexelView/pages/TSelectImplantPositioning.h"
#include "VexelView/positioning/AutomaticPositioning.h"

class TMainForm;

/// Of the jaw that is being planned.
PlannedTeeth FindPlannedTeeth(const TMainForm& form);

namespace library {
struct LineSize;
}
/// The room that the sleeves of these implants need, together for those of one diameter, from thin to thick ones.
std::vector<xSleeveGroup> GetSleeveGroups(const std::vector<library::LineSize>& sizes);

/// Places implants of one line of the library for the chosen teeth, where the bone has room for them, away from the
/// nerves and from what stands there. What was checked is what is placed, or nothing. Returns what the user should
/// know, or nothing after a cancel.
QStringList PlaceImplantsAutomatically(TMainForm& form, TSTLLibraryWizard& library,
                                       const TSelectImplantPositioning::Choice& choice);
