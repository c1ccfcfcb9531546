/*
 * Holds a triangle mesh and derives from it what drawing, measuring and saving need. The search
 * tree and the two drawing shapes are made at the first request and kept. The shapes are separate
 * copies, because computing normals or merging points changes the numbering of points, and their
 * colours are then taken from the nearest points of the original. The readers for both file forms
 * end in one function that checks the result and builds the item.
 */
#include "VexelView/items/ItemMesh.h"

#include <vtkPoints.h>
#include <vtkQuadricClustering.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3f;

// Keeps the order of the points, on which the triangles' ids and the one-to-one copy of colours
// depend.
static xPolyDataPtr MakeMesh(std::span<const vec3f> points, const std::vector<ml::triangle_ids>& triangles) {
    xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> coordinates;
    coordinates->SetNumberOfPoints(vtkIdType(points.size()));
    for (std::size_t i = 0; i < points.size(); ++i) {
        coordinates->SetPoint(vtkIdType(i), points[i].x, points[i].y, points[i].z);
    }
    mesh->SetPoints(coordinates);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

/// Three numbers for each point of `mesh`: those of point `from(i)`.
template <class From>
static void SetColors(xPolyData& mesh, vtkUnsignedCharArray& colors, From&& from) {
    vtkNew<vtkUnsignedCharArray> own;
    own->SetName(xArrayNames::Colors);
    own->SetNumberOfComponents(3);
    own->SetNumberOfTuples(mesh.GetNumberOfPoints());
    // The source may have more than three channels, and the rest is dropped. With four, point 5 is
    // read from byte 20 and written to byte 15.
    const int channels = colors.GetNumberOfComponents();
    for (vtkIdType i = 0; i < mesh.GetNumberOfPoints(); ++i)
        std::copy_n(colors.GetPointer(channels * from(i)), 3, own->GetPointer(3 * i));
    mesh.GetPointData()->AddArray(own);
}

ItemMesh::ItemMesh(const std::vector<vec3f>& points, const std::vector<ml::triangle_ids>& triangles,
                   vtkDataArray* colors)
    : m_mesh(MakeMesh(points, triangles)) {
    for (const vec3f& p : points) m_bounds.add(p);
    // The cast gives null for a null array or another number type, so such colours are passed over
    // without an error.
    auto* const given = vtkArrayDownCast<vtkUnsignedCharArray>(colors);
    if (given && given->GetNumberOfComponents() >= 3 && given->GetNumberOfTuples() == vtkIdType(points.size()))
        SetColors(*m_mesh, *given, [](vtkIdType i) { return i; });
}

vtkUnsignedCharArray* ItemMesh::Colors() const {
    return vtkArrayDownCast<vtkUnsignedCharArray>(m_mesh->GetPointData()->GetArray(xArrayNames::Colors));
}

/// A shape made of it has other points: some are doubled along sharp edges, or several became one.
void ItemMesh::Paint(xPolyData& shape) const {
    vtkUnsignedCharArray* const colors = Colors();
    if (!colors || shape.GetNumberOfPoints() == 0) return;
    std::vector<long long> nearest;
    // Gives an id in m_mesh for each point of the shape, which serves as the index into the
    // colours.
    xMeshLibrary::PointOnMeshIds(m_mesh.get(), shape.GetPoints(), nearest);
    SetColors(shape, *colors, [&](vtkIdType i) { return nearest[i]; });
}

const ml::rtree::triangles& ItemMesh::Tree() const {
    if (!m_tree) m_tree = m_mesh->polygon_tree();
    return *m_tree;
}

double ItemMesh::Volume(bool& closed) const {
    const xPolyDataPtr whole = xMeshLibrary::CloseMeshBoundaryLoopsSimpleFlat(m_mesh.get());
    // Lids add polygons, so an unchanged count means that there was nothing to close.
    closed = whole->GetNumberOfPolys() == m_mesh->GetNumberOfPolys();
    // The sign depends on which way the triangles are wound; only the size matters here.
    return std::abs(whole->ComputeVolume());
}

vtkPolyData* ItemMesh::Shape() const {
    if (!m_shape) {
        m_shape = MakePolyData();
        m_shape->DeepCopy(m_mesh.get());
        // Comes before Paint, since it may double points and the colours need one entry for each
        // point there is in the end.
        m_shape->ComputeNormals(true);
        Paint(*m_shape);
    }
    return m_shape.get();
}

vtkPolyData* ItemMesh::CoarseShape() const {
    // Small meshes are fast enough as they are, and the caller gets the same object as from Shape.
    if (Triangles().size() < 2500) return Shape();
    if (!m_coarse) {
        const vec3f extent = m_bounds.max - m_bounds.min;
        // The longest side gets 24 cells and the others as many of that size as they need, but at
        // least 2. A body of 4 x 4 x 12 mm has cells of 0.5 mm and 8 x 8 x 24 divisions.
        const float cell = std::max({extent.x, extent.y, extent.z}) / 24;
        const auto count = [&](float side) { return std::max(2, int(std::ceil(side / cell))); };
        vtkNew<vtkQuadricClustering> clusters;
        clusters->SetInputData(m_mesh.get());
        // Otherwise VTK may change the divisions to suit the number of points.
        clusters->AutoAdjustNumberOfDivisionsOff();
        clusters->SetNumberOfDivisions(count(extent.x), count(extent.y), count(extent.z));
        clusters->Update();
        m_coarse = MakePolyData();
        m_coarse->DeepCopy(clusters->GetOutput());
        m_coarse->ComputeNormals(false);
        Paint(*m_coarse);
    }
    return m_coarse.get();
}

QByteArray ItemMesh::ToStl() const {
    return xFileUtils::LoadSTLToStreamData(m_mesh.get());
}

QByteArray ItemMesh::ToFile() const {
    return Colors() ? xFileUtils::LoadPLYToStreamData(m_mesh.get()) : ToStl();
}

// Passes a reader's failure on with its kind kept. A file from which undefined points had to be
// removed is refused, not taken in part. Points and triangles are copied, so the reader's mesh may
// go afterwards.
static Result<ItemMeshPtr> Take(const Result<xFileUtils::MeshFile>& read) {
    if (!read) return Fail(read.error().kind, "The mesh can't be read: " + read.error().text + ".");
    if (read->invalidPointsRemoved) return Fail(Failure::Kind::BadFile, "The mesh has undefined points.");
    const auto points = read->mesh->Points();
    const auto triangles = read->mesh->Triangles();
    return std::make_shared<const ItemMesh>(std::vector(points.begin(), points.end()),
                                            std::vector(triangles.begin(), triangles.end()),
                                            read->mesh->GetPointData()->GetArray(xArrayNames::Colors));
}

Result<ItemMeshPtr> ItemMesh::FromStl(const QByteArray& bytes) {
    return Take(xFileUtils::LoadSTLFromStreamData({bytes.constData(), std::size_t(bytes.size())}));
}

Result<ItemMeshPtr> ItemMesh::FromFile(const QByteArray& bytes) {
    // PLY files begin with these letters; anything else is read as STL.
    if (!bytes.startsWith("ply")) return FromStl(bytes);
    return Take(xFileUtils::LoadPLYFromStreamData({bytes.constData(), std::size_t(bytes.size())}, {}, true));
}
