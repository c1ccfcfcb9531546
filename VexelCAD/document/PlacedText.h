#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// All that makes a text the same again on an object, wherever that was changed meanwhile.
struct PlacedText {
    QString text;
    float size = 1.5f, depth = 0.8f, spacing = 1;
    bool engraved = true;
    ml::vec3d anchor, direction, up;
    std::vector<ml::vec3f> curve;  ///< when it runs along one
};
