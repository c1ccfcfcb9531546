#pragma once

#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Shows from where a part is put onto a model, as an arrow, and tints what it can't reach from there. The direction
/// leads away from the jaw; the object keeps it. The page that starts the tool has the controls.
class xVolumeUndercutWidget : public xWidget {
public:
    static constexpr TTool Kind{35};

    explicit xVolumeUndercutWidget(xMeshLabel* model);

    xMeshLabel* GetModel() const { return m_model; }
    ml::vec3d GetDirection() const { return ml::vec3d(m_model->GetUndercutDirection()); }
    void SetDirection(const ml::vec3d& direction);
    /// Towards whoever looks at the space view.
    void SetInsertDirectionFromView();

    QString GetLabel() const override { return QObject::tr("Undercut Generation"); }
    /// It has no steps of its own, and stands beside the work on others.
    bool IgnoreUndoWidget() const override { return true; }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    void Update();

    xMeshLabel* m_model;
    std::shared_ptr<xPolyData> m_copy;
    AreaOverlay m_overlay;
    ToolActors m_actors;
    vtkNew<vtkPolyData> m_arrow;
    Preview m_preview;
};
