/*
 * Checks where DentureFiles::Laid puts a denture, by following one border point: a lower jaw
 * stays, an upper one is turned over about its middle, and an imported one goes back to its old
 * frame.
 */
#include <gtest/gtest.h>

#include "VexelCAD/catalogues/GeometricPrimitive.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"

/// A ball around (0, 10, 20), with a point of its border above it.
static DentureDesign MakeDesign(int jaw) {
    DentureDesign design;
    design.jaw = jaw;
    design.up = {0, 0, jaw == xDocument::Maxilla ? -1. : 1.};
    xPolyDataPtr ball = GeometricPrimitive{TGeometricPrimitiveType::Sphere, {{"Radius", 2}}}.MakeMesh();
    for (ml::vec3f& p : ball->Points()) p += ml::vec3f(0, 10, 20);
    ball->PointsModified();
    design.Set(DentureWorkflow::Finished, 0, std::move(ball));
    design.border = {{1, 11, 23}};
    return design;
}

TEST(DenturesInFiles, LieReadyForMillingOrWhereTheyCameFrom) {
    const ml::vec3f border = MakeDesign(xDocument::Mandible).border[0];
    EXPECT_EQ(DentureFiles::Laid(MakeDesign(xDocument::Mandible)).border[0], border);

    const DentureDesign upper = DentureFiles::Laid(MakeDesign(xDocument::Maxilla));
    // From the centre (0, 10, 20) the point is (1, 1, 3) away; a half turn about x makes that (1,
    // -1, -3).
    EXPECT_LT(distance(upper.border[0], ml::vec3f(1, 9, 17)), 0.01f);
    EXPECT_GT(upper.up.z, 0.99);
    EXPECT_LT(distance(ml::vec3d(upper.Mesh(DentureWorkflow::Finished)->GetCenter()), ml::vec3d(0, 10, 20)), 0.01);

    DentureDesign imported = MakeDesign(xDocument::Maxilla);
    imported.isImported = true;
    imported.placed = teeth::Rotation({0, 0, 1}, 90, {}).Moved({5, 0, 0});
    // Undoes the pose backwards: less the shift, (1, 11, 23) is (-4, 11, 23), and turning by -90
    // degrees gives (11, 4, 23).
    EXPECT_LT(distance(DentureFiles::Laid(imported).border[0], ml::vec3f(11, 4, 23)), 0.01f);
}
