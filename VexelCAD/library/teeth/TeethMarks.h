#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// Where the middle of a tooth's edge or chewing surface is, or is to be.
struct ToothMarker {
    int tooth = 0;  ///< 11 to 48
    ml::vec3f place;
    bool operator==(const ToothMarker&) const = default;
};

/// What the user marks on a jaw before teeth stand there.
struct TeethMarks {
    std::vector<ToothMarker> markers;
    std::vector<int> waiting{};         ///< the teeth that the next clicks are for
    std::vector<int> hidden{};          ///< teeth whose markers aren't shown
    std::vector<ToothMarker> guides{};  ///< the arch passes there, too, though no tooth is wanted
    bool operator==(const TeethMarks&) const = default;
};
