/*
 * Collects faces with any number of corners and makes a triangle mesh of them. Faces come in
 * pieces, each filled by one thread, and a piece of triangles alone takes a short way without
 * cutting. MakeMesh first counts the triangles of each piece, then lets all pieces write to their
 * own part of one array.
 */
#include "VexelCAD/io/meshes/polygons.h"

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/polygon.h"

namespace xFileUtils {

void Polygons::End() {
    const int size = static_cast<int>(corners.size());
    // Holds while all faces so far are triangles. After two triangles, a face of four corners
    // makes 10 instead of 9, so the ends become 3, 6 and 10.
    if (ends.empty() && size == 3 * (faces + 1)) {
        ++faces;
        return;
    }
    if (ends.empty())
        for (int i = 1; i <= faces; ++i) ends.push_back(3 * i);
    ends.push_back(size);
    ++faces;
}

std::vector<std::array<int, 3>> CutIntoTriangles(const Polygons& polygons, std::span<const ml::vec3f> points) {
    std::vector<std::array<int, 3>> triangles;
    triangles.reserve(static_cast<std::size_t>(polygons.faces));
    if (polygons.ends.empty())
        for (int i = 0; i < polygons.faces; ++i) triangles.push_back({3 * i, 3 * i + 1, 3 * i + 2});
    std::vector<ml::vec3f> places;
    std::vector<std::array<int, 3>> cut;
    int start = 0;
    for (const int end : polygons.ends) {
        places.clear();
        cut.clear();
        for (int i = start; i < end; ++i) {
            const auto id = static_cast<std::size_t>(polygons.corners[i]);
            // A wrong id, -1 included, gets the origin as its place, so the polygon keeps its
            // corners and nothing is read outside the points.
            places.push_back(id < points.size() ? points[id] : ml::vec3f());
        }
        // Faces with fewer than three corners give no triangle.
        if (end - start == 3)
            cut.push_back({0, 1, 2});
        else if (end - start > 3)
            ml::geom::triangulate_polygon(places, cut);
        // The cut counts from the face's own first corner: 0, 1, 2 in a face that starts at 6
        // means 6, 7, 8.
        for (const auto& [a, b, c] : cut) triangles.push_back({start + a, start + b, start + c});
        start = end;
    }
    return triangles;
}

xPolyDataPtr MakeMesh(vtkPoints* points, const std::vector<Polygons>& pieces) {
    const auto places = ml::vtk::range::points(points);
    const long count = static_cast<long>(pieces.size());
    std::vector<std::vector<std::array<int, 3>>> cut(pieces.size());
    std::vector<long> starts(pieces.size());
    ml::alg::parallel_for(
        count,
        [&](long i) {
            if (!pieces[i].ends.empty()) cut[i] = CutIntoTriangles(pieces[i], places);
            starts[i] = pieces[i].ends.empty() ? pieces[i].faces : static_cast<long>(cut[i].size());
        },
        1);
    // Counts become starts: 5, 3 and 4 turn into 0, 5 and 8, with 12 triangles in all.
    const auto polys = ml::vtk::memory::make_uninitialized_polys(ml::alg::exclusive_sum(starts.data(), count));
    const auto triangles = ml::vtk::range::triangles(polys);
    ml::alg::parallel_for(
        count,
        [&](long i) {
            const std::vector<int>& ids = pieces[i].corners;
            auto triangle = triangles.begin() + starts[i];
            // The cut holds places in `corners`, which turn into point ids here.
            for (const auto& [a, b, c] : cut[i]) *triangle++ = {ids[a], ids[b], ids[c]};
            if (pieces[i].ends.empty())
                for (std::size_t k = 0; k < ids.size(); k += 3) *triangle++ = {ids[k], ids[k + 1], ids[k + 2]};
        },
        1);
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(polys);
    return mesh;
}

}  // namespace xFileUtils
