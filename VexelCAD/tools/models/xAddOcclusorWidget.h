#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/models/xOcclusorWidget.h"

/// Lets an occlusor follow the mouse over the printed models until a click puts it down.
class xAddOcclusorWidget : public xWidget {
public:
    static constexpr TTool Kind = xOcclusorWidget::Kind;

    xAddOcclusorWidget();
    /// What xInputMode starts it with.
    static std::unique_ptr<xObject> Parameters();

    /// `bodies` lie around the point that follows the mouse. The models have to live as long as the tool.
    void Begin(std::vector<xMeshLabel*> models, const std::vector<std::shared_ptr<xPolyData>>& bodies);
    /// Hears where it was put down. The tool may be ended only after that.
    std::function<void(const ml::vec3d& place)> Placed;

    QString GetLabel() const override { return QObject::tr("Occlusor"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< it has no steps of its own
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    std::vector<xMeshLabel*> m_models;
    vtkNew<vtkPolyData> m_body;
    ToolActors m_actors;
};
