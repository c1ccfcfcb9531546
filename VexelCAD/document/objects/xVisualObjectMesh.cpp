/*
 * Hands out copies of the mesh, exchanges it, measures it and draws it into pictures. Whatever
 * needs the mesh in the world goes through GetTransformedMesh and so through GetMesh, which tells
 * observers about each copy. Previews and screenshots take their mesh from the mapper instead, so
 * an exchange has to reach the mapper too.
 */
#include <vtkOpenGLPolyDataMapper.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/objects/MeshHandedOut.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

void xVisualObject::GetMesh(xPolyData* target) const {
    xMeshLibrary::CopyMesh(m_mesh, target, false, false);
    Notify<MeshHandedOut>(target);
}

// Observers of GetMesh see the copy before it is moved, still in the object's frame.
void xVisualObject::GetTransformedMesh(xPolyData* target) const {
    GetMesh(target);
    target->TransformPoints(m_transform, false);
}

// Exchanges ownership without copying. The extra reference on the old mesh is the one that the
// caller's pointer takes over; without it, the assignment to m_mesh could delete the mesh that is
// about to be handed back. Take adopts the caller's reference without adding another.
void xVisualObject::SwapMesh(xPolyDataPtr& mesh) {
    xPolyData* ours = m_mesh;
    ours->Register(nullptr);
    m_mesh = vtkSmartPointer<xPolyData>::Take(mesh.release());
    mesh.reset(ours);
    SetMapperInput(m_mesh);
}

// Both ways pass the same version, so that their hashes follow one scheme. Only the placed one
// needs a copy.
unsigned long long xVisualObject::ComputeMeshHash(bool placed) const {
    constexpr int CurrentVersion = 4;
    if (!placed) return m_mesh->GetHash(CurrentVersion);
    const auto mesh = MakePolyData();
    GetTransformedMesh(mesh.get());
    return mesh->GetHash(CurrentVersion);
}

std::pair<bool, double> xVisualObject::ComputeVolume(bool closeHoles) const {
    const auto mesh = MakePolyData();
    GetTransformedMesh(mesh.get());
    std::vector<xPolyDataPtr> holes;
    if (closeHoles) xMeshLibrary::BoundaryEdges(mesh.get(), holes);
    if (holes.empty()) return {false, mesh->ComputeVolume()};
    // The fans add tetrahedra from one common point, which may lie anywhere; the first point keeps them small.
    const ml::vec3d apex(mesh->Points()[0]);
    double sixfold = 0;
    // Six times the signed volume of the tetrahedron between a triangle and the apex. With the
    // apex at zero, the corners (1, 0, 0), (0, 1, 0) and (0, 0, 1) add 1, which is a volume of
    // 1/6.
    const auto add = [&](const ml::vec3d& a, const ml::vec3d& b, const ml::vec3d& c) {
        sixfold += ml::dot(a - apex, ml::cross(b - apex, c - apex));
    };
    const auto points = mesh->Points();
    for (const auto& [a, b, c] : mesh->Triangles())
        add(ml::vec3d(points[a]), ml::vec3d(points[b]), ml::vec3d(points[c]));
    // A loop of four points gets four triangles around its mean; the index wraps, so the last one
    // joins point 3 to point 0. An empty loop adds nothing, and the lower limit of 1 avoids a
    // division by zero.
    for (const auto& hole : holes) {
        const auto loop = hole->Points();
        ml::vec3d middle;
        for (const auto& p : loop) middle += ml::vec3d(p);
        middle = middle / static_cast<double>(std::max<size_t>(loop.size(), 1));
        // The surface lies on the left of its boundary, so its patch runs the other way round.
        for (size_t i = 0; i < loop.size(); ++i)
            add(ml::vec3d(loop[(i + 1) % loop.size()]), ml::vec3d(loop[i]), middle);
    }
    // The sign only tells whether the triangles face outwards or inwards.
    return {true, std::abs(sixfold) / 6};
}

// The mapper is a new one because it holds graphics resources of the window it draws in. The mesh
// is shared, not copied.
vtkSmartPointer<vtkActor> xVisualObject::CreatePreviewActor() const {
    vtkNew<vtkOpenGLPolyDataMapper> mapper;
    mapper->SetInputData(m_mapper->GetInput());
    auto actor = vtkSmartPointer<vtkActor>::New();
    actor->SetMapper(mapper);
    xRenderer::CopyRenderingProperties(m_actor, actor, m_mapper, mapper, false, IsPicture(m.type));
    return actor;
}

QImage xVisualObject::GetScreenshot(int width, int height, const QColor& background, double zoom) {
    for (const Screenshot& s : m_screenshots)
        if (s.width == width && s.height == height) return s.image;
    TCameraParams camera;
    std::copy_n(std::begin({0., 1., 0.}), 3, camera.direction);
    std::copy_n(std::begin({0., 0., 1.}), 3, camera.viewUp);
    // From above, the line of sight is z itself, so y has to serve as the upward direction.
    if (m.type == TCADObjectType::TopPicture) {
        std::copy_n(std::begin({0., 0., -1.}), 3, camera.direction);
        std::copy_n(std::begin({0., 1., 0.}), 3, camera.viewUp);
    }
    if (m.type == TCADObjectType::LeftPicture) std::copy_n(std::begin({-1., 0., 0.}), 3, camera.direction);
    if (m.type == TCADObjectType::RightPicture) std::copy_n(std::begin({1., 0., 0.}), 3, camera.direction);
    const QImage image = RenderPicture({CreatePreviewActor()}, camera, width, height, background, zoom);
    constexpr size_t MostKept = 7;
    // The picture that was added first makes room, however recently it was asked for.
    if (m_screenshots.size() == MostKept) m_screenshots.erase(m_screenshots.begin());
    m_screenshots.push_back({width, height, image});
    return image;
}
