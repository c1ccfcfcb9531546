#pragma once

/// Makes every workflow of the program known to projects and to "Add". Once, at start.
void RegisterWorkflows();
