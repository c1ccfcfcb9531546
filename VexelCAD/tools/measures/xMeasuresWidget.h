#pragma once

#include <QObject>
#include <map>
#include <memory>

#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"
#include "foundation/dispatch/dispatch.h"

class QPainter;

/// Shows the document's measurements in its views. The user places new ones by clicks on the objects, or on a slice,
/// and drags their handles and texts, beside whatever tool is on. With Shift a whole measurement moves in space, with
/// Control it is laid flat before the viewer. Made while the CAD module is loaded, and gone before it is unloaded.
class xMeasuresWidget : public QObject, public qv::enable_dispatch_t, private xToolInput {
public:
    explicit xMeasuresWidget(QObject* parent);
    ~xMeasuresWidget() override;

    /// The next clicks place one, until it is whole, a tool is started or Escape is pressed.
    void AddMeasure(TCADObjectType type);
    bool IsActive() const { return m_new.has_value(); }

private:
    struct Hit {
        int id = -1, handle = -1;
        bool operator==(const Hit&) const = default;
    };
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

    static Hit Find(int x, int y, const xViewWidget& view);
    void Drag(int x, int y, int lastX, int lastY, TModifierKeys keys, const xViewWidget& view) const;
    /// What was clicked, and the place under the mouse.
    xMeasure GetNew() const;
    void Finish();
    void Cancel();
    void Paint(QPainter& painter, const xViewWidget& view) const;
    void PaintHint(QPainter& painter, const xViewWidget& view) const;
    void UpdateBodies();
    static void UpdateViews();

    std::optional<xMeasure> m_new;  ///< that is being placed
    std::vector<ml::vec3f> m_clicks;
    std::optional<ml::vec3f> m_next;
    bool m_pressed = false;
    QPoint m_right;
    xView* m_under = nullptr;  ///< the view that has the mouse
    Hit m_hovered, m_dragged;
    std::vector<xMeasure> m_before;  ///< the drag
    struct Body {
        xMeasure measure;
        ToolActors actors{TRenderingLayer::Scene};
    };
    std::map<int, std::unique_ptr<Body>> m_bodies;
};
