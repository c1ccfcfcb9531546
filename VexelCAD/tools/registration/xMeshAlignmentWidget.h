#pragma once

#include <QPoint>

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
    PARAM_BUTTON(CircleAlignment, QObject::tr("Circle Fit"), 3)
    PARAM_BUTTON(FreeAlignment, QObject::tr("Custom Transform"), 4)
    PARAM_BUTTON(FreeAlignmentArrowPoint, QObject::tr("Alignment Direction at Point"), 5)
    PARAM_BUTTON(FreeAlignmentArrowCenter, QObject::tr("Alignment Direction at Center"), 6)
    PARAM_BUTTON(FreeAlignmentViewPoint, QObject::tr("View Direction at Point"), 7)
    PARAM_BUTTON(FreeAlignmentViewCenter, QObject::tr("View Direction at Center"), 8)
    PARAM_BUTTON(FreeAlignmentPrincipal, QObject::tr("Object's Principal Direction"), 9)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 10)
    PARAM_BUTTON(ResetPivot, QObject::tr("Reset Center Of Rotation"), 11)
    PARAM_BUTTON(ResetRotation, QObject::tr("Reset Rotation"), 12)
    PARAM_BUTTON(ResetTransform, QObject::tr("Reset Transform"), 13)
};

enum class TAlignmentMode : int {
    NormalAlignment = 0,
    ViewAlignment = 1,
    DirectedFreeAlignment = 2,
    FreeAlignment = 3,
    CircleAlignment = 4,
    FaceCenterAlignment = 5
};
/// Along what the handles lie, and where: the arrow, the line of sight, or the way in which the object is longest.
enum class TFreeTransformMode : int { ArrowCenter = 0, ArrowPoint = 1, Principal = 2, ViewCenter = 4, ViewPoint = 5 };

/// Lays an object with a chosen place onto another one: it shows where it would lie while the mouse is over that one,
/// and a click puts it there. Or the user moves it with handles. After a click with the right button he chooses another
/// object to move. Over the object itself an arrow shows what a click would choose.
class xMeshAlignmentWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{128};

    explicit xMeshAlignmentWidget(xMeshLabel* object);
    ~xMeshAlignmentWidget() override;

    void SetAlignmentMode(TAlignmentMode mode);
    /// Handles that lie along a direction.
    void SetFreeTransformMode(TFreeTransformMode mode);
    /// Where the object touches, in the world.
    SurfacePlace GetArrow() const;

    QString GetLabel() const override { return QObject::tr("Alignment"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    std::optional<SurfacePlace> Find(const xMeshLabel& object, const ml::vec3d& place) const;
    void PlaceArrow(const ml::vec3d& place);
    void SetArrow(SurfacePlace world);
    void ShowArrow();
    void ShowOffer(const std::optional<SurfacePlace>& place);
    /// Control and Alt count at once, without another move of the mouse.
    void FollowKey(int key, TModifierKeys keys, xViewWidget* view);
    void ShowCircle(const std::optional<SurfacePlace>& circle);
    void LayHandles();
    /// `turned`: with its back to the surface.
    void Preview(SurfacePlace goal, bool turned);
    void EndPreview();
    void MoveTo(vtkMatrix4x4* matrix, const QString& step);
    /// The other objects that a mouse can reach, and among these or this one the one under it.
    xMeshLabel* Pick(int x, int y, const xViewWidget& view, bool own, ml::vec3d& place) const;
    bool MayMove(const xMeshLabel& object) const;
    void Choose(xMeshLabel* other);

    xMeshAlignmentParams m_params;
    TAlignmentMode m_mode = TAlignmentMode::NormalAlignment;
    TFreeTransformMode m_direction = TFreeTransformMode::ArrowPoint;
    SurfacePlace m_arrow;  ///< in the object's frame
    vtkNew<vtkMatrix4x4> m_first;
    vtkNew<vtkPolyData> m_shape, m_circle, m_offer;
    ToolActors m_marks, m_rings, m_offers;
    xMeshLabel m_ghost;  ///< where it would lie; not in the document
    std::unique_ptr<BorrowedLook> m_hidden, m_offered;
    xMeshLabelTransformWidget* m_handles = nullptr;
    QPoint m_pressed;
    std::optional<QPoint> m_mouse;  ///< where it rests in the space view
    bool m_dragging = false, m_recorded = false;
    bool m_chooses = false;  ///< another object
};
