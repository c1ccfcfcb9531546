#pragma once

/// What the window has for printable models: their panels, and the way into the plan.
void RegisterModelPanels();
