#pragma once

/// Brings the libraries to where they are looked for: the setup of the CAD project, and the menu of its objects.
void RegisterLibraries();
