#pragma once

#include <vtkTransform.h>

#include <functional>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/views/xToolInput.h"

class xCallbackCommand;

/// Handles around an object: three rings turn it, six arrows push it along its axes, and the ball in its middle follows
/// the mouse. Each drag is one step of the object, and tells how far it has led. A part for tools, in the space view.
class xMeshLabelTransformWidget : public xToolInput {
public:
    explicit xMeshLabelTransformWidget(xVisualObject* object);
    ~xMeshLabelTransformWidget() override;
    xMeshLabelTransformWidget(const xMeshLabelTransformWidget&) = delete;
    xMeshLabelTransformWidget& operator=(const xMeshLabelTransformWidget&) = delete;

    std::function<void()> OnTransformStart;                 ///< the step is recorded, the object still in its place
    std::function<void(vtkTransform*)> OnTransformChanged;  ///< by how much the object has moved, in the world
    std::function<void()> OnTransformEnd;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget*) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) {
        m_actors.OnViewWidgetEvent(view, event);
        m_value.OnViewWidgetEvent(view, event);
    }

private:
    /// Handles by their numbers: rings 0 to 2, arrows 3 to 8, two for each axis, and the ball.
    static constexpr int Arrows = 3, Ball = 9, Count = 10;

    void Layout();
    int Find(int x, int y, const xViewWidget* view) const;
    void Highlight(int handle);
    /// Where the held handle is dragged to.
    ml::vec3d Target(int x, int y, const xViewWidget* view) const;
    void Move(const ml::vec3d& target);
    ml::vec3d Center() const;
    ml::vec3d Axis(int handle) const;

    xVisualObject* const m_object;
    const qv::is_live_t m_alive;
    vtkSmartPointer<xCallbackCommand> m_follow;
    vtkNew<vtkTransform> m_frame;
    vtkNew<vtkPolyData> m_shapes[Count];
    ToolActors m_actors;
    double m_radius = 10, m_size = 1;
    ToolLabels m_value;
    double m_way = 0;  ///< since the press: mm, or degrees
    ml::vec3d m_last;
    int m_active = -1;
    bool m_dragging = false, m_moved = false;
};
