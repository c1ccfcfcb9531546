#pragma once

class xVisualObject;

/// Workflows that keep the source keep the part too. Both are in the document.
void KeepWithSource(const xVisualObject& part, const xVisualObject& source);
