#pragma once

class QApplication;

/// Gives the whole program its look: fonts, colours of the active scheme, plain controls. Call it once,
/// after the settings are open; it follows later theme changes by itself.
void InstallLook(QApplication& application);
