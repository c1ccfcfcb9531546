#pragma once

#include <QString>

/// Writes the generic coded healing abutments below the folder: their table, the library of what lies under them, and
/// the scan bodies that stand for them in exports. The form of each tells line, platform and height.
bool WriteMarkers(const QString& resources);
