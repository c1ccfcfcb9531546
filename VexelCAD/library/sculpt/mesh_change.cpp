/*
 * Treats the arrays of a mesh as rows of bytes and builds on them an undo that holds just the rows
 * that changed. A recorder copies a row before its first change, and finish hands the copies over
 * as a mesh_change with the counts of both states. Its swap exchanges these rows with those in the
 * mesh, so one object leads back and forth in turn. Rows are found by number alone, so the mesh
 * must be in the state that the change was last left with.
 */
#include "VexelCAD/library/sculpt/mesh_change.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cstring>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::sculpt {
namespace {

/// Keeps what is there. Room for a quarter more saves the next copies.
void resize(vtkDataArray* array, vtkIdType count) {
    // GetSize counts values, not tuples. An array full with 1000 points of 3 components that is to
    // take 1001 gets room for 1251.
    if (count * array->GetNumberOfComponents() > array->GetSize()) array->Resize(count + count / 4);
    array->SetNumberOfTuples(count);
}

// A name is needed to find the column again, and one plain block of memory because a row is
// addressed as data + id * width.
bool is_carried(vtkPointData* data, int i) {
    vtkDataArray* const array = data->GetArray(i);
    return array && array != data->GetNormals() && array->GetName() && array->HasStandardMemoryLayout();
}

}  // namespace

// Coordinates come first, which recorder::original relies on. The pointers hold only until an
// array is resized, so the columns must be asked for again after that.
std::vector<mesh_rows::column> mesh_rows::points() const {
    std::vector<column> columns{{"", static_cast<std::byte*>(m_mesh->GetPoints()->GetVoidPointer(0)), sizeof(vec3f)}};
    if (!m_protection.empty()) columns.push_back({"", reinterpret_cast<std::byte*>(m_protection.data()), 1});
    vtkPointData* const data = m_mesh->GetPointData();
    for (int i = 0; i < data->GetNumberOfArrays(); ++i)
        if (is_carried(data, i)) {
            vtkDataArray* const array = data->GetArray(i);
            columns.push_back({array->GetName(), static_cast<std::byte*>(array->GetVoidPointer(0)),
                               static_cast<std::size_t>(array->GetNumberOfComponents()) * array->GetDataTypeSize()});
        }
    return columns;
}

mesh_rows::column mesh_rows::triangles() const {
    return {"", reinterpret_cast<std::byte*>(m_mesh->Triangles().data()), sizeof(triangle_ids)};
}

int mesh_rows::point_count() const {
    return static_cast<int>(m_mesh->GetNumberOfPoints());
}

int mesh_rows::triangle_count() const {
    return static_cast<int>(m_mesh->GetNumberOfPolys());
}

void mesh_rows::resize_points(int count) const {
    resize(m_mesh->GetPoints()->GetData(), count);
    vtkPointData* const data = m_mesh->GetPointData();
    // Normals are not carried as rows but still need a tuple for each point.
    for (int i = 0; i < data->GetNumberOfArrays(); ++i)
        if (is_carried(data, i) || data->GetArray(i) == data->GetNormals()) resize(data->GetArray(i), count);
    // An empty protection means that there is none, and it stays empty.
    if (!m_protection.empty()) m_protection.resize(count);
}

void mesh_rows::resize_triangles(int count) const {
    vtkCellArray* const polys = m_mesh->GetPolys();
    // Read first, as the resize below changes what it is counted from.
    const int before = triangle_count();
    resize(polys->GetConnectivityArray64(), 3LL * count);
    // There is one offset more than triangles: two triangles have 0, 3 and 6. Those of the
    // triangles that stay are right already.
    resize(polys->GetOffsetsArray64(), count + 1LL);
    for (int i = before + 1; i <= count; ++i) polys->GetOffsetsArray64()->SetValue(i, 3LL * i);
    if (auto* const normals = m_mesh->GetCellData()->GetNormals()) resize(normals, count);
    // The cells that VTK built from the old triangles no longer fit.
    m_mesh->DeleteCells();
}

void mesh_rows::mark_modified(bool triangles) const {
    m_mesh->PointsModified();
    if (triangles) m_mesh->PolysModified();
    if (vtkDataArray* const picture = m_mesh->GetPointData()->GetTCoords()) picture->Modified();
}

bool mesh_change::empty() const {
    // Added points leave no ids, since they have no old values; only the counts tell of them.
    return m_points.ids.empty() && m_points.count == m_points.other && !changes_triangles();
}

// Counts ids and values, not the names or spare capacity.
std::size_t mesh_change::memory() const {
    std::size_t bytes = sizeof *this;
    for (const rows* part : {&m_points, &m_triangles}) {
        bytes += part->ids.size() * sizeof(int);
        for (const auto& values : part->values) bytes += values.size();
    }
    return bytes;
}

