#pragma once

class STLLibraryManager;

/// Shows the asset library alone, maximised. Null stands for the program's own. Returns 0 when it has been closed.
int ExecSTLLibraryPreview(STLLibraryManager* library);
