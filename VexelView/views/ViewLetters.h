#pragma once

#include <QString>

#include "VexelView/views/ViewPlane.h"

class PlannerHost;
class TObject3D;

/// Whoever looks at a plane's picture stands there. Its normal may lead to either side.
VolumeVector TowardsEye(const ViewPlane& plane);

/// Level, out of the dental arch to the cheek or the lips beside a place. Zero without an arch, or when its curve is
/// straight.
VolumeVector TowardsCheek(const TObject3D* curve, const VolumePoint& place);

/// What lies above, below, left and right of a view of this type, or of a printed picture like it, a letter each. Of a
/// cross-section cheek (B) and tongue (L) are told.
QString ViewLetters(const ViewPlane& plane, TImageType type, const PlannerHost& host);
