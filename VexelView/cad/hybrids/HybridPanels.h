#pragma once

/// The steps that only hybrids have.
void RegisterHybridPanels();
