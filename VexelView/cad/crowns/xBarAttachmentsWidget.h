#pragma once

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"

class xBarAttachmentsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Subtract, QObject::tr("Subtract"), false, 1)
    PARAM_BUTTON(AddAttachment, QObject::tr("Add Any Attachment"), 2)
    PARAM_BUTTON(AddAttachmentWithElements, QObject::tr("Add Attachment With Sec. Elements"), 3)
    PARAM_BUTTON(AddGeometricPrimitive, QObject::tr("Add Geometric Primitive"), 4)
    PARAM_BUTTON(RemoveLastAttachmentWithElements, QObject::tr("Remove Last Attachment"), 5)
    PARAM_BUTTON(RemoveLastAttachment, QObject::tr("Remove Last Primitive"), 6)
    PARAM_BUTTON(RemoveAllAttachments, QObject::tr("Remove All Attachments/Primitives"), 7)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 8)
    PARAM_SWITCH(EnableScaling, QObject::tr("Enable Scaling"), false, 9)
    PARAM_SWITCH(LockAxis, QObject::tr("Lock Axis"), false, 10)
    PARAM_SWITCH(Protect, QObject::tr("Protect Subtracted Area"), true, 11)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 12)
    PARAM_BUTTON(SubtractAttachments, QObject::tr("Finalize Attachments/Primitives"), 14)
};

/// Lets attachments follow the mouse over finished bodies until a click puts them down, and moves those that stand by
/// handles. The panel that starts it does the rest.
class xBarAttachmentsWidget : public xWidget {
public:
    static constexpr TTool Kind{73};
    /// An attachment, and what snaps onto it.
    using Parts = std::vector<xMeshLabel*>;

    explicit xBarAttachmentsWidget(xMeshLabel*);

    void SetAttachments(const std::vector<Parts>& standing);
    /// Its meshes stand upright on the place that follows the mouse, and then along the axis.
    void Place(const std::vector<std::shared_ptr<xPolyData>>& meshes, std::vector<vtkActor*> bodies,
               const ml::vec3d& axis);
    bool IsPlacing() const { return !m_bodies.empty(); }
    void EndPlacing();
    std::function<void(const ml::frame& place)> Placed;

    xBarAttachmentsParams& Params() { return m_params; }
    QString GetLabel() const override { return QObject::tr("Attachments"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool IgnoreUndoWidget() const override { return true; }  ///< its panel follows whatever is undone
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void SetOptions() const;

    xBarAttachmentsParams m_params;
    std::vector<xMeshLabelTransformWidget*> m_handles;  ///< among the parts
    std::vector<vtkActor*> m_bodies;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_actors;
    ml::frame m_place;
};
