#pragma once

#include <vtkTransform.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

class xCallbackCommand;

/// Turns a mesh's own axes, which arrows show, while its surface stays where it is: by a ring that faces the viewer. A
/// part for tools, in the space view.
class xMeshLabelOrientateWidget : public xToolInput, private IxActiveCameraEvent {
public:
    explicit xMeshLabelOrientateWidget(xMeshLabel* label);
    ~xMeshLabelOrientateWidget() override;
    xMeshLabelOrientateWidget(const xMeshLabelOrientateWidget&) = delete;
    xMeshLabelOrientateWidget& operator=(const xMeshLabelOrientateWidget&) = delete;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    void OnActiveCameraChange(IxActiveCameraEvent*, xView* view) override;
    /// From the middle to the place under the mouse, in the plane of the ring.
    ml::vec3d WayTo(int x, int y, const xViewWidget* view) const;
    void Hover(bool on);
    /// As the object has them now.
    void TakeAxes();
    void ShowAxes();

    xMeshLabel* const m_label;
    const qv::is_live_t m_alive;
    vtkSmartPointer<xCallbackCommand> m_follow;
    vtkNew<vtkTransform> m_frame, m_axes, m_facing;
    vtkNew<vtkPolyData> m_ring, m_arrows[3], m_ball, m_line;
    ToolActors m_marks, m_ringActor{TRenderingLayer::Overlay};
    ml::vec3d m_center, m_last;
    double m_radius = 10, m_width = 1;
    bool m_over = false, m_dragging = false, m_turned = false;
};
