#pragma once

class xVisualObject;

/// Tells an object its jaw. Undercuts are then looked for from out of that jaw, unless somebody has chosen another
/// direction: new objects have the lower jaw's.
void SetJaw(xVisualObject& object, bool upper);
