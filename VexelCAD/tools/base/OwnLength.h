#pragma once

class xVisualObject;

/// A length of the world in an object's frame. When that is scaled unevenly, the one along its diagonal counts.
double OwnLength(const xVisualObject& object, double millimetres);
