#pragma once

#include "VexelCAD/library/grafts/xMeshPattern.h"
#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Shows the holes of patterns where they lie on a surface, and the border that is kept free of them. A drag there
/// pushes them, with Control it turns them. For other tools, which hand it their events.
class xMeshPatternWidget : public xWidget {
public:
    /// The patterns lie in the world.
    xMeshPatternWidget(const xMeshLabel* surface, std::vector<xMeshPattern> patterns,
                       const xMeshPattern::Layout& layout);

    const xMeshPattern::Layout& GetLayout() const { return m_layout; }
    void SetLayout(const xMeshPattern::Layout& layout);
    const std::vector<GraftHole>& GetHoles() const { return m_holes; }

    QString GetLabel() const override { return QObject::tr("Pattern"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Held {
        std::size_t pattern;
        FlatPatch::Flat place;
    };
    std::optional<Held> Under(int x, int y, xViewWidget* view) const;

    const xMeshLabel* const m_surface;
    const std::vector<xMeshPattern> m_patterns;
    xMeshPattern::Layout m_layout;
    std::vector<GraftHole> m_holes;
    std::optional<Held> m_held;
    vtkNew<vtkPolyData> m_outlines, m_fills;
    ToolActors m_actors;
    std::vector<std::unique_ptr<AreaOverlay>> m_borders;  ///< of each pattern
};
