/*
 * Lays letters on the wall of a model's base. MakeModelText measures the model along three
 * directions and picks a point in front of it, and Wall builds a smooth strip at the height of
 * that point for the letters to follow. The text is then laid out in shrinking sizes until it
 * fits, and laid out once more from a start that centres it.
 */
#include "VexelView/models/ModelText.h"

#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/tools/voxels/xTextExtrusion.h"

using ml::vec3d;
using ml::vec3f;

namespace {

struct Range {
    // Low starts above high, so the first point sets both.
    double low = 1e300, high = -1e300;
};

// Measures in the length of `along`: the result is in the units of the mesh only when that has
// length 1.
Range Extent(xPolyData* mesh, const vec3d& along) {
    Range range;
    for (const vec3f& p : mesh->Points()) {
        range.low = std::min(range.low, dot(vec3d(p), along));
        range.high = std::max(range.high, dot(vec3d(p), along));
    }
    return range;
}

/// A strip of the wall at that height. The model itself has too few points there to tell where its walls face.
xPolyDataPtr Wall(xPolyData* model, const vec3d& near, const vec3d& up) {
    constexpr double Half = 2;
    constexpr int Rows = 8;
    std::vector<float> heights;
    // Heights are relative to `near`, so the cut at 0 runs level with it.
    for (const vec3f& p : model->Points()) heights.push_back(static_cast<float>(dot(vec3d(p) - near, up)));
    const auto cuts = ml::vtk::poly::make_embedded_graph<float>(model, heights, 0, ml::csg::classification::below);
    double nearest = 1e300;
    int front = -1;
    // A cut can have several paths, such as the outer and the inner wall of a shell. As `near`
    // lies outside the front, the path with the point closest to it is the one to write on.
    for (int i = 0; i < cuts.paths.size(); ++i)
        for (const int id : cuts.paths[i])
            if (const double away = distance2(vec3d(cuts.points[id]), near); away < nearest) {
                nearest = away;
                front = i;
            }
    xPolyDataPtr wall = MakePolyData();
    if (front < 0) return wall;
    vtkNew<vtkPoints> lower, upper;
    vec3f last;
    for (const int id : cuts.paths[front].first(cuts.paths[front].size() - 1)) {
        const vec3f& p = cuts.points[id];
        // Measured from the last point kept, not the last one seen: of points at 0, 0.06 and 0.12
        // the middle one is dropped. Very short steps would give slivers with unreliable normals.
        // Both curves skip together and so stay equal in length.
        if (lower->GetNumberOfPoints() > 0 && distance(p, last) < 0.1f) continue;
        lower->InsertNextPoint((vec3d(p) - up * Half).data());
        upper->InsertNextPoint((vec3d(p) + up * Half).data());
        last = p;
    }
    xMeshLibrary::TriangulateEqualCurves(lower, upper, wall.get(), true, Rows);
    wall->ComputePolyNormals();
    const auto first = wall->polygon_tree()->closest(vec3f(near));
    // Which side the strip faces depends on the direction of the path. The normal nearest to
    // `near` must point towards it, or the strip is turned over.
    if (first && dot(vec3d(wall->GetPolyNormalsPointer() + 3 * first.id), near - vec3d(first.point)) < 0)
        wall->ReversePolys();
    return wall;
}

}  // namespace

xPolyDataPtr MakeModelText(xPolyData* model, const QString& text, const vec3d& up, const vec3d& front) {
    constexpr double AboveBottom = 5, Outside = 10;
    // Takes the part along `up` out of `front`, for which `up` needs length 1. With up (0,0,1) and
    // front (0,-1,0.5), ahead is (0,-1,0) and right is (1,0,0).
    const vec3d ahead = normalized(front - up * dot(front, up)), right = cross(up, ahead);
    if (text.trimmed().isEmpty() || !model->HasPointsPolys() || length(ahead) == 0) return nullptr;
    const Range width = Extent(model, right);
    // For a width from -30 to 40, a foremost point at 25 and a bottom at -12, this lies 5 along
    // right, 35 along ahead and -7 along up.
    const vec3d middle = right * ((width.low + width.high) / 2) + ahead * (Extent(model, ahead).high + Outside) +
                         up * (Extent(model, up).low + AboveBottom);
    const xPolyDataPtr wall = Wall(model, middle, up);
    if (!wall->HasPolys()) return nullptr;
    // The label and the wall must live until the last Update, as the letters work on them through
    // pointers.
    const xMeshLabel label({}, TCADObjectType{}, 0, wall.get());
    xTextExtrusion letters;
    letters.Text = text.trimmed();
    letters.Depth = 1;
    letters.Spacing = 0.5f;
    letters.SetVisualObject(&label);
    letters.UpdateContour(middle, up);
    Range written;
    for (const float size : {3.f, 2.f, 1.5f}) {
        letters.Size = size;
        if (!letters.Update(middle, right)) return nullptr;
        written = Extent(letters.GetMesh(), right);
        // The text may take less than 70% of the model's width. On a model 60 wide the limit is
        // 42: text that measures 50 at size 3 is tried again at size 2. If even 1.5 is too wide,
        // there are no letters.
        if (written.high - written.low < 0.7 * (width.high - width.low)) break;
        if (size == 1.5f) return nullptr;
    }
    // They begin at the point that is given.
    const vec3d from = middle - right * ((written.high - written.low) / 2);
    // The ray starts outside and runs back towards the wall. Without a hit, the letters stay where
    // the loop put them.
    if (const auto start = wall->polygon_tree()->first_hit({from, -ahead})) letters.Update(start.point, right);
    xPolyDataPtr mesh = MakePolyData();
    mesh->ShallowCopy(letters.GetMesh());
    return mesh;
}
