#pragma once

/// The panels of dentures, and what becomes of one.
void RegisterDenturePanels();
