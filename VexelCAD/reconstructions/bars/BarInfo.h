#pragma once

#include "VexelCAD/reconstructions/bars/BarDesign.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

/// What the program of a milling partner reads beside the mesh of a merged bar, as XML: the pillars with their implants
/// and screws, and the places that the bar spans between them.
QByteArray MakeBarInfo(const BarDesign& design, const QString& meshFile, ConstructionFormat format);
