/*
 * Checks the exact text written for one triangle in four formats, and that a mesh without content
 * is refused.
 */
#include <gtest/gtest.h>

#include <QByteArray>

#include "VexelCAD/library/remesh/MeshStream.h"
#include "VexelCAD/library/tests/shapes.h"

TEST(MeshStream, WritesTextFormats) {
    const xPolyDataPtr mesh = MakeMesh({{0, 0, 0}, {1.5f, 0, 0}, {0, 1e-7f, 2}}, {{0, 1, 2}}), empty = MakePolyData();
    // OBJ counts points from 1, OFF and PLY from 0. The STL normal comes from the cross product
    // (0, -3, 1.5e-7), which divided by its length of 3 gives 0 -1 5e-08.
    const std::pair<TIOMeshFormat, const char*> cases[] = {
        {TIOMeshFormat::OBJ, "v 0 0 0\nv 1.5 0 0\nv 0 1e-07 2\nf 1 2 3\n"},
        {TIOMeshFormat::OFF, "OFF\n3 1 0\n0 0 0\n1.5 0 0\n0 1e-07 2\n3 0 1 2\n"},
        {TIOMeshFormat::PLY,
         "ply\nformat ascii 1.0\nelement vertex 3\nproperty float x\nproperty float y\nproperty float z\n"
         "element face 1\nproperty list uchar int vertex_indices\nend_header\n0 0 0\n1.5 0 0\n0 1e-07 2\n3 0 1 2\n"},
        {TIOMeshFormat::STL,
         "solid\nfacet normal 0 -1 5e-08\nouter loop\nvertex 0 0 0\nvertex 1.5 0 0\nvertex 0 1e-07 2\nendloop\n"
         "endfacet\nendsolid\n"},
    };
    for (const auto& [format, text] : cases) {
        QByteArray out("old");
        // A refused mesh must leave the old bytes; a written one replaces them rather than being
        // added behind.
        EXPECT_FALSE(xOpenMeshLibrary::LoadMeshToStreamData(out, empty.get(), format));
        EXPECT_EQ(out, "old");
        EXPECT_TRUE(xOpenMeshLibrary::LoadMeshToStreamData(out, mesh.get(), format));
        EXPECT_EQ(out.toStdString(), text);
    }
}
