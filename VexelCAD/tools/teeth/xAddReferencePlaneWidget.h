#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"

/// Takes four points on the objects that are shown, for a plane through them.
class xAddReferencePlaneWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{160};

    explicit xAddReferencePlaneWidget(xMeshLabel* surface);

    /// Called with them, once the last click is done.
    std::function<void(const std::vector<ml::vec3d>& places)> OnFinished;

    QString GetLabel() const override { return QObject::tr("Add Reference Plane"); }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Tell();

    std::vector<ml::vec3d> m_places;
    vtkNew<vtkPolyData> m_balls;
    ToolActors m_actors;
};
