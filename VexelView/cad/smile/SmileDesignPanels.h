#pragma once

/// The panels of smile designs; and lets photographs be shown with what was drawn on them.
void RegisterSmileDesignPanels();
