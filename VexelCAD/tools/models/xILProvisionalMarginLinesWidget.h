#pragma once

#include <map>

#include "VexelCAD/library/dies/xMarginLineExtrusion.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Shows what a printed model leaves free above its implants. A press beside an implant leads its circle through that
/// place, and a drag widens it.
class xILProvisionalMarginLinesWidget : public xWidget {
public:
    static constexpr TTool Kind{68};
    struct Circle {
        ml::frame implant;  ///< in the world, with the platform at 0 and z out of the bone
        TMarginLineExtrusionParams shape;
    };

    explicit xILProvisionalMarginLinesWidget(xMeshLabel*);

    /// By their teeth.
    void Show(std::map<int, Circle> circles);
    /// The user has set the diameter of that tooth's circle.
    std::function<void(int tooth, float diameter)> Placed;

    QString GetLabel() const override { return QObject::tr("Margin line"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Draw();

    std::map<int, Circle> m_circles;
    int m_held = 0;  ///< the tooth
    vtkNew<vtkPolyData> m_bodies, m_lines;
    ToolActors m_shapes, m_marks{TRenderingLayer::Overlay};
};
