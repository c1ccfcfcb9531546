#pragma once

#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMirrorSelectionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Apply, QObject::tr("Apply"), -1)
};

/// Mirrors an object across a plane that the user places, and shows beforehand where it will be.
class xMirrorSelectionWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{23};

    explicit xMirrorSelectionWidget(xMeshLabel* object);
    ~xMirrorSelectionWidget() override;

    /// Its normal is the plane's own z.
    xMeshLabel& GetPlane() { return m_plane; }

    QString GetLabel() const override { return QObject::tr("Mirror"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

protected:
    void UpdatePreview();
    /// Another surface is shown in the mirror, which lies in the world.
    void ShowImageOf(xPolyData& surface);
    virtual void Mirror();

private:
    xMirrorSelectionParams m_params;
    xMeshLabel m_plane;                           ///< not in the document
    vtkNew<vtkTransform> m_mirrored;              ///< from the object's frame to where its image is
    const xPolyDataPtr m_image = MakePolyData();  ///< turned inside out, as the mirror turns it back
    ToolActors m_preview;
    xMeshLabelTransformWidget m_handles;
};
