/*
 * Rebuilds a mesh's cell arrays where they aren't 64-bit triangles with valid ids, and leaves them
 * in place where they are. make_sound widens and checks the arrays first, so it can refuse before
 * it has changed the mesh. A mesh with bad cells, strips or other polygons goes through a
 * rebuilder, which writes new arrays and notes the old cell behind each new one. The cell
 * attributes follow those notes, so the cells must be walked in VTK's order: verts, lines, polys,
 * strips.
 */
#include "VexelCAD/library/mesh/sound.h"

#include <vtkCellData.h>

#include <atomic>

#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"

namespace ml::vtk::poly {
namespace {

using cells_ptr = vtkSmartPointer<vtkCellArray>;

// Converts a copy, because converting in place would change an array that other meshes may share.
// Null and 64-bit arrays come back as they are, so the pointer tells whether anything was done.
cells_ptr Wide(vtkCellArray* cells) {
    if (!cells || cells->IsStorage64Bit()) return cells;
    const auto wide = cells_ptr::New();
    wide->DeepCopy(cells);
    wide->ConvertTo64BitStorage();
    return wide;
}

// A null array makes an empty view and passes. The threads only ever turn the flag off, so relaxed
// stores are enough.
bool IsValid(const range::cells& cells, long long points) {
    const std::span<const long long> ids = cells.ids();
    std::atomic<bool> valid{true};
    alg::parallel_for(cells.size(), [&](long i) {
        // With 6 ids, the offsets {0, 3, 6} pass, while {0, 4, 3} run backwards and {0, 3, 7}
        // leave the array.
        if (cells.offset(i) < 0 || cells.offset(i + 1) < cells.offset(i) ||
            cells.offset(i + 1) > static_cast<long long>(ids.size()))
            valid.store(false, std::memory_order_relaxed);
    });
    alg::parallel_for(static_cast<long>(ids.size()), [&](long i) {
        if (ids[i] < 0 || ids[i] >= points) valid.store(false, std::memory_order_relaxed);
    });
    return valid;
}

/// Cells in the making, and the old cell that each comes from.
class rebuilder {
public:
    rebuilder(vtkPolyData* mesh, bool allValid) : m_mesh(mesh), m_points(range::points(mesh)), m_allValid(allValid) {}

    cells_ptr copy(vtkCellArray* from) {
        const auto to = cells_ptr::New();
        each(from, [&](std::span<const long long> ids) { add(to, ids); });
        return to;
    }
    cells_ptr triangles(vtkCellArray* polys, vtkCellArray* strips) {
        const auto to = cells_ptr::New();
        each(polys, [&](std::span<const long long> ids) {
            if (ids.size() == 3) return add(to, ids);
            m_corners.clear();
            m_cut.clear();
            for (const long long id : ids) m_corners.push_back(m_points.empty() ? vec3f() : m_points[id]);
            geom::triangulate_polygon(m_corners, m_cut);
            // The cut names corners by their place in the polygon, and ids turns them into point
            // ids: {0, 2, 3} in the quad {5, 6, 8, 9} is {5, 8, 9}.
            for (const auto& [a, b, c] : m_cut) add(to, std::array{ids[a], ids[b], ids[c]});
        });
        each(strips, [&](std::span<const long long> ids) {
            // The strip {4, 5, 6, 7} gives {4, 5, 6} at i = 2 and {5, 7, 6} at i = 3. Fewer than
            // three ids give nothing.
            for (std::size_t i = 2; i < ids.size(); ++i)  // every second one runs the other way round
                add(to, std::array{ids[i - 2], ids[i - 1 + i % 2], ids[i - i % 2]});
        });
        return to;
    }
    /// Gives the new cells the attributes of the old.
    void carry_data() {
        vtkCellData* const old = m_mesh->GetCellData();
        vtkNew<vtkCellData> data;
        // m_next must have counted all old cells by now, so this runs after the last copy. If the
        // old attributes have fewer tuples than that, they can't be matched to cells and are
        // dropped.
        if (old->GetNumberOfTuples() >= m_next) {
            data->CopyAllOn();
            data->CopyAllocate(old, static_cast<vtkIdType>(m_source.size()));
            for (std::size_t i = 0; i < m_source.size(); ++i)
                data->CopyData(old, m_source[i], static_cast<vtkIdType>(i));
        }
        old->ShallowCopy(data);
    }

private:
    template <class Use>
    void each(vtkCellArray* array, Use&& use) {
        const range::cells cells(array);
        const long long ids = static_cast<long long>(cells.ids().size());
        // m_next moves on for skipped cells too, which keeps the later ones matched: if the second
        // of three verts is left out, m_source gets 0 and 2.
        for (int i = 0; i < cells.size(); ++i, ++m_next) {
            const bool inArray =
                cells.offset(i) >= 0 && cells.offset(i) <= cells.offset(i + 1) && cells.offset(i + 1) <= ids;
            // Has to come before cells[i], whose subspan would otherwise reach outside the ids.
            if (!inArray) continue;
            const std::span<const long long> cell = cells[i];
            if (!m_allValid && std::any_of(cell.begin(), cell.end(),
                                           [&](long long id) { return id < 0 || id >= m_mesh->GetNumberOfPoints(); }))
                continue;
            use(cell);
        }
    }
    void add(vtkCellArray* to, std::span<const long long> ids) {
        to->InsertNextCell(static_cast<vtkIdType>(ids.size()), ids.data());
        // One entry for each new cell: a quad that was old cell 5 and is cut in two enters 5
        // twice.
        m_source.push_back(m_next);
    }

