#pragma once

#include <QString>

#include "VexelView/items/ExportFrame.h"
#include "foundation/Result.h"

class TObject3DCollection;

/// The jaw that the plan is for: 1 the upper one, -1 the lower one. The panoramic curve tells it, or the teeth of the
/// implants. 0 when neither does.
int FindPlannedJaw(const TObject3DCollection& items);

/// Writes where drills for the planned implants enter, go and end, for machines that work in the frame of a scan's
/// file. An unknown jaw is left out.
Status ExportImplantCoordsToTXT(const TObject3DCollection& items, const TRawData& volume, const ExportFrame& scan,
                                int jaw, const QString& path);
