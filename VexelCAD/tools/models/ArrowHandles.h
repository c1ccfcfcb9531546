#pragma once

#include <functional>
#include <optional>
#include <set>

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/views/xToolInput.h"

/// Arrows for ways out of printed models, which the mouse turns. Those that were clicked turn together. A part for
/// tools.
class ArrowHandles : public xToolInput {
public:
    /// In the world.
    struct Arrow {
        int number;
        ml::vec3d start;
        ml::vec3d out;  ///< a unit vector
        QString name;
    };
    ArrowHandles();

    void Show(std::vector<Arrow> arrows);
    /// The user has turned these. The tool may be ended only after that.
    std::function<void(const std::vector<Arrow>& turned)> Turned;

    void OnViewWidgetEvent(xView* view, TViewEvent event) {
        m_actors.OnViewWidgetEvent(view, event);
        m_labels.OnViewWidgetEvent(view, event);
    }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    std::optional<std::size_t> Find(int x, int y, const xViewWidget* view) const;
    void Draw();

    std::vector<Arrow> m_all;
    std::set<int> m_chosen;  ///< their numbers
    std::optional<std::size_t> m_held;
    bool m_moved = false;
    vtkNew<vtkPolyData> m_arrows, m_chosenArrows;
    ToolActors m_actors;
    ToolLabels m_labels;
};
