#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The clips that hold parts of printed models, each with the room that it needs around it. The mouse moves them across
/// the way in which their parts come out. A part for tools.
class ClipHandles : public xToolInput {
public:
    /// In the world.
    struct Clip {
        int number;             ///< of what it holds
        ml::vec3d bottom, out;  ///< of that
        double height = 0;      ///< of that above the model's bottom
        int shape = 0;          ///< xStumpFixation::TShape
        double room = 0;
    };
    ClipHandles();

    void Show(std::vector<Clip> clips);
    /// The user has moved one, by so much. The tool may be ended only after that.
    std::function<void(int number, const ml::vec3d& way)> Moved;

    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Draw();

    std::vector<Clip> m_clips;
    std::optional<std::size_t> m_held;
    ml::vec3d m_way;  ///< of the held one, so far
    vtkNew<vtkPolyData> m_bodies, m_rooms;
    ToolActors m_actors;
};
