#pragma once

/// What the window has for crowns: the panels of their steps, and their files for milling.
void RegisterCrownPanels();
