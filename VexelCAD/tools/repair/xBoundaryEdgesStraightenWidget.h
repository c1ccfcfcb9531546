#pragma once

#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/repair/xBorderEditWidget.h"

class xBoundaryEdgesStraightenParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(int, NumberOfIterations, QObject::tr("Smooth Strength"), "", 5, 1, 30, 1, -1)
    PARAM_NUMBER(float, SmoothDistance, QObject::tr("Smooth Distance"), "mm", 1, 0, 3, 0.05f, -1)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), -1)
};

/// Evens out the course of the chosen borders. They are drawn as they will run, and the band of the surface that
/// follows them is tinted.
class xBoundaryEdgesStraightenWidget : public xBorderEditWidget {
public:
    static constexpr TTool Kind{19};

    explicit xBoundaryEdgesStraightenWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Boundary Straighten"); }
    TWidgetParams GetParams() override;

private:
    void OnDetected() override;
    void OnSelectionChanged() override;
    void UpdatePreview() const;
    void UpdateDistance() const;
    void Straighten();

    xBoundaryEdgesStraightenParams m_params;
    AreaOverlay* m_band = nullptr;   ///< a part
    std::vector<float> m_distances;  ///< from the chosen borders, for each point
};
