/*
 * Transfers surface colours between meshes and adds them as a point array; when the transfer
 * yields none, `to` isn't touched.
 */
#include "VexelCAD/tools/base/CarryColors.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/library/mesh/xPolyData.h"

void CarryColors(xPolyData* from, xPolyData* to) {
    if (const auto colors = TextureColors::Transfer(*from, nullptr, *to)) to->GetPointData()->AddArray(colors);
}
