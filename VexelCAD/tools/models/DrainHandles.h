#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The channels through which printed models drain. The mouse slides a jaw's channels across its bottom, and turns them
/// with Control. A part for tools.
class DrainHandles : public xToolInput {
public:
    /// In the world.
    struct Drain {
        int jaw;
        xPolyDataPtr body;
        ml::vec3d origin, up;  ///< from where they fan out, and out of the jaw
    };
    DrainHandles();

    void Show(std::vector<Drain> drains);
    /// By so much, and turned by so many radians. The tool may be ended only after that.
    std::function<void(int jaw, const ml::vec3d& way, double turned)> Moved;

    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Draw();

    std::vector<Drain> m_drains;
    std::optional<std::size_t> m_held;
    ml::vec3d m_last, m_way;
    double m_turned = 0;
    vtkNew<vtkPolyData> m_bodies;
    ToolActors m_actors;
};
