#pragma once

class QPainter;
class xViewWidgetBase;

/// Something flat that is painted over a view's frames: a label, a line, a handle. It belongs to whoever made it
/// and must go before the view does; TViewEvent::Destroyed is the last moment. Many of them cost less than one
/// VTK actor each, and lines are smooth.
class ViewItem {
public:
    explicit ViewItem(xViewWidgetBase& view);
    virtual ~ViewItem();
    ViewItem(const ViewItem&) = delete;
    ViewItem& operator=(const ViewItem&) = delete;

    /// In device pixels. The picture's rows go down, display positions go up: `height` lies between them.
    virtual void Paint(QPainter& painter, int height) const = 0;

private:
    xViewWidgetBase& m_view;
};