    vtkPolyData* m_mesh;
    std::span<const vec3f> m_points;
    bool m_allValid;
    vtkIdType m_next = 0;
    std::vector<vtkIdType> m_source;
    std::vector<vec3f> m_corners;
    std::vector<std::array<int, 3>> m_cut;
};

}  // namespace

bool are_triangles(vtkCellArray* polys) {
    if (!polys || polys->GetNumberOfCells() == 0) return true;
    const range::cells cells(polys);
    if (static_cast<long long>(cells.ids().size()) != 3LL * cells.size()) return false;
    std::atomic<bool> all{true};
    alg::parallel_for(cells.size(), [&](long i) {
        // The total alone doesn't prove triangles: cells of 2 and 4 ids also make 6 = 3 * 2, but
        // the second begins at 2 instead of 3.
        if (cells.offset(i) != 3 * i) all.store(false, std::memory_order_relaxed);
    });
    return all;
}

Status make_sound(vtkPolyData* mesh, bad_cells bad) {
    const auto given = [](vtkIdType count, vtkCellArray* cells) { return count > 0 ? cells : nullptr; };
    const cells_ptr verts = Wide(given(mesh->GetNumberOfVerts(), mesh->GetVerts()));
    const cells_ptr lines = Wide(given(mesh->GetNumberOfLines(), mesh->GetLines()));
    const cells_ptr polys = Wide(given(mesh->GetNumberOfPolys(), mesh->GetPolys()));
    const cells_ptr strips = Wide(given(mesh->GetNumberOfStrips(), mesh->GetStrips()));
    bool valid = true;
    for (vtkCellArray* cells : {verts.Get(), lines.Get(), polys.Get(), strips.Get()})
        valid = valid && IsValid(range::cells(cells), mesh->GetNumberOfPoints());
    if (!valid && bad == bad_cells::refuse)
        return Fail(Failure::Kind::BadInput,
                    "The mesh is damaged: some of its triangles name points that don't exist.");

    // Stands after the refusal, so that a refused mesh keeps its points, and before the rebuilder,
    // which takes its view of the points when it is made.
    if (vtkPoints* const old = mesh->GetPoints(); old && old->GetNumberOfPoints() > 0 && range::points(old).empty()) {
        vtkNew<vtkPoints> points;  // float by default
        points->DeepCopy(old);
        mesh->SetPoints(points);
    }
    if (valid && !strips && are_triangles(polys)) {
        if (verts && verts != mesh->GetVerts()) mesh->SetVerts(verts);
        if (lines && lines != mesh->GetLines()) mesh->SetLines(lines);
        if (polys && polys != mesh->GetPolys()) mesh->SetPolys(polys);
        return {};
    }
    rebuilder build(mesh, valid);
    // These initialisers run from left to right, which gives the cell order that m_next relies on.
    const cells_ptr newVerts = build.copy(verts), newLines = build.copy(lines),
                    newPolys = build.triangles(polys, strips);
    build.carry_data();
    mesh->SetVerts(newVerts);
    mesh->SetLines(newLines);
    mesh->SetPolys(newPolys);
    mesh->SetStrips(nullptr);
    return {};
}

}  // namespace ml::vtk::poly
