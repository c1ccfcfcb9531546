#pragma once

#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMeshCutBySplineParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(CloseHole, QObject::tr("Close Hole"), false, 0)
    PARAM_SWITCH(SaveCutPart, QObject::tr("Save Cut Part"), false, 1)
    PARAM_SWITCH(InvertCuttingArea, QObject::tr("Invert Cutting Area"), false, 2)
    PARAM_SWITCH(EdgesStraighten, QObject::tr("Edges Straighten"), true, 3)
    PARAM_BUTTON(ClearCurve, QObject::tr("Clear Curve"), 4)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 5)
};

/// Cuts a mesh along a curve that the user draws on it. What goes is tinted: the smaller side, unless inverted.
class xMeshCutBySplineWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{18};

    xMeshCutBySplineWidget(xMeshLabel* object, const xObject* parameters);

    std::function<void()> finishedCallback;  ///< in place of the tool's end
    xCurveOnSurfaceWidget& GetCurve() { return m_curve; }

    QString GetLabel() const override { return QObject::tr("Cut By Spline"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void UpdateArea();
    void ShowArea();
    void Cut();
    std::vector<ml::vec3f> ClosedPath() const;

    xMeshCutBySplineParams m_params;
    BorrowedLook m_shown;
    xCurveOnSurfaceWidget m_curve;
    AreaOverlay m_overlay;
    std::vector<float> m_enclosed;      ///< for each point below zero inside the curve
    std::shared_ptr<xPolyData> m_copy;  ///< for the background
    Preview m_preview;
};
