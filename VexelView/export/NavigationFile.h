#pragma once

#include <QByteArray>

class TObject3DCollection;
class TRawData;

/// What a navigation system reads beside the exported meshes, in the same millimetres: where the plan's visible
/// implants stand, and the middles of the scanned markers.
QByteArray NavigationJson(const TObject3DCollection& items, const TRawData& volume);
