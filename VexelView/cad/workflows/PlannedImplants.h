#pragma once

#include "VexelCAD/io/implants/xMarkerRegistration.h"

class TMainForm;

/// The plan's implants with their abutments, by their teeth. Their axes are those of the abutments: along these goes
/// what is screwed onto them.
ToothImplants TakePlannedImplants(const TMainForm& form);
