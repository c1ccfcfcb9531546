/*
 * Finds the open boundary of a triangle mesh in two ways. For curves, Paths gets ordered lists of
 * point ids from the connectivity table and MergeCurves turns them into lines with points of their
 * own. For bare edges no table is needed: all triangle edges are sorted and those that occur once
 * are kept.
 */
#include "VexelCAD/library/mesh/BoundaryEdges.h"

#include "VexelCAD/library/mesh/sound.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"

namespace xMeshLibrary {
namespace {

ml::topology::id_lists Paths(xPolyData* mesh, const ml::topology::point_poly_connectivity* around) {
    // The empty result makes both callers leave their outputs alone. The mesh is asked for its
    // table only when the caller brings none.
    if (!mesh->HasPointsPolys()) return {};
    const auto own = around ? nullptr : mesh->point_poly_connectivity();
    return ml::topology::compute_boundary_paths(mesh->Triangles(), around ? *around : *own);
}

}  // namespace

void BoundaryEdges(xPolyData* mesh, xPolyData* boundary, const ml::topology::point_poly_connectivity* around) {
    const ml::topology::id_lists paths = Paths(mesh, around);
    MergeCurves(mesh->Points(), paths, boundary);
}

void BoundaryEdges(xPolyData* mesh, std::vector<xPolyDataPtr>& curves,
                   const ml::topology::point_poly_connectivity* around) {
    const ml::topology::id_lists paths = Paths(mesh, around);
    for (int i = 0; i < paths.size(); ++i) {
        ml::topology::id_lists one;
        one.ids.assign(paths[i].begin(), paths[i].end());
        // Offsets mark where lists start and end, so a single list of 5 ids has 0 and 5.
        one.offsets = {0, static_cast<int>(one.ids.size())};
        curves.push_back(MakePolyData());
        MergeCurves(mesh->Points(), one, curves.back().get());
    }
}

void BoundaryEdges(xPolyData* mesh, std::vector<std::pair<int, int>>& edges) {
    const auto triangles = mesh->Triangles();
    std::vector<std::pair<int, int>> all(3 * triangles.size());
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        for (int slot = 0; slot < 3; ++slot) {
            const int a = static_cast<int>(triangles[i][slot]), b = static_cast<int>(triangles[i][(slot + 1) % 3]);
            // The smaller id goes first, so neighbours that run along an edge in opposite
            // directions, 3 to 7 and 7 to 3, store the same pair.
            all[3 * i + slot] = {std::min(a, b), std::max(a, b)};
        }
    });
    ml::alg::parallel_sort(all.begin(), all.end());
    for (std::size_t i = 0; i < all.size();) {
        std::size_t end = i + 1;
        while (end < all.size() && all[end] == all[i]) ++end;
        // Sorting has put equal pairs side by side. Triangles 0 1 2 and 2 1 3 share (1,2), a run
        // of two that is skipped; the other four edges are added. Edges of three or more triangles
        // are skipped as well.
        if (end == i + 1) edges.push_back(all[i]);
        i = end;
    }
}

void MergeCurves(std::span<const ml::vec3f> points, const ml::topology::id_lists& lists, xPolyData* out) {
    if (points.empty() || !out || lists.ids.empty()) return;
    const auto isClosed = [](std::span<const int> list) { return list.size() > 2 && list.front() == list.back(); };
    std::vector<ml::vec3f> places;
    vtkNew<vtkCellArray> lines;
    for (int i = 0; i < lists.size(); ++i) {
        const std::span<const int> list = lists[i];
        const vtkIdType first = static_cast<vtkIdType>(places.size());
        const std::size_t own = list.size() - isClosed(list);
        for (const int id : list.first(own)) places.push_back(points[id]);
        lines->InsertNextCell(static_cast<int>(list.size()));
        for (std::size_t k = 0; k < list.size(); ++k) lines->InsertCellPoint(first + static_cast<vtkIdType>(k % own));
    }
    vtkNew<vtkPoints> newPoints;
    newPoints->SetNumberOfPoints(static_cast<vtkIdType>(places.size()));
    std::copy(places.begin(), places.end(), ml::vtk::range::points(newPoints).begin());
    out->SetPoints(newPoints);
    out->SetLines(lines);
}

}  // namespace xMeshLibrary

ml::topology::point_poly_connectivity ml::vtk::poly::compute_point_poly_connectivity(vtkPolyData* mesh) {
    if (auto* const cached = dynamic_cast<polydata*>(mesh)) return *cached->point_poly_connectivity();
    // Bad cells are left out of a shallow copy, so the caller's mesh keeps its own.
    vtkNew<vtkPolyData> sound;
    sound->ShallowCopy(mesh);
    (void)make_sound(sound, bad_cells::leave_out);
    return {range::triangles(sound), static_cast<int>(mesh->GetNumberOfPoints())};
}
