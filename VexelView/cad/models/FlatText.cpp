/*
 * Writes the text on top of a large box with the text extrusion tool, then takes the letters' mesh
 * and centres it in x.
 */
#include "VexelView/cad/models/FlatText.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/tools/voxels/xTextExtrusion.h"

using ml::vec3d;

xPolyDataPtr MakeFlatText(const QString& text, float size, float depth, float spacing) {
    constexpr double Half = 500;
    if (text.isEmpty() || size <= 0 || depth <= 0) return nullptr;
    // Its upper side, which is all that the letters see of it, lies at z = 0.
    const xPolyDataPtr desk =
        MakeBoxes({{{-Half, -Half, -2 * Half}, {Half, Half, 0}}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
    const xMeshLabel label({}, TCADObjectType::Generic, 0, desk.get());
    xTextExtrusion letters;
    letters.Text = text;
    letters.Size = size;
    letters.Depth = depth;
    letters.Spacing = spacing;
    letters.SetVisualObject(&label);
    // The baseline runs along x on the box's upper side, from -500 to 500.
    letters.UpdateContour({{-Half, 0, 0}, {Half, 0, 0}});
    if (!letters.Update({}, {1, 0, 0})) return nullptr;
    xPolyDataPtr flat = MakePolyData();
    // The mesh belongs to letters, which ends with this function.
    flat->DeepCopy(letters.GetMesh());
    double bounds[6];
    flat->GetBounds(bounds);
    // Bounds of 2 and 10 shift every point by -6, giving -4 to 4.
    for (ml::vec3f& p : flat->Points()) p.x -= static_cast<float>((bounds[0] + bounds[1]) / 2);
    flat->PointsModified();
    return flat;
}
