#pragma once

/// The step "Object Placement" of try-in guides that are begun without a plan: scans are laid straight, all as one or
/// each for itself.
void RegisterScansPanel();
