#pragma once

#include <vtkBillboardTextActor3D.h>
#include <vtkSmartPointer.h>

#include <QString>
#include <vector>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/ml/vec3.h"

/// Texts beside places, in the space view unless another one is told. They keep their size and face the viewer,
/// wherever the camera goes. A part for tools.
class ToolLabels {
public:
    struct Label {
        QString text;
        ml::vec3d place;  ///< in the world
        xColor color = xGlobalSettings::AnnotationColor;
        bool centred = false;  ///< on the place instead of beside it
        bool operator==(const Label&) const = default;
    };

    /// Whether a pixel of the view lies on the text, or at most `around` pixels beside it.
    static bool IsAt(const Label& label, int x, int y, const class xViewWidget& view, double around = 0);

    ToolLabels() = default;
    ~ToolLabels();
    ToolLabels(const ToolLabels&) = delete;
    ToolLabels& operator=(const ToolLabels&) = delete;

    void Show(const std::vector<Label>& labels);
    /// They come there with its next repaint.
    void SetViewMode(TViewMode mode);
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    void Leave() const;

    TViewMode m_mode = TViewMode::View3D;
    std::vector<vtkSmartPointer<vtkBillboardTextActor3D>> m_actors;
    std::vector<xView*> m_views;
};
