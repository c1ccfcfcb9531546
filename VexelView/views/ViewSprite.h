#pragma once

#include <QColor>
#include <QFont>
#include <QImage>
#include <QString>

#include "VexelView/views/ViewItem.h"

/// A picture that lies flat on a view, pixel for pixel, such as a label or a handle.
class ViewSprite : public ViewItem {
public:
    using ViewItem::ViewItem;

    void SetImage(const QImage& image) { m_image = image; }
    /// One or more lines with a dark rim, readable on bone and on air. Costs nothing while nothing changes.
    void SetText(const QString& text, const QFont& font, const QColor& color);
    int Width() const { return m_image.width(); }
    int Height() const { return m_image.height(); }

    /// Lower left corner, in device pixels of the view.
    void SetPosition(double x, double y) { m_x = x, m_y = y; }
    void SetVisible(bool visible) { m_visible = visible; }

    void Paint(QPainter& painter, int height) const override;

private:
    QImage m_image;
    QString m_text;
    QFont m_font;
    QColor m_color;
    double m_x = 0, m_y = 0;
    bool m_visible = false;
};

enum class ViewText { Any, Measurement };
/// The type on the views, in device pixels of the design: Roboto, unless the user's settings name another, in the
/// proportion that they give.
QFont ViewFont(int pixels, bool bold = false, ViewText text = ViewText::Any);
