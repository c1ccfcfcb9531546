/*
 * Holds what is needed to set up a milling cut: the tool's parameters, the curve, and the plane in
 * which the curve lies. The panel gives the plane to Begin() and receives the path and the tool
 * through Subtracted, so the widget itself shows a preview and leaves the cutting to the receiver.
 */
#pragma once

#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/repair/SplineHandles.h"

// Tool() reads the numbers and OnMouseLeftBeginDrag() the switch at the moment they are needed, so
// no copies have to be kept in step.
class xCrownBridgeMillingSubtractionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move in view plane: SHIFT + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move all: CTRL + Hover Curve + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Add point: Click on Scene with LMB"), 2)
    PARAM_LABEL(Help3, QObject::tr("Insert point: Hover Curve + LMB"), 3)
    PARAM_LABEL(Help4, QObject::tr("Remove point: CTRL + LMB"), 4)
    PARAM_LABEL(Help5, QObject::tr("Disable LMB Point Addition to Rotate Camera on LMB"), 5)
    PARAM_SWITCH(DisablePointAddition, QObject::tr("Disable LMB Point Addition"), false, 6)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1, 0.5f, 2, 0.01f, 7)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 0, 0, 100, 1, 8)
    PARAM_NUMBER(float, Depth, QObject::tr("Depth"), "mm", 3, 0.5f, 10, 0.1f, 9)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 0, 0, 3, 0.05f, 10)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 11)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, -0.5f, 0.5f, 0.01f, 12)
    PARAM_BUTTON(Clear, QObject::tr("Clear"), 13)
    PARAM_BUTTON(NormalToPoints, QObject::tr("Normal To Points"), 14)
    PARAM_BUTTON(Subtract, QObject::tr("Subtract"), 15)
};

/// Draws the curve along which a milling tool runs, and shows what that leaves. The panel that starts it does the rest.
class xCrownBridgeMillingSubtractionWidget : public xWidget {
public:
    static constexpr TTool Kind{62};

    explicit xCrownBridgeMillingSubtractionWidget(xMeshLabel*);

    /// `direction` leads out of the teeth, against the tool; the curve lies in the plane through `origin`.
    void Begin(const ml::vec3d& origin, const ml::vec3d& direction, double size);
    // Called with a path of at least two points. It may be left unset; the button then has no
    // effect on a valid path.
    std::function<void(const milling::path& way, const TMillingSubtractorParams& tool)> Subtracted;
    void Clear();

    QString GetLabel() const override { return QObject::tr("Milling Subtraction"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void LookAlong();
    // Samples the curve anew at each call and puts the samples back into the plane.
    milling::path Way() const;
    TMillingSubtractorParams Tool() const;
    void Update();

    xCrownBridgeMillingSubtractionParams m_params;
    SplineHandles m_curve;
    ToolActors m_actors;
    // Refilled in place by Update(), since m_actors holds on to these objects.
    vtkNew<vtkPolyData> m_surface, m_tight;
    // A point of the plane and its unit normal; until Begin() the normal is the z axis.
    ml::vec3d m_origin, m_direction{0, 0, 1};
    // Sets how much LookAlong() brings into view.
    double m_size = 20;
};
