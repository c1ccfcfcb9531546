#pragma once

#include <memory>

#include "VexelCAD/document/objects/xMeshLabel.h"

class xMeanValueMeshDeform;

/// A box of 26 control points around a mesh object: corners, middles of edges and of faces. The whole mesh follows each
/// of them. The history keeps the points of the mesh, and while the cage lives its own as well.
class ControlCage : public std::enable_shared_from_this<ControlCage> {
public:
    explicit ControlCage(xMeshLabel* object);
    ~ControlCage();

    xMeshLabel* GetObject() const { return m_object; }
    /// False when the object is gone, or somebody else has changed its mesh; a new cage is needed then.
    bool IsCurrent() const;

    /// In the world.
    std::vector<ml::vec3d> GetPoints() const;
    void BeginMove();
    void Move(int point, const ml::vec3d& way);
    void EndMove();

private:
    class Undo;

    xMeshLabel* const m_object;
    const qv::is_live_t m_alive;
    vtkSmartPointer<vtkPoints> m_model;
    xPolyDataPtr m_cage;
    std::unique_ptr<xMeanValueMeshDeform> m_deform;
    unsigned long long m_time = 0;
};
