#pragma once

class xPolyData;

namespace xMeshLibrary {
/// Segments along the same curves with gaps between them, both about `step` long. The input's segments run one after
/// the other along each curve. The output may be the input.
void Dash(xPolyData* segments, float step, xPolyData* output);
}  // namespace xMeshLibrary
