#pragma once

class xReconstructionBase;
class xVisualObject;

/// The one that made the object or is made from it; null for free ones.
xReconstructionBase* GetReconstructionOf(const xVisualObject& object);
