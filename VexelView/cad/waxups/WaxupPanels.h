#pragma once

/// What the window has for waxups besides the panels of crowns.
void RegisterWaxupPanels();
