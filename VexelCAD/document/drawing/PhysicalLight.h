#pragma once

#include <string>

struct Material;

/// The part of a fragment shader that lights a surface as its material would shine in a bright room: by the light at
/// the eye, what comes through it, and what it mirrors.
std::string PhysicalLight(const Material& material);
