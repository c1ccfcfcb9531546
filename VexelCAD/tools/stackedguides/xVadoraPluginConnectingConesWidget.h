#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

/// Puts cones onto the carrier guide, which hold the prosthesis. Those that stand there are chosen by a click and
/// follow the mouse when they are dragged.
class xVadoraPluginConnectingConesWidget : public PlacingTool {
public:
    static constexpr TTool Kind{170};

    explicit xVadoraPluginConnectingConesWidget(xMeshLabel*)
        : PlacingTool(TCADObjectType{18},
                      QObject::tr("Add a cone and click its place on the guide. Drag one to move it.")) {}

    /// In the order of the list.
    void SetCones(std::vector<vtkActor*> cones) { m_cones = std::move(cones); }
    std::function<void(int row)> Chosen;
    /// The drag of that one begins where the mouse is on it; `Place` has to be called for it.
    std::function<void(int row, const ml::vec3d& at)> Taken;

    QString GetLabel() const override { return QObject::tr("Connecting Cones"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    std::vector<vtkActor*> m_cones;
    int m_held = -1;
    ml::vec3d m_grip;
};
