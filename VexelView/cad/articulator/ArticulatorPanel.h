#pragma once

/// Workflows that show both jaws get a button that opens the articulator in place of their step.
void RegisterArticulatorPanel();
