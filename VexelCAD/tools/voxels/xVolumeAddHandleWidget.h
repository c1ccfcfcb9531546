#pragma once

#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeAddHandleParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, HandleAngle, QObject::tr("Handle angle"), "°", 0, -90, 90, 0.5f, -1)
    PARAM_BUTTON(AddHandle, QObject::tr("Add Handle"), -1)
};

/// Adds a handle to a selected volume: a flat one, or a body from a file. It follows the mouse over the volume until a
/// click fixes it; then it can be moved, turned and scaled, and the button joins it with the volume.
class xVolumeAddHandleWidget : public xWidget, private IxObjectsChangeEvent {
public:
    enum class Model : int { Square = 0, Round = 1 };
    static constexpr TTool SquareKind{41}, RoundKind{42};

    explicit xVolumeAddHandleWidget(Model model);
    ~xVolumeAddHandleWidget() override;

    QString GetLabel() const override {
        return m_model == Model::Square ? QObject::tr("Add square handle") : QObject::tr("Add round handle");
    }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    void OnStarted() override;
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;

    bool Follow(int x, int y, xViewWidget* view);
    void MergeHandle();

    const Model m_model;
    xVolumeAddHandleParams m_params;
    SharedValue m_angle{m_params.HandleAngle, TProperty::HandleAngle};
    std::unique_ptr<xMeshLabel> m_handle;                    ///< null until its shape is known
    std::unique_ptr<xMeshLabelTransformWidget> m_transform;  ///< while it is fixed
    int m_target = -1;
};
