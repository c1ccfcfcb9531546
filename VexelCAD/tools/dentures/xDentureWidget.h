#pragma once

#include "VexelCAD/library/dentures/TDentureParams.h"
#include "VexelCAD/tools/area/TeethOutlines.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xDentureBaseParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearContour, QObject::tr("Clear Contour"), 6)
    PARAM_SWITCH(TeethProjections, QObject::tr("Teeth Projections"), false, 8)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, 0, 1, 0.01f, 9)
    PARAM_NUMBER(float, Thickness, QObject::tr("Occlusion Thickness"), "mm", 3, 1, 10, 0.01f, 10)
    PARAM_NUMBER(float, PerimeterThickness, QObject::tr("Perimeter Thickness"), "mm", 3, 1, 10, 0.01f, 11)
    PARAM_NUMBER(float, GingivaExtension, QObject::tr("Gingiva Extension"), "mm", 0.5f, 0, 2.5f, 0.1f, 12)
    PARAM_NUMBER(float, GingivaThickness, QObject::tr("Gingiva Thickness"), "mm", 5, 0, 10, 0.1f, 13)
    PARAM_NUMBER(float, GingivaSmoothness, QObject::tr("Gingiva Smoothness"), "", 1.5f, 0, 5, 0.1f, 14)
    PARAM_NUMBER(int, CurveSmoothness, QObject::tr("Curve Smoothness"), "", 1, 0, 10, 1, 15)
    PARAM_NUMBER(float, CurveHeight, QObject::tr("Curve Height"), "", 0, -2, 10, 0.2f, 16)
    PARAM_BUTTON(GenerateBase, QObject::tr("Generate Base"), 17)
    PARAM_BUTTON(DeleteBase, QObject::tr("Delete Base"), 18)

public:
    void Show(const TDentureParams& values);
    void Take(TDentureParams& values) const;
    /// They have no gum, may be thin, and their border can be proposed in other ways.
    void SetForSplints();
    /// Nothing but deleting is left to do with a finished base.
    void SetMade(bool made);
};

/// Draws the border of a denture's base on a jaw without undercuts. Who starts it makes the base.
class xDentureWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{84};
    explicit xDentureWidget(xMeshLabel* jaw);
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone

    /// As they were left, with what the base is to be.
    void Set(const std::vector<ml::vec3f>& contour, const TDentureParams& values, bool made);
    /// Where each tooth stands: its body, and the way out of the gum.
    void SetTeeth(const std::vector<std::pair<xPolyData*, ml::vec3d>>& teeth);
    void SetForSplints();
    /// Places that the scan doesn't show, which are marked. Closed lines.
    void SetHoles(const std::vector<std::vector<ml::vec3f>>& holes);
    /// As it is drawn now.
    std::vector<ml::vec3f> GetContour() const;
    /// A contour at another height on the teeth is wanted, in place of the one that is there.
    std::function<void(float height, int smoothness)> Propose;
    /// As its button does.
    void Finish();
    /// `path`: closed, on the surface, through the points of the contour.
    std::function<void(const TDentureParams& values, std::vector<ml::vec3f> contour, std::vector<ml::vec3f> path)>
        Generate;
    std::function<void()> Delete;

    QString GetLabel() const override { return QObject::tr("Denture Base"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    xDentureBaseParams m_params;
    TDentureParams m_values;
    xCurveOnSurfaceWidget m_contour;
    TeethOutlines m_outlines;
    vtkNew<vtkPolyData> m_holes;
    ToolActors m_unknown;
};

void RegisterDentureTools();
