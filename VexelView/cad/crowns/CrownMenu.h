#pragma once

class QMenu;
class xVisualObject;

/// For the menu of an object: where else the shape of a crown may come from, while crowns are placed and modelled.
void AddCrownEntries(QMenu& menu, const xVisualObject& object);
