#pragma once

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Shows a circle around the axis of a locator, or of whatever else is round, through the place under the mouse, and
/// tells that place on a click.
class xBarLocatorMarginLinesWidget : public xWidget {
public:
    static constexpr TTool Kind{96};

    explicit xBarLocatorMarginLinesWidget(xMeshLabel*);

    /// `done`: the circles of all locators.
    void SetLocator(const ml::frame& place, std::vector<vtkActor*> bodies,
                    const std::vector<std::vector<ml::vec3f>>& done);
    std::function<void(const ml::vec3f& place)> Defined;

    QString GetLabel() const override { return QObject::tr("Define On"); }
    bool IgnoreUndoWidget() const override { return true; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    ml::frame m_place;
    ml::vec3d m_point;
    std::vector<vtkActor*> m_bodies;
    vtkNew<vtkPolyData> m_done, m_next;
    ToolActors m_actors;
};
