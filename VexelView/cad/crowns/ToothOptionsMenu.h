#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"

/// An entry that acts on the workflow with that number once the menu is closed.
QAction* AddCrownEntry(QMenu& menu, const QString& text, int workflow,
                       const std::function<void(CrownReconstruction&, TMainForm&)>& act);

/// Entries in the menu of a crown that is being placed or modelled: its merge, what the tooth gets, and the same for
/// several teeth of its jaw.
void AddToothOptions(QMenu& object, int workflow, int tooth);
/// Entries in the menu of a crown and of its inside, once the crowns are modelled. They lead to where the inside is
/// changed.
void AddModifyEntries(QMenu& object, int workflow, int tooth);
