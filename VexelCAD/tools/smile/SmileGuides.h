#pragma once

#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"

/// Draws guides: as lines over the photograph in its own view, and as thin planes in the view of space. A part for
/// tools.
class SmileGuides {
public:
    SmileGuides();

    /// One of them, or none below 0, is drawn thicker.
    void Show(const std::vector<xSmileDesignHelperPrimitive>& guides, int hovered = -1);
    const std::vector<xSmileDesignHelperPrimitive>& GetShown() const { return m_guides; }
    /// Only then there are planes and handles, which are in the way where teeth are arranged.
    void SetEdited(bool edited);
    void SetVisibility(bool visible);
    bool IsVisible() const { return m_visible; }
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    struct Shape {
        vtkNew<vtkPolyData> lines, balls, planes;
    };

    std::vector<xSmileDesignHelperPrimitive> m_guides;
    std::vector<std::unique_ptr<Shape>> m_shapes;
    ToolActors m_lines{TRenderingLayer::SmileDesignOverlay}, m_planes;
    ToolLabels m_labels;
    bool m_edited = false, m_visible = true;
};
