/*
 * Keeps the cages of the selected meshes and turns mouse events into moves of one cage point.
 * Changes to the document's objects or to the selection lead to LoadCages, which leaves the list
 * alone while m_dragging is set.
 */
#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/sculpt/ControlCage.h"

/// Deforms whole meshes: each selected one stands in a cage, whose control points can be dragged in space.
class xMeshGlobalReshapeCPSelectionWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{15};

    xMeshGlobalReshapeCPSelectionWidget();
    ~xMeshGlobalReshapeCPSelectionWidget() override;

    const std::vector<std::shared_ptr<ControlCage>>& GetCages() const { return m_cages; }

    QString GetLabel() const override { return QObject::tr("Global Geometry Transform"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    // Indices into m_cages and into that cage's points, good only for the present list. Both are
    // -1 when nothing is under the mouse.
    struct Under {
        int cage = -1, point = -1;
        bool operator==(const Under&) const = default;
    };
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override { LoadCages(); }
    void OnObjectsSelectionChange(IxObjectsChangeEvent*) override { LoadCages(); }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty) override;

    void LoadCages();
    Under Find(int x, int y, const xViewWidget* view) const;
    void Show(const xViewWidget* view);

    std::vector<std::shared_ptr<ControlCage>> m_cages;
    // Show refills these in place; the actors made in the constructor keep drawing the same three
    // objects.
    vtkNew<vtkPolyData> m_balls, m_active, m_disc;
    ToolActors m_actors{TRenderingLayer::Overlay};
    Under m_hovered;
    // Where the mouse was at the last event of a drag, in the world; set anew by each press.
    ml::vec3d m_last;
    bool m_dragging = false;
};
