#pragma once

#include <optional>

#include "VexelView/core/Coordinates.h"

class TCPRCurve;
class TRawData;

/// Where an implant for a tooth would stand: on the middle of the ridge, going down the middle of the bone.
struct ToothPlace {
    VolumePoint Platform;
    VolumeVector Axis;     ///< out of the bone, of length 1
    double Thickness = 0;  ///< mm to the bone's other side, where a pin goes in
};

/// Looks for the tooth's place along the panoramic curve, by the usual widths of teeth and the gap that is there. Where
/// the tooth still stands, it begins at the bone around it.
/// Nothing when the curve doesn't reach it or there is no bone.
std::optional<ToothPlace> ProposeToothPlace(const TRawData& volume, const TCPRCurve& curve, int fdi);

/// Whether the ridge is free where a tooth would stand.
bool IsToothMissing(const TRawData& volume, const TCPRCurve& curve, int fdi);

/// Where a fixation pin would go in: straight through the cheek's side of the jaw, well below the teeth. `away` counts
/// millimetres along the arch from its middle, to the patient's left.
std::optional<ToothPlace> ProposePinPlace(const TRawData& volume, const TCPRCurve& curve, double away);
