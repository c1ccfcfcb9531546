#pragma once

#include <QByteArray>

#include "VexelView/items/ExportFrame.h"

class TObject3DCollection;

/// What a navigation system reads beside the exported meshes, in the same millimetres: where the plan's implants stand,
/// and the middles of the scanned markers.
QByteArray NavigationJson(const TObject3DCollection& items, const TRawData& volume, const ExportFrame& frame = {});
