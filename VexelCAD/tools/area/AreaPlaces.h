#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class xMeshLabel;

/// An area as places in the world, by which designs keep it: the points of the object that are marked.
std::vector<ml::vec3f> MarkedPlaces(const xMeshLabel& object, const std::vector<float>& scalars);
/// And back, as xAreaSelectionWidget wants it.
std::vector<float> MarkPlaces(const xMeshLabel& object, std::span<const ml::vec3f> places);
