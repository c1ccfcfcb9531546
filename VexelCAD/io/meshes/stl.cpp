/*
 * Builds a triangle mesh from the bytes of an STL file, and such bytes from a mesh. STL stores the
 * corners of each triangle separately, so a loaded mesh has three points for each triangle when it
 * goes to Finish.
 */
#include "VexelCAD/io/stl/StlTriangles.h"

#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {

Result<MeshFile> LoadSTLFromStreamData(Bytes file) {
    const Result<StlTriangles> read = StlTriangles::Read(file);
    if (!read) return tl::unexpected(read.error());
    const auto points = MakePoints(3 * read->Count());
    read->CopyTo(static_cast<StlTriangle*>(points->GetVoidPointer(0)));
    const auto polys = ml::vtk::memory::make_uninitialized_polys(static_cast<long long>(read->Count()));
    const auto triangles = ml::vtk::range::triangles(polys);
    // Triangle 2 gets the points 6, 7 and 8. Each turn writes only its own entry, so the turns can
    // run side by side in any order.
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        triangles[i] = {3 * i, 3 * i + 1, 3 * i + 2};
    });
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(polys);
    return Finish(std::move(mesh), true);
}

QByteArray LoadSTLToStreamData(xPolyData* mesh) {
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    return MakeStl(triangles.size(), [&](std::size_t i) {
        StlTriangle corners;
        for (std::size_t k = 0; k < 3; ++k) {
            const ml::vec3f& p = points[triangles[i][k]];
            corners[k] = {p.x, p.y, p.z};
        }
        return corners;
    });
}

}  // namespace xFileUtils
