#pragma once

#include <QString>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Letters to be cut into a printable model: on the wall of its base, in the middle of the front. Null when there is no
/// text or no room. Runs on the GUI thread.
xPolyDataPtr MakeModelText(xPolyData* model, const QString& text, const ml::vec3d& up, const ml::vec3d& front);
