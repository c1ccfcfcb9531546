#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

class vtkDataArray;
class xPolyData;

namespace ml::sculpt {

/// The arrays of a mesh and its protection as rows of bytes, one for each point or triangle. Arrays grow in steps, so
/// that a few new elements cost no copy of all.
class mesh_rows {
public:
    mesh_rows(xPolyData* mesh, std::vector<unsigned char>& protection) : m_mesh(mesh), m_protection(protection) {}

    struct column {
        std::string name;  ///< of an array of the point data; empty for coordinates and protection
        std::byte* data;
        std::size_t width;
    };
    /// Coordinates, protection where there is some, and all point data but normals.
    std::vector<column> points() const;
    column triangles() const;
    int point_count() const;
    int triangle_count() const;
    /// What is added isn't written.
    void resize_points(int count) const;
    void resize_triangles(int count) const;
    /// What is drawn follows the arrays that are marked, not the mesh.
    void mark_modified(bool triangles) const;

private:
    xPolyData* m_mesh;
    std::vector<unsigned char>& m_protection;
};

/// What differs between two states of a mesh, while one of them is in the mesh: rows that have other values, and those
/// that only this state has. Taken back and made again as often as one likes, each state returns to the byte.
class mesh_change {
public:
    bool empty() const;
    bool changes_triangles() const { return !m_triangles.ids.empty() || m_triangles.count != m_triangles.other; }
    std::size_t memory() const;

    /// The elements that differ. Those from `count` on go, or come, with the swap.
    std::span<const int> points() const { return m_points.ids; }
    std::span<const int> triangles() const { return m_triangles.ids; }
    int point_count() const { return m_points.count; }
    int triangle_count() const { return m_triangles.count; }

    /// Puts this state into the mesh and keeps the one that was there.
    void swap(const mesh_rows& mesh);

private:
    friend class recorder;
    struct rows {
        int count = 0;         // of elements in this state
        int other = 0;         // and in the mesh
        std::vector<int> ids;  // all below `count`
        std::vector<std::string> names;
        std::vector<std::vector<std::byte>> values;  // by column
    };
    template <class Resize>
    static void swap(rows& kept, int now, const std::vector<mesh_rows::column>& before, Resize&& resize);

    rows m_points, m_triangles;
};

/// Remembers elements before they change for the first time.
class recorder {
public:
    explicit recorder(const mesh_rows& mesh);
    void keep_points(std::span<const int> ids) { keep(ids, m_pointRow, m_change.m_points, m_mesh.points()); }
    void keep_triangles(std::span<const int> ids) {
        keep(ids, m_triangleRow, m_change.m_triangles, {m_mesh.triangles()});
    }
    /// Where a point was when the recording began.
    const float* original(int point) const;
    mesh_change finish();

private:
    static void keep(std::span<const int> ids, std::vector<int>& rowOf, mesh_change::rows& kept,
                     const std::vector<mesh_rows::column>& columns);

    mesh_rows m_mesh;
    mesh_change m_change;
    std::vector<int> m_pointRow, m_triangleRow;
};

}  // namespace ml::sculpt
