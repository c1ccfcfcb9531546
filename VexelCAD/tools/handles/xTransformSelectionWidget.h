#pragma once

#include <QElapsedTimer>

#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xTransformSelectionParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 0)
    PARAM_BUTTON(ResetPivot, QObject::tr("Reset Center Of Rotation"), 1)
    PARAM_BUTTON(ResetRotation, QObject::tr("Reset Rotation"), 2)
};

/// Moves, turns and scales an object by handles around it. Ends with the object, and by Escape.
class xTransformSelectionWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{1};

    explicit xTransformSelectionWidget(xVisualObject* object) : xTransformSelectionWidget(object, {object}) {}
    ~xTransformSelectionWidget() override;

    /// Nothing scales it.
    void KeepSize();
    /// For placing several scans one after the other: the handles go to another of these objects when the mouse comes
    /// upon it, once it has been away from the present one for a while. Nothing scales then.
    void ChooseByHovering(std::vector<int> objects);

    QString GetLabel() const override { return QObject::tr("Transform"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

protected:
    /// With handles around `handled`. Ends when one of the objects goes. `undo`: as xWidget has it.
    xTransformSelectionWidget(xVisualObject* handled, std::vector<xVisualObject*> objects, bool undo = true);

    std::vector<xVisualObject*> m_objects;  ///< none once one of them is gone
    xTransformSelectionParams m_params;
    xMeshLabelTransformWidget m_handles;

private:
    void OnStarted() override { m_handles.ShowAll(); }
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;

    std::vector<int> m_ids, m_others;
    QElapsedTimer m_away;  ///< from the object
};
