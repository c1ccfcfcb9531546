#pragma once

/// The step "Modelation" of try-in guides: the tools for the guides, and above them landmarks for a CT.
void RegisterLandmarksPanel();
