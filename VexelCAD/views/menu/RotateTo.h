#pragma once

class xVisualObject;

/// Turns the view in space until it looks straight onto a flat object, or onto its other side.
void RotateTo(const xVisualObject& plane, bool flipped);
