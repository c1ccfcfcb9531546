#pragma once

#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xBoundaryCleaningParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, CleanFactor, QObject::tr("Boundary Offset"), "mm", 2.5f, 0, 5, 0.05f, -1)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), -1)
};

/// Trims the ragged border of a scan along a smooth curve that runs at a distance inside of it.
class xBoundaryCleaningWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{195};

    explicit xBoundaryCleaningWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Boundary Refinement"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void UpdatePreviewCurve();
    void CleanBoundary();

    xBoundaryCleaningParams m_params;
    vtkNew<vtkPolyData> m_tube;
    ToolActors m_actors;
    const std::shared_ptr<xPolyData> m_copy;  ///< for the background
    Preview m_preview;
};
