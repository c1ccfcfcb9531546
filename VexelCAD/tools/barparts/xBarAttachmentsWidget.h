/*
 * Adapts the placing tool to attachments and primitives: it holds the panel's buttons and values
 * and answers the two questions that the base class asks when it sets up handles, whether they may
 * scale and whether their rotation is restricted. Params hands the parameters out by reference, so
 * whoever runs the tool works on the same values that these answers read.
 */
#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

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

/// Puts attachments and simple bodies on finished ones.
class xBarAttachmentsWidget : public PlacingTool {
public:
    static constexpr TTool Kind{73};

    explicit xBarAttachmentsWidget(xMeshLabel*)
        : PlacingTool(
              TCADObjectType{153},
              QObject::tr("Press a button to add an attachment. Those that stand are moved by their handles.")) {
        // Both switches act on handles that already stand; otherwise a change would wait for the
        // next SetStanding.
        Follow(m_params.EnableScaling);
        Follow(m_params.LockAxis);
    }

    xBarAttachmentsParams& Params() { return m_params; }
    QString GetLabel() const override { return QObject::tr("Attachments"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    bool IsAxisLocked() const override { return m_params.LockAxis.Value; }
    // The base class answers false; here scaling follows the switch, which starts off, so handles
    // begin without it.
    bool MayScale() const override { return m_params.EnableScaling.Value; }

    xBarAttachmentsParams m_params;
};
