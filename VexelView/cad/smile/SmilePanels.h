#pragma once

/// The panels of mock-ups, and what becomes of one.
void RegisterSmilePanels();
