#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/area/xTeethSelectionWidget.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/models/ArrowHandles.h"
#include "VexelCAD/tools/models/DrainHandles.h"

/// Shows the walls that the bases of printed models will get, the way in which they lead, their drains, and how far
/// apart the bottoms of two jaws are. The page that starts the tool has the controls.
class xBoundaryEdgesExtrudeWidget : public xWidget {
public:
    static constexpr TTool Kind{20};

    explicit xBoundaryEdgesExtrudeWidget(xMeshLabel*);

    /// All in the world. Without a text there is no distance.
    void ShowWalls(const std::vector<xPolyDataPtr>& walls, const QString& distance, const ml::vec3d& place);

    ArrowHandles& GetArrows() { return m_arrows; }
    DrainHandles& GetDrains() { return m_drains; }
    /// The planned implants and pins.
    xTeethSelectionWidget& GetTeeth() { return m_teeth; }

    QString GetLabel() const override { return QObject::tr("Boundary Extrude"); }
    /// It has no steps of its own.
    bool IgnoreUndoWidget() const override { return true; }

private:
    vtkNew<vtkPolyData> m_walls;
    ToolActors m_actors;
    ToolLabels m_labels;
    ArrowHandles m_arrows;
    DrainHandles m_drains;
    xTeethSelectionWidget m_teeth;
};
