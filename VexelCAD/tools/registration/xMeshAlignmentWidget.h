#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/registration/FlatFace.h"

class xMeshAlignmentParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(NormalAlignment, QObject::tr("Normal To Surface"), 0)
    PARAM_BUTTON(ViewAlignment, QObject::tr("From View"), 1)
    PARAM_BUTTON(FaceCenterAlignment, QObject::tr("Flat Face Center"), 2)
    PARAM_BUTTON(FreeAlignment, QObject::tr("Custom Transform"), 3)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 4)
    PARAM_BUTTON(ResetPivot, QObject::tr("Reset Center Of Rotation"), 5)
    PARAM_BUTTON(ResetRotation, QObject::tr("Reset Rotation"), 6)
    PARAM_BUTTON(ResetTransform, QObject::tr("Reset Transform"), 7)
};

enum class TAlignmentMode : int { NormalAlignment = 0, ViewAlignment = 1, FreeAlignment = 3, FaceCenterAlignment = 5 };

/// Lays an object with a chosen place onto another one: it shows where it would lie while the mouse is over that one,
/// and a click puts it there. Or the user moves it with handles.
class xMeshAlignmentWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{128};

    explicit xMeshAlignmentWidget(xMeshLabel* object);
    ~xMeshAlignmentWidget() override;

    void SetAlignmentMode(TAlignmentMode mode);

    QString GetLabel() const override { return QObject::tr("Alignment"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    SurfacePlace Find(const xMeshLabel& object, const ml::vec3d& place) const;
    void PlaceArrow(const ml::vec3d& place);
    void ShowArrow();
    /// `turned`: with its back to the surface.
    void Preview(const xMeshLabel& target, const ml::vec3d& place, bool turned, const xViewWidget& view);
    void EndPreview();
    void MoveTo(vtkMatrix4x4* matrix, const QString& step);

    xMeshAlignmentParams m_params;
    TAlignmentMode m_mode = TAlignmentMode::NormalAlignment;
    SurfacePlace m_arrow;  ///< in the object's frame
    vtkNew<vtkMatrix4x4> m_first;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_marks;
    xMeshLabel m_ghost;  ///< where it would lie; not in the document
    std::unique_ptr<BorrowedLook> m_hidden;
    xMeshLabelTransformWidget* m_handles = nullptr;
    bool m_dragging = false;
};
