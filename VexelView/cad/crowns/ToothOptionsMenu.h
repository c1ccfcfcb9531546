#pragma once

class QMenu;

/// Entries in the menu of a crown that is being placed or modelled: its merge, what the tooth gets, and the same for
/// several teeth of its jaw.
void AddToothOptions(QMenu& object, int workflow, int tooth);
/// Entries in the menu of a crown and of its inside, once the crowns are modelled. They lead to where the inside is
/// changed.
void AddModifyEntries(QMenu& object, int workflow, int tooth);
