#pragma once

#include <optional>

#include "VexelCAD/document/PlacedText.h"

class xVisualObject;

/// Where a text stands on the front of a model's base, as large as there is room for. `up` leads out of the bottom,
/// `front` to the front teeth. None when the text is too long, or empty.
std::optional<PlacedText> PlaceOnFront(const xVisualObject& model, const QString& text, const ml::vec3d& up,
                                       const ml::vec3d& front);
