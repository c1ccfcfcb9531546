#include "VexelView/items/ItemMesh.h"

#include <vtkPoints.h>
#include <vtkQuadricClustering.h>

#include <cstring>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/weld.h"

using ml::vec3f;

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

ItemMesh::ItemMesh(const std::vector<vec3f>& points, const std::vector<ml::triangle_ids>& triangles)
    : m_mesh(MakeMesh(points, triangles)) {
    for (const vec3f& p : points) m_bounds.add(p);
}

const ml::rtree::triangles& ItemMesh::Tree() const {
    if (!m_tree) m_tree = m_mesh->polygon_tree();
    return *m_tree;
}

vtkPolyData* ItemMesh::Shape() const {
    if (!m_shape) {
        m_shape = MakePolyData();
        m_shape->DeepCopy(m_mesh.get());
        m_shape->ComputeNormals(true);
    }
    return m_shape.get();
}

vtkPolyData* ItemMesh::CoarseShape() const {
    if (Triangles().size() < 2500) return Shape();
    if (!m_coarse) {
        const vec3f extent = m_bounds.max - m_bounds.min;
        const float cell = std::max({extent.x, extent.y, extent.z}) / 24;
        const auto count = [&](float side) { return std::max(2, int(std::ceil(side / cell))); };
        vtkNew<vtkQuadricClustering> clusters;
        clusters->SetInputData(m_mesh.get());
        clusters->AutoAdjustNumberOfDivisionsOff();
        clusters->SetNumberOfDivisions(count(extent.x), count(extent.y), count(extent.z));
        clusters->Update();
        m_coarse = MakePolyData();
        m_coarse->DeepCopy(clusters->GetOutput());
        m_coarse->ComputeNormals(false);
    }
    return m_coarse.get();
}

// Files. A binary STL has 80 free bytes, the number of triangles, and 50 bytes for each.

constexpr int HeaderSize = 84, RecordSize = 50;

QByteArray ItemMesh::ToStl() const {
    const auto points = Points();
    const auto triangles = Triangles();
    const std::uint32_t count = std::uint32_t(triangles.size());
    QByteArray bytes(80, 0);
    bytes.reserve(HeaderSize + RecordSize * int(count));
    bytes.append(reinterpret_cast<const char*>(&count), 4);
    for (const auto& [a, b, c] : triangles) {
        const vec3f corners[4] = {normalized(cross(points[b] - points[a], points[c] - points[a])), points[a], points[b],
                                  points[c]};
        bytes.append(reinterpret_cast<const char*>(corners), sizeof corners).append(2, 0);
    }
    return bytes;
}

static std::vector<vec3f> ReadCorners(const QByteArray& bytes) {
    std::vector<vec3f> corners;
    if (bytes.size() >= HeaderSize) {
        std::uint32_t count;
        std::memcpy(&count, bytes.constData() + 80, 4);
        if (HeaderSize + std::int64_t(count) * RecordSize <= bytes.size()) {
            corners.resize(std::size_t(count) * 3);
            for (std::size_t i = 0; i < count; ++i) {
                std::memcpy(&corners[3 * i], bytes.constData() + HeaderSize + i * RecordSize + 12, 36);
            }
            return corners;
        }
    }
    for (const QByteArray& line : bytes.split('\n')) {
        const QList<QByteArray> words = line.simplified().split(' ');
        if (words.size() == 4 && words[0] == "vertex") {
            corners.emplace_back(words[1].toFloat(), words[2].toFloat(), words[3].toFloat());
        }
    }
    return corners;
}

Result<ItemMeshPtr> ItemMesh::FromStl(const QByteArray& bytes) {
    const std::vector<vec3f> corners = ReadCorners(bytes);
    for (const vec3f& p : corners) {
        if (!std::isfinite(p.x + p.y + p.z)) return Fail(Failure::Kind::BadFile, "The mesh has undefined points.");
    }
    const auto first = ml::equal_points(corners);
    std::vector<long long> id(corners.size());
    std::vector<vec3f> points;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        if (first[i] == int(i)) {
            id[i] = (long long)(points.size());
            points.push_back(corners[i]);
        } else {
            id[i] = id[first[i]];
        }
    }
    std::vector<ml::triangle_ids> triangles;
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) triangles.push_back({id[i], id[i + 1], id[i + 2]});
    if (triangles.empty()) return Fail(Failure::Kind::BadFile, "The file holds no mesh.");
    return std::make_shared<const ItemMesh>(points, triangles);
}
