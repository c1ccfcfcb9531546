#pragma once

#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMeasuresParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Color, QObject::tr("Change Color"), 0)
    PARAM_BUTTON(Delete, QObject::tr("Delete Measure"), 1)
};

/// Measures between places that the user clicks on the objects in space, or writes something beside them. Ends of
/// measurements that are there can be dragged to other places. It goes on until it is closed.
class xMeasuresWidget : public xWidget {
public:
    static constexpr TTool Kind{341};

    explicit xMeasuresWidget(TCADObjectType type);
    /// On top of whatever tool is on.
    static void Start(TCADObjectType type);

    bool IgnoreUndoWidget() const override { return true; }
    QString GetLabel() const override;
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    struct End {
        std::size_t measure, point;
    };
    std::optional<End> FindEnd(int x, int y, const xViewWidget& view) const;
    void Show(std::optional<ml::vec3d> next = {});
    /// Adds what was placed.
    void Finalize();
    void ChooseColor();
    void Delete();

    xMeasuresParams m_params;
    xMeasure m_measure;  ///< that is being placed
    int m_last = -1;     ///< the one that was placed or dragged last
    std::optional<End> m_dragged;
    std::vector<xMeasure> m_before;  ///< the drag
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_actors{TRenderingLayer::Overlay};
};

void RegisterMeasureTools();
