#pragma once

/// The panels of splints, and what becomes of one.
void RegisterSplintPanels();
