/*
 * Copies, filters and renumbers the points, cells and attributes of poly data. A mask becomes a
 * mapping between old and new ids, the array functions build new arrays from such ids, and the
 * poly functions put these together. Each poly function that writes a mesh swaps the finished
 * parts into the output at the very end, which lets it be the input. Cell data needs the most
 * care: its rows run through vertices, lines and triangles in this order, but some arrays have
 * rows for triangles alone.
 */
#include "VexelCAD/library/mesh/poly_copy.h"

#include <vtkCellData.h>

#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml {
namespace {

using cells_ptr = vtkSmartPointer<vtkCellArray>;

// Must come after the last read of the input, which may be the same mesh. Empty attributes clear
// those that the output had.
void Replace(vtkPolyData* output, vtkPoints* points, vtkCellArray* polys, vtkCellArray* verts, vtkCellArray* lines,
             vtkPointData* pointData, vtkCellData* cellData) {
    output->SetPoints(points);  // never emptied: other meshes may share what it held
    output->SetPolys(polys);
    output->SetVerts(verts);
    output->SetLines(lines);
    output->SetStrips(nullptr);
    output->GetPointData()->ShallowCopy(pointData);
    output->GetCellData()->ShallowCopy(cellData);
}

}  // namespace

// Writes 0 or 1 for each element, turns that into the number of kept ones before it, and then
// fills the inverse. The mask {1, 0, 1, 1} gives the sums {0, 1, 1, 2} and a total of 3, so the
// inverse is {0, 2, 3} and forward {0, 4, 1, 2}. The old count can't be mistaken for a new id, as
// those are smaller.
mapping_t alg_r::mapping_from_mask(std::span<const unsigned char> mask) {
    const long count = static_cast<long>(mask.size());
    mapping_t map;
    map.forward.resize(count);
    // Compared with 0 rather than copied, because any other mask value has to add exactly 1 to the
    // sum.
    alg::parallel_for(count, [&](long i) { map.forward[i] = mask[i] != 0; });
    map.inverse.resize(alg::exclusive_sum(map.forward.data(), count));
    alg::parallel_for(count, [&](long i) {
        if (mask[i])
            map.inverse[map.forward[i]] = static_cast<int>(i);
        else
            map.forward[i] = static_cast<int>(count);
    });
    return map;
}

