#pragma once

/// Guides for sawing blocks out of a bone: their page in the planning window, and their panels.
void RegisterSlotGuides();
