#pragma once

/// Opens a menu when a measurement is clicked in space with the right button: for its text, and to remove it.
void RegisterMeasureMenu();

/// As a step of undo.
void RemoveMeasure(int id);