namespace vtk {

namespace {

/// Sizes a new array, with memory in large pages when it is long.
template <class Array>
void Size(Array* array, long long count) {
    using T = typename Array::ValueType;
    // One mebibyte, in values: 131072 ids of 8 bytes or 262144 floats. Longer arrays take over
    // memory from allocate_large and release it with free(), so it must come from an allocator
    // that allows this. The values are still to be written.
    constexpr long long Large = (1 << 20) / sizeof(T);
    if (count < Large)
        array->SetNumberOfValues(count);
    else
        array->SetArray(static_cast<T*>(allocate_large(count * sizeof(T))), count, 0,
                        vtkAbstractArray::VTK_DATA_ARRAY_FREE);
}

}  // namespace

// Only the offsets are filled in. There is one more than there are triangles, as the last marks
// the end: two triangles have {0, 3, 6}, none has {0}.
cells_ptr memory::make_uninitialized_polys(long long count) {
    vtkNew<vtkTypeInt64Array> offsets, ids;
    Size(offsets.GetPointer(), count + 1);
    Size(ids.GetPointer(), 3 * count);
    long long* const offset = offsets->GetPointer(0);
    alg::parallel_for(count + 1, [&](long i) { offset[i] = 3 * i; });
    const auto cells = cells_ptr::New();
    cells->SetData(offsets, ids);
    return cells;
}

cells_ptr memory::make_polys(std::span<const triangle_ids> triangles) {
    const cells_ptr cells = make_uninitialized_polys(static_cast<long long>(triangles.size()));
    alg::parallel_copy(triangles.data(), static_cast<long>(triangles.size()), range::triangles(cells).data());
    return cells;
}

// Keeps the type of `to` and converts the values if it differs. `extra` leaves room behind the
// copied tuples, whose values the caller has to write: 10 tuples with 2 extra make 12. An empty
// array stays empty whatever `extra` is.
void array::copy(vtkDataArray* from, vtkDataArray* to, long long extra) {
    const vtkIdType tuples = from->GetNumberOfTuples();
    to->SetNumberOfComponents(from->GetNumberOfComponents());
    to->SetName(from->GetName());
    to->SetNumberOfTuples(tuples > 0 ? tuples + extra : 0);
    to->Modified();
    const long bytes = static_cast<long>(from->GetNumberOfValues()) * from->GetDataTypeSize();
    // Bytes can be copied only between equal types. Bit arrays report a size of 0, since their
    // values are smaller than a byte, and go through VTK as well.
    if (from->GetDataType() != to->GetDataType() || from->GetDataTypeSize() == 0)
        to->InsertTuples(0, tuples, 0, from);
    else if (bytes > 0)
        alg::parallel_copy(static_cast<const char*>(from->GetVoidPointer(0)), bytes,
                           static_cast<char*>(to->GetVoidPointer(0)));
}

void array::copy(vtkPoints* from, vtkPoints* to) {
    if (!from || !to || from == to) return;
    // Has to come before the copy, which keeps the type of its target; coordinates in double
    // precision are thus turned into floats.
    to->SetDataTypeToFloat();
    copy(from->GetData(), to->GetData());
    to->Modified();
}

namespace {

/// Gives `to` a new array for each of `from`, in its order and with its role.
template <class Make>
void EachArray(vtkDataSetAttributes* from, vtkDataSetAttributes* to, Make&& make) {
    // Empties `to` first, so it must not be the same object as `from`.
    to->Initialize();
    for (int i = 0; i < from->GetNumberOfArrays(); ++i) {
        vtkAbstractArray* const old = from->GetAbstractArray(i);
        const auto fresh = vtkSmartPointer<vtkAbstractArray>::Take(old->NewInstance());
        // Has to name the new array before it is added, because AddArray replaces an array of the
        // same name.
        make(old, fresh.Get());
        const int at = to->AddArray(fresh);
        if (const int role = from->IsArrayAnAttribute(i); role >= 0) to->SetActiveAttribute(at, role);
    }
}

}  // namespace

// Arrays that don't hold numbers, such as strings, have no plain bytes to copy and are left to
// VTK.
void array::copy(vtkDataSetAttributes* from, vtkDataSetAttributes* to) {
    EachArray(from, to, [](vtkAbstractArray* old, vtkAbstractArray* fresh) {
        if (auto* const numbers = vtkArrayDownCast<vtkDataArray>(old))
            copy(numbers, vtkArrayDownCast<vtkDataArray>(fresh));
        else
            fresh->DeepCopy(old);
    });
}

namespace {

/// New arrays of `count` tuples; row(array, i) is the old place of the i-th one.
template <class Row>
void Subset(vtkDataSetAttributes* from, long count, vtkDataSetAttributes* to, Row&& row) {
    EachArray(from, to, [&](vtkAbstractArray* old, vtkAbstractArray* fresh) {
        fresh->SetName(old->GetName());
        fresh->SetNumberOfComponents(old->GetNumberOfComponents());
        fresh->SetNumberOfTuples(count);
        // The bytes of a tuple: three floats take 12, so tuple 5 starts at byte 60.
        const std::size_t size = static_cast<std::size_t>(old->GetDataTypeSize()) * old->GetNumberOfComponents();
        if (!vtkArrayDownCast<vtkDataArray>(old) || size == 0) {
            for (long i = 0; i < count; ++i) fresh->SetTuple(i, row(old, i), old);
            return;
        }
        const auto* const source = static_cast<const char*>(old->GetVoidPointer(0));
        auto* const target = static_cast<char*>(fresh->GetVoidPointer(0));
        const long long last = old->GetNumberOfTuples();
        alg::parallel_for(count, [&](long i) {
            // A row outside the array gives zeros. subset_cell_data relies on it for vertices and
            // lines, whose rows turn negative in arrays of triangles alone.
            if (const long long id = row(old, i); id >= 0 && id < last)
                std::memcpy(target + i * size, source + id * size, size);
            else
                std::memset(target + i * size, 0, size);
        });
    });
}

}  // namespace

void array::subset(vtkDataSetAttributes* from, std::span<const int> ids, vtkDataSetAttributes* to) {
    Subset(from, static_cast<long>(ids.size()), to, [&](vtkAbstractArray*, long i) { return ids[i]; });
}

// The ids must all exist, as they aren't checked here, unlike those of numeric attributes.
vtkSmartPointer<vtkPoints> array::subset(vtkPoints* from, std::span<const int> ids) {
    const auto to = vtkSmartPointer<vtkPoints>::New();
    vtkNew<vtkFloatArray> coordinates;
    // Must be set before SetData, because vtkPoints accepts only arrays with three components.
    coordinates->SetNumberOfComponents(3);
    Size(coordinates.GetPointer(), 3 * static_cast<long long>(ids.size()));
    to->SetData(coordinates);
    const auto source = range::points(from), target = range::points(to);
    alg::parallel_for(static_cast<long>(ids.size()), [&](long i) { target[i] = source[ids[i]]; });
    return to;
}

// Cells keep their number and their length, even if corners fall together: a line {4, 7, 9} whose
// points 4 and 7 both become 0 and 9 becomes 1 turns into {0, 0, 1}. `forward` must have a new id
// for each point used. Null or no cells give an empty array, not null.
cells_ptr array::remap(vtkCellArray* from, std::span<const int> forward) {
    const auto to = cells_ptr::New();
    if (!from || from->GetNumberOfCells() == 0) return to;
    const range::cells cells(from);
    vtkNew<vtkTypeInt64Array> offsets, ids;
    Size(offsets.GetPointer(), cells.size() + 1);
    Size(ids.GetPointer(), static_cast<long long>(cells.ids().size()));
    long long* const offset = offsets->GetPointer(0);
    long long* const id = ids->GetPointer(0);
    alg::parallel_for(cells.size() + 1, [&](long i) { offset[i] = cells.offset(i); });
    alg::parallel_for(static_cast<long>(cells.ids().size()), [&](long i) { id[i] = forward[cells.ids()[i]]; });
    to->SetData(offsets, ids);
    return to;
}

namespace {

/// The rows that some kinds of cells have in the cell data.
std::vector<int> Rows(vtkPolyData* mesh, unsigned topos) {
    // `row` moves on for the kinds that aren't chosen too, since their rows are still in the data.
    // With 2 vertices, 1 line and 3 triangles, choosing vertices and polygons gives {0, 1, 3, 4,
    // 5}.
    std::vector<int> rows;
    int row = 0;
    for (const auto& [kind, count] :
         {std::pair(vertices, mesh->GetNumberOfVerts()), std::pair(lines, mesh->GetNumberOfLines()),
          std::pair(polygons, mesh->GetNumberOfPolys())})
        for (vtkIdType i = 0; i < count; ++i, ++row)
            if (topos & kind) rows.push_back(row);
    return rows;
}

}  // namespace

// Decides for each array on its own which rows it has. With 2 vertices, 1 line and 3 triangles,
// cell 4 is tuple 4 in an array of 6 tuples, but tuple 4 - 3 = 1 in an array of 3. Cell 1, a
// vertex, becomes -2 there and gets zeros. `to` must not be the cell data of the input.
void poly::subset_cell_data(vtkPolyData* input, std::span<const int> cells, vtkCellData* to) {
    const long long polys = input->GetNumberOfPolys(), before = input->GetNumberOfVerts() + input->GetNumberOfLines();
    Subset(input->GetCellData(), static_cast<long>(cells.size()), to,
           [&](vtkAbstractArray* old, long i) { return cells[i] - (old->GetNumberOfTuples() == polys ? before : 0); });
}

void poly::copy(vtkPolyData* input, vtkPolyData* output, bool attributes, unsigned topos) {
    vtkNew<vtkPoints> points;
    array::copy(input->GetPoints(), points);
    const auto cells = [&](unsigned kind, vtkIdType count, vtkCellArray* from) {
        const auto to = cells_ptr::New();
        if ((topos & kind) && count > 0) to->DeepCopy(from);
        return to;
    };
    const cells_ptr polys = cells(polygons, input->GetNumberOfPolys(), input->GetPolys());
    const cells_ptr verts = cells(vertices, input->GetNumberOfVerts(), input->GetVerts());
    const cells_ptr polylines = cells(lines, input->GetNumberOfLines(), input->GetLines());
    vtkNew<vtkPointData> pointData;
    vtkNew<vtkCellData> cellData;
    if (attributes) {
        array::copy(input->GetPointData(), pointData);
        // If no cell was left out, the rows are the same and whole arrays can be copied. Strips
        // count among the input's cells but aren't copied, so a mesh with strips takes the other
        // way and loses their rows.
        const long long kept = polys->GetNumberOfCells() + verts->GetNumberOfCells() + polylines->GetNumberOfCells();
        if (kept == input->GetNumberOfCells())
            array::copy(input->GetCellData(), cellData);
        else
            subset_cell_data(input, Rows(input, topos), cellData);
    }
    Replace(output, points, polys, verts, polylines, pointData, cellData);
}

// Each corner goes from the new triangle to the old one and from its old point to the new one. The
// points of chosen triangles must therefore be kept or lead to kept ones; otherwise the old point
// count would end up as an id.
void poly::subset_polys(vtkPolyData* input, vtkPolyData* output, const mapping_t& triangles, const mapping_t& points,
                        bool attributes) {
    const auto old = range::triangles(input);
    const cells_ptr polys = memory::make_uninitialized_polys(static_cast<long long>(triangles.inverse.size()));
    const auto kept = range::triangles(polys);
    alg::parallel_for(static_cast<long>(kept.size()), [&](long i) {
        for (int corner = 0; corner < 3; ++corner) kept[i][corner] = points.forward[old[triangles.inverse[i]][corner]];
    });
    const auto newPoints = array::subset(input->GetPoints(), points.inverse);
    vtkNew<vtkPointData> pointData;
    vtkNew<vtkCellData> cellData;
    if (attributes) {
        array::subset(input->GetPointData(), points.inverse, pointData);
        const int before = static_cast<int>(input->GetNumberOfVerts() + input->GetNumberOfLines());
        buffer<int> rows(triangles.inverse.size());
        // Triangle numbers become cell numbers: behind 4 vertices and lines, triangle 2 is cell 6.
        for (std::size_t i = 0; i < rows.size(); ++i) rows[i] = triangles.inverse[i] + before;
        subset_cell_data(input, rows, cellData);
    }
    Replace(output, newPoints, polys, cells_ptr::New(), cells_ptr::New(), pointData, cellData);
}

// Only undefined coordinates count; infinite ones stay. If there are none, the output becomes a
// full copy, or stays untouched when it is the input.
bool poly::remove_polys_with_nans(vtkPolyData* input, vtkPolyData* output, bool attributes) {
    const auto points = range::points(input);
    buffer<unsigned char> keep(points.size());
    alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        keep[i] = !std::isnan(points[i].x) && !std::isnan(points[i].y) && !std::isnan(points[i].z);
    });
    if (std::find(keep.begin(), keep.end(), 0) == keep.end()) {
        if (input != output) copy(input, output, attributes);
        return false;
    }
    const auto triangles = range::triangles(input);
    buffer<unsigned char> keepTriangle(triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const auto [a, b, c] = triangles[i];
        keepTriangle[i] = keep[a] && keep[b] && keep[c];
    });
    // The points are chosen by their coordinates alone, so those that lose all their triangles
    // remain.
    subset_polys(input, output, alg_r::mapping_from_mask(keepTriangle), alg_r::mapping_from_mask(keep), attributes);
    return true;
}

}  // namespace vtk
}  // namespace ml
