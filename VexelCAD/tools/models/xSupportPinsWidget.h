#pragma once

#include "VexelCAD/library/dies/SupportPin.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xSupportPinsParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, PinDiameter, QObject::tr("Pin Radius"), "mm", 3, 0.1f, 10, 0.1f, 1)
    PARAM_NUMBER(float, PinLedgeHeight, QObject::tr("Pin Ledge Height"), "mm", 6, 0.1f, 10, 0.1f, 2)
    PARAM_NUMBER(float, PinBulgeHeight, QObject::tr("Pin Bulge Height"), "mm", 0, -10, 10, 0.1f, 3)
    PARAM_NUMBER(float, PinBulgeOffset, QObject::tr("Pin Bulge Offset"), "mm", 0, -1, 0.5f, 0.01f, 4)
    PARAM_NUMBER(float, PinBulgeConeOffset, QObject::tr("Pin Bulge Cone Offset"), "mm", 0.05f, 0, 1, 0.01f, 5)
    PARAM_LABEL(AddPin, QObject::tr("Add Pin: Left Mouse Button"), 6)
    PARAM_LABEL(MovePin, QObject::tr("Move Pin: SHIFT + Left Mouse Button"), 7)
    PARAM_LABEL(RemovePin, QObject::tr("Remove Pin: CTRL + Left Mouse Button"), 8)
};

/// Places the pins that hold printed models in the bite. A click on a model puts one beside it; with Shift a pin slides
/// around the models, without it moves to them or away.
class xSupportPinsWidget : public xWidget {
public:
    static constexpr TTool Kind{111};

    explicit xSupportPinsWidget(xMeshLabel* model);

    /// Both are needed before pins are placed.
    void SetModels(xMeshLabel* lower, xMeshLabel* upper);
    void SetPins(std::vector<SupportPin> pins);
    /// Shaped as the panel says.
    SupportPin GetShape() const;
    /// Takes over each edit, which is to become a step of undo with that name. The tool may be ended only after that.
    std::function<void(const std::vector<SupportPin>& pins, const QString& step)> Keep;

    QString GetLabel() const override { return QObject::tr("Support Pins"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool IgnoreUndoWidget() const override { return true; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    int Find(int x, int y, const xViewWidget* view) const;
    void Change(std::vector<SupportPin> pins, const QString& step);

    std::vector<xMeshLabel*> m_models;
    xPolyDataPtr m_lower, m_upper;  ///< where they lie in the patient
    std::vector<SupportPin> m_pins;
    int m_held = -1;
    bool m_moved = false;
    xSupportPinsParams m_params;
    vtkNew<vtkPolyData> m_dragged;
    ToolActors m_actors;
};
