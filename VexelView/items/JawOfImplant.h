#pragma once

class TImplant;

/// By its tooth, also while the patient lies on his side in the images. Without one its axis tells, which points out of
/// the bone.
bool StandsInUpperJaw(const TImplant& implant);