// Saves the rows that are about to be overwritten or cut off, has `resize` bring the mesh to the
// kept count, then writes the kept rows.
template <class Resize>
void mesh_change::swap(rows& kept, int now, const std::vector<mesh_rows::column>& before, Resize&& resize) {
    rows back{now, kept.count, {}, kept.names, {}};
    // Ids past the mesh's end have nothing to save, and those from kept.count on are about to go.
    // If 8 elements are kept with the ids {2} and the mesh has 10, `back` gets {2, 8, 9}; the way
    // back, with 8 in the mesh, gives {2}.
    for (const int id : kept.ids)
        if (id < now) back.ids.push_back(id);
    for (int id = kept.count; id < now; ++id) back.ids.push_back(id);
    // A column that somebody has taken out meanwhile has nothing to keep.
    const auto find = [&](const std::vector<mesh_rows::column>& columns, std::size_t i) -> const mesh_rows::column* {
        return i < columns.size() && columns[i].name == kept.names[i] ? &columns[i] : nullptr;
    };
    for (std::size_t i = 0; i < kept.names.size(); ++i) {
        auto& values = back.values.emplace_back();
        if (const auto* column = find(before, i)) {
            values.resize(back.ids.size() * column->width);
            for (std::size_t k = 0; k < back.ids.size(); ++k)
                std::memcpy(&values[k * column->width], column->data + back.ids[k] * column->width, column->width);
        }
    }
    // The resize may move the arrays, so the pointers in `before` are not used after it.
    const std::vector<mesh_rows::column> after = resize(kept.count);
    for (std::size_t i = 0; i < kept.names.size(); ++i)
        if (const auto* column = find(after, i); column && kept.values[i].size() == kept.ids.size() * column->width)
            for (std::size_t k = 0; k < kept.ids.size(); ++k)
                std::memcpy(column->data + kept.ids[k] * column->width, &kept.values[i][k * column->width],
                            column->width);
    kept = std::move(back);
}

void mesh_change::swap(const mesh_rows& mesh) {
    swap(m_points, mesh.point_count(), mesh.points(), [&](int count) {
        mesh.resize_points(count);
        return mesh.points();
    });
    const bool triangles = changes_triangles();
    mesh.mark_modified(triangles);
    if (!triangles) return;
    swap(m_triangles, mesh.triangle_count(), {mesh.triangles()}, [&](int count) {
        mesh.resize_triangles(count);
        return std::vector{mesh.triangles()};
    });
}

// The columns are fixed here and later found by index, so they must stay the same until finish.
// The mesh and its protection are only referred to and must outlive the recorder.
recorder::recorder(const mesh_rows& mesh)
    : m_mesh(mesh), m_pointRow(mesh.point_count(), -1), m_triangleRow(mesh.triangle_count(), -1) {
    m_change.m_points.count = mesh.point_count();
    m_change.m_triangles.count = mesh.triangle_count();
    for (const auto& column : mesh.points()) m_change.m_points.names.push_back(column.name);
    m_change.m_points.values.resize(m_change.m_points.names.size());
    m_change.m_triangles.names = {""};
    m_change.m_triangles.values.resize(1);
}

void recorder::keep(std::span<const int> ids, std::vector<int>& rowOf, mesh_change::rows& kept,
                    const std::vector<mesh_rows::column>& columns) {
    for (const int id : ids) {
        // Elements added since the beginning have no old values. For the others the first call
        // counts, as a later one would copy values that have already changed.
        if (id >= static_cast<int>(rowOf.size()) || rowOf[id] >= 0) continue;
        rowOf[id] = static_cast<int>(kept.ids.size());
        kept.ids.push_back(id);
        for (std::size_t i = 0; i < kept.values.size(); ++i) {
            const std::byte* const row = columns[i].data + id * columns[i].width;
            kept.values[i].insert(kept.values[i].end(), row, row + columns[i].width);
        }
    }
}

// Null for a point that was not kept, be it unchanged or new. The pointer holds only until further
// points are kept, since the bytes may move then.
const float* recorder::original(int point) const {
    const int row = point < static_cast<int>(m_pointRow.size()) ? m_pointRow[point] : -1;
    if (row < 0) return nullptr;
    return reinterpret_cast<const float*>(&m_change.m_points.values[0][row * sizeof(vec3f)]);
}

// The final counts are known only now. The change is moved out, so the recorder is of no use
// afterwards.
mesh_change recorder::finish() {
    m_change.m_points.other = m_mesh.point_count();
    m_change.m_triangles.other = m_mesh.triangle_count();
    return std::move(m_change);
}

}  // namespace ml::sculpt
