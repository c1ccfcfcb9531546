#pragma once

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Lets a prefabricated part follow the mouse over finished bodies until a click puts it down, and moves those that
/// stand by handles. Those that the user has clicked turn and grow together. The panel that starts it does the rest.
class PlacingTool : public xWidget {
public:
    /// A part, and what snaps onto it.
    using Parts = std::vector<xMeshLabel*>;

    /// Hidden ones get no handles.
    void SetStanding(const std::vector<Parts>& standing);
    /// Its meshes stand upright on the place that follows the mouse, and then along the axis.
    void Place(const std::vector<std::shared_ptr<xPolyData>>& meshes, std::vector<vtkActor*> bodies,
               const ml::vec3d& axis);
    bool IsPlacing() const { return !m_bodies.empty(); }
    void EndPlacing();
    /// May turn the part where the mouse is, and move it.
    std::function<ml::frame(const ml::vec3d& picked)> Fit;
    std::function<void(const ml::frame& place)> Placed;

    bool IgnoreUndoWidget() const override { return true; }  ///< its panel follows whatever is undone
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

protected:
    PlacingTool(TCADObjectType look, const QString& hint);
    /// The handles change with it.
    void Follow(params::Switch& option);
    virtual bool IsAxisLocked() const { return false; }
    virtual bool MayScale() const { return false; }

private:
    struct Held {
        xMeshLabelTransformWidget* handles;  ///< among the parts
        std::vector<int> objects;            ///< these lie around the first one
        std::unique_ptr<BorrowedLook> look;  ///< of a chosen one
    };

    void SetOptions() const;
    void Hold(Held& held, const Parts& parts);
    void Choose(Held& held);
    std::vector<xVisualObject*> Find(const Held& held) const;
    void TurnOthers(const Held& held, vtkTransform* delta) const;

    std::vector<std::unique_ptr<Held>> m_held;
    std::vector<vtkActor*> m_bodies;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_actors;
    ml::frame m_place;
};
