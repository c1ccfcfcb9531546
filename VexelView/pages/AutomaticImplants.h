#pragma once

#include "VexelView/pages/TSelectImplantPositioning.h"

class TMainForm;

/// Of the jaw that is being planned.
PlannedTeeth FindPlannedTeeth(const TMainForm& form);

/// Places implants of one line of the library for the chosen teeth, where the bone has room for them, away from the
/// nerves and from what stands there. What was checked is what is placed, or nothing. Returns what the user should
/// know, or nothing after a cancel.
QStringList PlaceImplantsAutomatically(TMainForm& form, TSTLLibraryWizard& library,
                                       const TSelectImplantPositioning::Choice& choice);
