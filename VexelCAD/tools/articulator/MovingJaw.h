#pragma once

#include <vtkMatrix4x4.h>

#include <memory>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/tools/base/BorrowedLook.h"

/// Objects that are seen to move, while those of the document keep their places: copies that share their meshes stand
/// in for them. A part for tools.
class MovingJaw {
public:
    /// Those that nobody sees are left out.
    explicit MovingJaw(const std::vector<xMeshLabel*>& objects);

    /// From where the objects are.
    void Move(const teeth::ToothPose& by) const;
    /// What stands in for the object; null when it is none of them.
    std::shared_ptr<xMeshLabel> Find(int object) const;
    void OnViewWidgetEvent(xView* view, TViewEvent event) const;

private:
    struct StandIn {
        int object;
        vtkSmartPointer<vtkMatrix4x4> rest;
        std::shared_ptr<xMeshLabel> shape;
        std::unique_ptr<BorrowedLook> hidden;
    };
    std::vector<StandIn> m_shapes;
};
