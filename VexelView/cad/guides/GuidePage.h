#pragma once

/// Adds the design of surgical guides to planning windows that have the CAD module: its page, the panels of its steps,
/// and the way of a finished guide into the plan.
void RegisterGuideDesign();
