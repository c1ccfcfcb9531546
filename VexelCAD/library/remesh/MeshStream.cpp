/*
 * Writes a mesh as text in one of four file formats. LoadMeshToStreamData picks the format and
 * gathers the text in a buffer of its own, which replaces the caller's bytes only at the end. OBJ,
 * PLY and OFF share PutLists and differ in their headers, line beginnings and first point number;
 * STL has no point list and goes through PutStl.
 */
#include "VexelCAD/library/remesh/MeshStream.h"

#include <fmt/format.h>

#include <QByteArray>
#include <iterator>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace xOpenMeshLibrary {
namespace {

using text = fmt::memory_buffer;

template <class... Values>
void Put(text& out, fmt::format_string<Values...> pattern, Values&&... values) {
    // fmt writes a decimal point whatever the locale, which these formats need.
    fmt::format_to(std::back_inserter(out), pattern, std::forward<Values>(values)...);
}

/// All points, then all triangles, each behind the word that its line begins with; `first`: the number of point 0.
void PutLists(text& out, xPolyData& mesh, const char* point, const char* triangle, int first) {
    for (const auto& p : mesh.Points()) Put(out, "{}{:.6g} {:.6g} {:.6g}\n", point, p.x, p.y, p.z);
    // The ids in the mesh start at 0. Triangle 0, 1, 2 becomes "f 1 2 3" in OBJ, which counts from
    // 1, and "3 0 1 2" in PLY and OFF, where the 3 is the number of corners.
    for (const auto& [a, b, c] : mesh.Triangles()) Put(out, "{}{} {} {}\n", triangle, a + first, b + first, c + first);
}

void PutStl(text& out, xPolyData& mesh) {
    const auto points = mesh.Points();
    Put(out, "solid\n");
    for (const auto& t : mesh.Triangles()) {
        // The normal follows from the order of the corners: seen from its tip, they run
        // anticlockwise.
        const auto n = normalized(cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]]));
        Put(out, "facet normal {:.6g} {:.6g} {:.6g}\nouter loop\n", n.x, n.y, n.z);
        // Each triangle repeats its corners in full. Shared points come out as the same text each
        // time, so a reader can join them again by equal coordinates.
        for (const long long i : t) Put(out, "vertex {:.6g} {:.6g} {:.6g}\n", points[i].x, points[i].y, points[i].z);
        Put(out, "endloop\nendfacet\n");
    }
    Put(out, "endsolid\n");
}

}  // namespace

bool LoadMeshToStreamData(QByteArray& out, xPolyData* mesh, TIOMeshFormat format) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    const long long points = mesh->GetNumberOfPoints(), triangles = mesh->GetNumberOfPolys();
    text written;
    switch (format) {
        case TIOMeshFormat::STL:
            PutStl(written, *mesh);
            break;
        case TIOMeshFormat::OBJ:
            PutLists(written, *mesh, "v ", "f ", 1);
            break;
        case TIOMeshFormat::PLY:
            // The counts must match the lines that PutLists writes, as a reader finds the end of
            // each list by them.
            Put(written,
                "ply\nformat ascii 1.0\nelement vertex {}\nproperty float x\nproperty float y\nproperty float z\n"
                "element face {}\nproperty list uchar int vertex_indices\nend_header\n",
                points, triangles);
            PutLists(written, *mesh, "", "3 ", 0);
            break;
        case TIOMeshFormat::OFF:
            // The third number stands for the edges, which are not counted here.
            Put(written, "OFF\n{} {} 0\n", points, triangles);
            PutLists(written, *mesh, "", "3 ", 0);
            break;
        default:
            // Leaves before `out` is touched.
            return false;
    }
    out = QByteArray(written.data(), static_cast<int>(written.size()));
    return true;
}

}  // namespace xOpenMeshLibrary
