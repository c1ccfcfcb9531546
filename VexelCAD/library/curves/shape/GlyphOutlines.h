#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

typedef struct FT_GlyphSlotRec_* FT_GlyphSlot;

namespace xMeshLibrary {

/// A closed outline with the holes that belong to it, at z = 0 in the glyph's own units. The outline runs
/// counter-clockwise, holes run clockwise.
struct GlyphOutlineGroup {
    using Contour = std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>;
    Contour outer;
    std::vector<Contour> holes;
};

/// The outlines of a loaded letter, with each curved piece in `curveSteps` straight ones. Empty for a letter without
/// outlines, such as a bitmap.
std::vector<GlyphOutlineGroup> BuildGlyphOutlineGroups(FT_GlyphSlot slot, unsigned short curveSteps);

}  // namespace xMeshLibrary
