#pragma once

/// Adds the design of guides that stack to planning windows that have the CAD module: a page for each kind of set, the
/// panels of their steps, and the ways out of the program.
void RegisterStackedGuides();
