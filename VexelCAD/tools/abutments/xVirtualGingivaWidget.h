#pragma once

#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVirtualGingivaParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddVirtualGingiva, QObject::tr("Add Virtual Ginigva"), 0)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, 0, 1, 0.01f, 1)
    PARAM_NUMBER(float, Thickness, QObject::tr("Thickness"), "mm", 3, 1, 10, 0.01f, 2)
    PARAM_BUTTON(ClearContour, QObject::tr("Clear Contour"), 3)
    PARAM_BUTTON(GenerateBase, QObject::tr("Generate Virtual Gingiva"), 4)
    PARAM_BUTTON(RemoveLast, QObject::tr("Remove Last Virtual Gingiva"), 5)
    PARAM_BUTTON(RemoveAll, QObject::tr("Remove All Virtual Gingivas"), 6)
};

/// Adds gum that the patient lacks: a shell on the jaw, within a contour that the user draws there.
class xVirtualGingivaWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{155};
    explicit xVirtualGingivaWidget(xMeshLabel* jaw);
    ~xVirtualGingivaWidget() override;
    /// Scans of jaws and of gums.
    static bool Suits(const xVisualObject& object);

    QString GetLabel() const override { return QObject::tr("Virtual Gingiva"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void SetDrawing(bool on);
    void Generate();
    void Remove(bool all);
    /// What was made on this jaw, also in earlier sessions, the last one at the end.
    std::vector<xMeshLabel*> Made() const;
    void ShowButtons();

    xVirtualGingivaParams m_params;
    xCurveOnSurfaceWidget m_contour;
};
