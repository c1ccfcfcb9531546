#pragma once

#include <QPointer>

#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

class xScalarBar;

/// Shows from where a part is put onto a model, as an arrow, and tints what it can't reach from there. The direction
/// leads away from the jaw; the object keeps it. The page that starts the tool has the controls.
class xVolumeUndercutWidget : public xWidget {
public:
    static constexpr TTool Kind{35};

    explicit xVolumeUndercutWidget(xMeshLabel* model);
    ~xVolumeUndercutWidget() override;

    xMeshLabel* GetModel() const { return m_model; }
    ml::vec3d GetDirection() const { return ml::vec3d(m_model->GetUndercutDirection()); }
    void SetDirection(const ml::vec3d& direction);
    /// Colours undercuts by their depth in place of the tint, with a legend, on which the mouse wheel changes the
    /// scale; those up to `offset` mm deep are left out.
    void ShowDepths(float offset);
    /// Towards whoever looks at the space view.
    void SetInsertDirectionFromView();

    /// The user has dragged the arrow into another direction. The tool may be ended only after that.
    std::function<void()> Dragged;

    QString GetLabel() const override { return QObject::tr("Undercut Generation"); }
    /// It has no steps of its own, and stands beside the work on others.
    bool IgnoreUndoWidget() const override { return true; }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Update();
    ml::vec3d Middle() const;
    /// From the middle of the model to the arrow's end, which the mouse drags.
    double Reach() const { return 1.5 * m_model->GetRadius(); }
    bool IsOverArrow(int x, int y, const xViewWidget* view) const;

    xMeshLabel* m_model;
    std::shared_ptr<xPolyData> m_copy;
    AreaOverlay m_overlay;
    ToolActors m_actors;
    vtkNew<vtkPolyData> m_arrow;
    Preview m_preview;
    std::optional<float> m_offset;  ///< of the depths that are shown
    float m_deep = 0.5f;            ///< what is red, in mm beyond that
    QPointer<xScalarBar> m_legend;
    std::optional<ml::vec3d> m_grip;  ///< from the mouse to the arrow's end, while that is dragged
    bool m_moved = false;
};
