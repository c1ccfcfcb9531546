#pragma once

#include <memory>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/sculpt/xFreeFormTool.h"

/// A mesh object under the brush. Between the dabs of a stroke only what the brush touches is brought up to date, the
/// rest once the stroke ends. While it lives, undo keeps its tables too.
class SculptedMesh {
public:
    explicit SculptedMesh(xMeshLabel* object);
    ~SculptedMesh();
    SculptedMesh(const SculptedMesh&) = delete;
    SculptedMesh& operator=(const SculptedMesh&) = delete;

    bool IsAlive() const { return static_cast<bool>(m_alive); }
    xMeshLabel* GetObject() const { return m_object; }
    /// Made anew when somebody else has changed the mesh.
    xml::xFreeFormTool& GetTool();

    ml::vec3f ToMesh(const ml::vec3d& place) const;
    ml::vec3d ToWorld(const ml::vec3f& place) const;
    /// A way in the world, not a place.
    ml::vec3f WayToMesh(const ml::vec3d& way) const;

    /// Cuts triangles under the brush that are too coarse for it, or have been drawn out. The vertex may get another
    /// number.
    void Refine(int& vertex, const ml::vec3f& centre, float radius);
    /// Takes a tenth of the triangles out, as long as they are fine for the brush.
    void Coarsen(int& vertex, const ml::vec3f& centre, float radius);

    void BeginStroke(xView* view);
    /// After each dab. Slices have to be cut again, space views see the mesh itself.
    void Refresh(xView* view);
    /// Records what has changed in the open step, or takes it back. When somebody else has changed the mesh meanwhile,
    /// neither can be done, and it stays as it is.
    void EndStroke(bool keep = true);
    bool IsInStroke() const { return m_inStroke; }
    /// Nobody else has changed the mesh since the tool was made.
    bool IsCurrent() const;

private:
    class Undo;
    void UpdateCurvature();

    xMeshLabel* const m_object;
    const qv::is_live_t m_alive;
    vtkSmartPointer<xPolyData> m_mesh;
    std::unique_ptr<xml::xFreeFormTool> m_tool;
    bool m_inStroke = false;
};
