#pragma once

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/sculpt/xReshapeWidget.h"

class xMeshGlobalReshapeParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool size"), "mm", xReshapeWidget::DefaultSize,
                 xReshapeWidget::SmallestSize, xReshapeWidget::LargestSize, xReshapeWidget::SizeStep, -1)
};

/// Pulls the surface: a press takes hold of it, and the surroundings follow the mouse, less and less with the distance.
/// In space the place moves along the surface's normal there, which a small cone shows; with Shift, and in slices, it
/// moves in the plane of the view.
class xMeshGlobalReshapeWidget : public xReshapeWidget {
public:
    static constexpr TTool Kind{14};

    explicit xMeshGlobalReshapeWidget(xMeshLabel* object)
        : xMeshGlobalReshapeWidget(object, "LocalGeometryTransform") {}

    QString GetLabel() const override { return QObject::tr("Local Deformation"); }
    TWidgetParams GetParams() override { return WithMirror(m_params); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

protected:
    /// What a press has taken hold of.
    class Grip {
    public:
        virtual ~Grip() = default;
        /// In the world.
        virtual void Move(const ml::vec3d& way) = 0;
    };
    /// `settings`: under which name the size is kept. `size` is the first one, unless it is that of the other brushes.
    xMeshGlobalReshapeWidget(xMeshLabel* object, const QString& settings, std::optional<float> size = {});
    /// Null when nothing can move there.
    virtual std::unique_ptr<Grip> Take(Place& place) const;
    float Radius() const { return m_params.ToolSize.Value / 2; }

private:
    void Hover(int x, int y, TModifierKeys keys, xViewWidget* view);
    void ShowCone(TModifierKeys keys);
    ml::vec3d Target(int x, int y, TModifierKeys keys, const xViewWidget* view) const;

    xMeshGlobalReshapeParams m_params;
    SharedValue m_size{m_params.ToolSize, TProperty::ToolSize};
    Remembered m_remembered;
    Place m_place, m_other;  ///< the other one on the tooth of the other side
    std::unique_ptr<Grip> m_grip, m_otherGrip;
    ml::vec3d m_start, m_normal, m_previous;
    vtkNew<vtkPolyData> m_cone;
    ToolActors m_actors;
    xViewWidget* m_view = nullptr;
    bool m_dragging = false;
};
