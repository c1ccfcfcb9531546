#pragma once

#include <QByteArray>
#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkDataArray;
class vtkUnsignedCharArray;

/// The body of a plan item: triangles in millimetres, its axis along z with the top at the highest z. It never changes,
/// so that items, views and undo states share it.
class ItemMesh {
public:
    /// `colors` hold red, green and blue of each point; others than that count as none.
    ItemMesh(const std::vector<ml::vec3f>& points, const std::vector<ml::triangle_ids>& triangles,
             vtkDataArray* colors = nullptr);

    /// Binary or text STL, as library meshes come.
    static Result<std::shared_ptr<const ItemMesh>> FromStl(const QByteArray& bytes);
    QByteArray ToStl() const;  ///< binary
    /// The same in the form that keeps everything: PLY for meshes with colours, else STL.
    static Result<std::shared_ptr<const ItemMesh>> FromFile(const QByteArray& bytes);
    QByteArray ToFile() const;
    const char* FileSuffix() const { return Colors() ? ".ply" : ".stl"; }

    std::span<const ml::vec3f> Points() const { return m_mesh->Points(); }
    std::span<const ml::triangle_ids> Triangles() const { return m_mesh->Triangles(); }
    vtkUnsignedCharArray* Colors() const;  ///< null for most
    const ml::box3f& Bounds() const { return m_bounds; }
    double Height() const { return m_bounds.max.z - m_bounds.min.z; }
    /// Cubic millimetres. Holes count as closed by flat lids; `closed` tells that there are none.
    double Volume(bool& closed) const;
    const ml::rtree::triangles& Tree() const;
    /// For drawing: with normals that keep sharp edges sharp.
    vtkPolyData* Shape() const;
    /// The same with about a thousand triangles, for pictures that must be fast.
    vtkPolyData* CoarseShape() const;

private:
    void Paint(xPolyData& shape) const;

    xPolyDataPtr m_mesh;
    ml::box3f m_bounds;
    mutable std::shared_ptr<const ml::rtree::triangles> m_tree;
    mutable xPolyDataPtr m_shape, m_coarse;
};
using ItemMeshPtr = std::shared_ptr<const ItemMesh>;
