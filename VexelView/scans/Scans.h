#pragma once

/// Adds the pages for surface scans and the list of objects to planning windows.
void RegisterScans();
