#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

/// The edges of a drawing in a STEP, IGES or BREP file, in mm, as open or closed polylines that follow them to a
/// hundredth. Closed ones repeat their first point.
Result<std::vector<std::vector<ml::vec3f>>> ReadDrawing(const QString& path);
