#pragma once

class xPolyData;

namespace xMeshLibrary {

/// Puts a mesh's lines in a row, so that each begins near the end of the one before, and turns round those that run the
/// other way. A line that begins with point 0 comes first.
void OrderCurves(xPolyData* mesh);

}  // namespace xMeshLibrary
