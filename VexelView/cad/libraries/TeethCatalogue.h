#pragma once

class QWidget;

/// All teeth libraries to look at. The user's own can be renamed, marked and removed, and made from meshes of teeth.
void ShowTeethLibraries(QWidget* parent);
