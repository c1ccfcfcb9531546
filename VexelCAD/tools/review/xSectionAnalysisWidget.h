#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xSectionAnalysisParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, MinArea, QObject::tr("Min. Area"), "mm²", 9, 0.1f, 100, 0.1f, -1)
};

/// Cuts the object open that is under the mouse, the tool's own or one of its kind, upright on the screen. It tells how
/// large the section is: green, or red when it is too small. Shift and the wheel change from when on.
class xSectionAnalysisWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{105};

    explicit xSectionAnalysisWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Section Analysis"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool IgnoreUndoWidget() const override { return true; }
    /// In mm2, of the last section.
    double GetArea() const { return m_area; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void Show();

    xSectionAnalysisParams m_params;
    ToolActors m_line{TRenderingLayer::Overlay};
    ToolLabels m_label;
    vtkNew<vtkPolyData> m_tube;
    double m_area = 0;
    ml::vec3d m_top;  ///< of the section, where its size is written
};
