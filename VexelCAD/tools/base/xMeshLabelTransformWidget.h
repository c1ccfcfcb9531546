#pragma once

#include <vtkTransform.h>

#include <QPointer>
#include <functional>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/views/xToolInput.h"

class TransformValueBox;
class xCallbackCommand;

/// Handles around an object. Three rings turn it, and one that faces the viewer; cones push it along its axes, the ball
/// in its middle or the object itself follow the mouse. On demand flat cones shift the point that it turns about, and
/// small balls scale it; in the light form the settings choose, also bars and further balls beside them. Each drag is
/// one step of the object and shows its value; a click on a handle asks for one. A part for tools, in the space view.
class xMeshLabelTransformWidget : public xToolInput, private IxActiveCameraEvent {
public:
    explicit xMeshLabelTransformWidget(xVisualObject* object);
    ~xMeshLabelTransformWidget() override;
    xMeshLabelTransformWidget(const xMeshLabelTransformWidget&) = delete;
    xMeshLabelTransformWidget& operator=(const xMeshLabelTransformWidget&) = delete;

    /// Which handles there are: bits 1, 2 and 4 for x, y and z. 8 stands for the ring that faces the viewer, for free
    /// moves, and for scaling all axes alike unless Shift is held. Without a call nothing scales or shifts the pivot.
    void SetRotationOptions(int mask) { SetOptions(Turn, mask); }
    void SetTranslationOptions(int mask) { SetOptions(Push, mask); }
    void SetOriginTranslationOptions(int mask) { SetOptions(Pivot, mask); }
    void SetScaleOptions(int mask) { SetOptions(Scale, mask); }

    /// Whoever takes hold of one of these takes the object, instead of its own surface.
    void SetExternalMeshPickingProps(std::vector<vtkActor*> actors) { m_grabbed = std::move(actors); }

    /// While on, the handles turn and shift themselves and leave the object where it is. Until they lie along the
    /// object's axes again they scale all of them alike.
    void SetReOrientate(bool on);

    /// Handles may reach out of a view that the object fills: then that is widened.
    void ShowAll() const;
    /// Lays the slices of the CT through the handles, along their axes.
    void LaySlices() const;

    /// Lays the handles along these directions of the world, which stand at right angles, and the point that the object
    /// turns about to that place. All axes scale alike then.
    void Orientate(const ml::vec3d& x, const ml::vec3d& z, const ml::vec3d& pivot);
    /// The point that the object turns about goes to its middle.
    void ResetPivot();
    /// The object stands again as it did when this was made, wherever it is now; or the handles, while they turn
    /// themselves.
    void ResetRotation();

    std::function<void()> OnTransformStart;                 ///< the step is recorded, the object still in its place
    std::function<void(vtkTransform*)> OnTransformChanged;  ///< by how much the object has moved, in the world
    std::function<void()> OnTransformEnd;
    std::function<void()> OnClicked;  ///< the object itself, or the ball in its middle, without a drag

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget*) override;
    double GetCameraDistance(int x, int y, const xViewWidget* view) const override;
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    enum Kind { Turn, Push, Pivot, Scale, Kinds };
    /// What a handle scales: all axes alike or as the keys say, its own one about the middle, or from the other side.
    enum class Scaling { Usual, Axis, Anchored };
    struct Handle {
        Kind kind;
        int axis;  ///< 3: the ring that faces the viewer, or the ball
        int sign;
        Scaling scaling = Scaling::Usual;
        int beside = 0;  ///< of the light form: to which side of the usual one
    };
    static constexpr int Facing = 3, Ball = 22, Count = 47;
    static Handle Get(int handle);
    /// What a drag or a typed value starts from.
    struct Start {
        vtkNew<vtkMatrix4x4> matrix, turned;
        ml::vec3d center, axis, from, last;
        double length = 0;  ///< of what is scaled, along the axis
        double value = 0;   ///< since then: degrees, mm or percent
        TModifierKeys keys = TModifierKeys::None;
        bool moved = false;
    };

    void SetOptions(Kind kind, int mask);
    bool IsShown(int handle) const;
    bool IsTurned() const { return !m_turned->GetMatrix()->IsIdentity(); }
    bool ScalesAlike(Scaling scaling, TModifierKeys keys) const;
    void Layout();
    void OnActiveCameraChange(IxActiveCameraEvent*, xView* view) override;
    int Find(int x, int y, const xViewWidget* view) const;
    /// In the gizmo's frame.
    ml::vec3d Place(int handle) const;
    void Highlight(int handle);
    void Begin(TModifierKeys keys, const xViewWidget* view);
    ml::vec3d Target(int x, int y, const xViewWidget* view) const;
    void Drag(const ml::vec3d& target);
    void Record();
    void Apply(double value);
    bool TurnsItself() const { return m_reorientates && Get(m_active).kind == Turn; }
    void TurnItself(double value);
    void SetPivot(ml::vec3d place);
    void ApplyScale(double factor);
    void SetMatrix(vtkMatrix4x4* matrix);
    void AskForValue(int x, int y, xViewWidget* view);
    ml::vec3d Center() const;

    xVisualObject* const m_object;
    const qv::is_live_t m_alive;
    const bool m_light;
    std::vector<vtkActor*> m_grabbed;
    vtkSmartPointer<xCallbackCommand> m_follow;
    vtkNew<vtkTransform> m_frame, m_facing;
    vtkNew<vtkTransform> m_turned;  ///< of the handles, in the object's frame
    vtkNew<vtkMatrix4x4> m_made;
    vtkNew<vtkPolyData> m_shapes[Count];
    ToolActors m_actors;
    ToolLabels m_label;
    QPointer<TransformValueBox> m_box;
    int m_options[Kinds] = {15, 15, 0, 0};
    double m_radius = 10, m_size = 1;
    Start m_start;
    int m_active = -1;
    bool m_dragging = false, m_reorientates = false;
};
