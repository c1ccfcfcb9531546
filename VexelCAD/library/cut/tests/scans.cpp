/*
 * One generated scan is cut in three ways: by a plane, by a curve drawn on it and by the level of
 * a colour channel. After each cut ExpectParts compares the two parts with the untouched scan, by
 * area and by the point data at sampled places. The left and right meshes are used again for each
 * cut, so whatever they held before must be replaced.
 */
#include "VexelCAD/library/cut/tests/scan.h"

#include <gmock/gmock.h>

#include "VexelCAD/library/cut/ActiveScalars.h"
#include "VexelCAD/library/cut/CutWithPlane.h"
#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/cut/scalar_lines.h"

using ml::vec3f;
using ml::csg::classification;

namespace {

/// Both parts make the whole, and every point has the colour and texture coordinates of its place on the scan.
void ExpectParts(xPolyData* scan, xPolyData* left, xPolyData* right) {
    EXPECT_GT(left->ComputeArea(), 1);
    EXPECT_GT(right->ComputeArea(), 1);
    EXPECT_NEAR(left->ComputeArea() + right->ComputeArea(), scan->ComputeArea(), 1e-3);
    const auto tree = scan->polygon_tree();
    for (xPolyData* const part : {left, right})
        for (const auto& [role, tolerance] :
             {std::pair(vtkDataSetAttributes::SCALARS, 1.01), {vtkDataSetAttributes::TCOORDS, 1e-4}}) {
            vtkDataArray* const values = part->GetPointData()->GetAttribute(role);
            vtkDataArray* const original = scan->GetPointData()->GetAttribute(role);
            ASSERT_TRUE(values && original);
            // Each sample needs a search in the tree, so only every seventh point is looked at.
            for (int i = 0; i < part->GetNumberOfPoints(); i += 7) {
                const auto ids = scan->Triangles()[tree->closest(part->Points()[i]).id];
                for (int k = 0; k < values->GetNumberOfComponents(); ++k) {
                    // A value interpolated within a triangle can't leave the range of its three
                    // corners. This holds for points on edges as well, whichever neighbouring
                    // triangle the tree finds.
                    const auto [low, high] =
                        std::minmax({original->GetComponent(ids[0], k), original->GetComponent(ids[1], k),
                                     original->GetComponent(ids[2], k)});
                    ASSERT_GE(values->GetComponent(i, k), low - tolerance);
                    ASSERT_LE(values->GetComponent(i, k), high + tolerance);
                }
            }
        }
}

}  // namespace

TEST(Scan, KeepsItsColoursAndItsAreaThroughEveryCut) {
    const xPolyDataPtr scan = MakeScan(60000);
    xPolyDataPtr left = MakePolyData(), right = MakePolyData();
    double normal[] = {0.3, 1, 0.2};
    ASSERT_TRUE(xMeshLibrary::CutWithPlane(scan.get(), scan->GetPointsCenter(), normal, left.get(), true));
    ASSERT_TRUE(xMeshLibrary::CutWithPlane(scan.get(), scan->GetPointsCenter(), normal, right.get(), false));
    ExpectParts(scan.get(), left.get(), right.get());

    // A closed line 3 mm from a point, drawn with only every fifth of its points.
    const vec3f middle = scan->Points()[scan->GetNumberOfPoints() / 2];
    std::vector<float> distances;
    for (const vec3f& p : scan->Points()) distances.push_back(distance(p, middle));
    const auto lines =
        ml::vtk::poly::make_embedded_graph(scan.get(), std::span<const float>(distances), 3, classification::below);
    std::vector<vec3f> loop;
    for (int i = 0; i < lines.paths.size(); ++i)
        if (const auto path = lines.paths[i]; path.front() == path.back() && path.size() / 5 > loop.size()) {
            loop.clear();
            // The last entry repeats the first and is left out here; the loop is closed again
            // below with its own first point.
            for (std::size_t k = 0; k + 1 < path.size(); k += 5) loop.push_back(lines.points[path[k]]);
        }
    // Too short a loop would hardly test the cutter, which has to find its way over the surface
    // between points that are far apart.
    ASSERT_GT(loop.size(), 10);
    loop.push_back(loop.front());
    ml::vtk::poly::curve_cutter cutter;
    const Status built = cutter.build(scan.get(), loop);
    ASSERT_TRUE(built) << built.error().text;
    left->ShallowCopy(cutter.take(classification::below, true).mesh);
    right->ShallowCopy(cutter.take(classification::above, true).mesh);
    ExpectParts(scan.get(), left.get(), right.get());

    vtkDataArray* const colours = scan->GetPointData()->GetScalars();  // cut by the first of its three values
    // The middle of the range has points on both sides, so neither part comes out empty.
    ASSERT_TRUE(xMeshLibrary::ExtractMeshFromActiveScalars(
        scan.get(), left.get(), right.get(),
        static_cast<float>((colours->GetRange(0)[0] + colours->GetRange(0)[1]) / 2), true, false));
    ExpectParts(scan.get(), left.get(), right.get());
}
