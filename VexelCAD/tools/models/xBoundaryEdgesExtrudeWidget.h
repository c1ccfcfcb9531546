#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Shows the walls that the bases of printed models will get, and how far apart the bottoms of two jaws are. The page
/// that starts the tool has the controls.
class xBoundaryEdgesExtrudeWidget : public xWidget {
public:
    static constexpr TTool Kind{20};

    explicit xBoundaryEdgesExtrudeWidget(xMeshLabel*);

    /// All in the world. Without a text there is no distance.
    void ShowWalls(const std::vector<xPolyDataPtr>& walls, const QString& distance, const ml::vec3d& place);

    QString GetLabel() const override { return QObject::tr("Boundary Extrude"); }
    /// It has no steps of its own.
    bool IgnoreUndoWidget() const override { return true; }

private:
    vtkNew<vtkPolyData> m_walls;
    ToolActors m_actors;
    ToolLabels m_labels;
};
