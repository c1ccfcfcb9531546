#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Moves and turns a plane. Others stand beside it at fixed heights and follow it.
class xVadoraPluginCuttingPlanesWidget : public xWidget {
public:
    static constexpr TTool Kind{165};

    explicit xVadoraPluginCuttingPlanesWidget(xMeshLabel* plane);

    /// Over the plane, along `up`, in mm.
    void SetHeights(const std::vector<double>& heights, const ml::vec3d& up);

    QString GetLabel() const override { return QObject::tr("Cutting Planes"); }

private:
    void OnStarted() override { m_handles.ShowAll(); }
    void Follow();

    xMeshLabel* const m_plane;
    xMeshLabelTransformWidget m_handles;
    std::vector<double> m_heights;
    ml::vec3d m_up{0, 0, 1};
    static constexpr int Most = 4;
    vtkNew<vtkPolyData> m_shapes[Most];
    ToolActors m_actors;
};
