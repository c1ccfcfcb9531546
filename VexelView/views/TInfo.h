#pragma once

#include <QColor>
#include <QFont>
#include <QRect>
#include <QStringList>
#include <memory>
#include <unordered_map>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/TObject3D.h"

class ViewSprite;
class xViewWidgetBase;

/// The text that a plan object shows beside a point of itself, in every view where it is drawn.
class TInfo : public IxObjectInfo {
public:
    TInfo();
    ~TInfo() override;

    void SetNumblerOfLines(int count);  ///< all empty
    void SetText(const QString& text) override { SetText(text, 0); }
    void SetText(const QString& text, int line);  ///< ignored when there is no such line
    QString GetText(int line) const { return m_lines.value(line); }
    void SetGraphColor(const QColor&) override {}
    void SetColor(const QColor& color) { m_color = color; }
    void SetFont(const QFont& font) { m_font = font; }
    void SetVisible(bool visible) { m_visible = visible; }
    bool IsVisible() const { return m_visible; }
    /// Lines, colour and place of another label.
    void GetCopy(const TInfo& other);

    /// The upper left corner of the text, in volume units.
    void SetPosition3D(const VolumePoint& anchor) { m_anchor = anchor; }
    VolumePoint GetPosition3D() const { return m_anchor; }
    /// By device pixels in a view, y upwards.
    void Move(int dx, int dy, xViewWidgetBase* view);

    /// Brings the text in a view up to date.
    void DrawSender(xViewWidgetBase* view);
    /// Takes it out again; also when the view goes.
    void Remove(xViewWidgetBase* view);
    /// Where it stands in a view that shows it, in device pixels with y upwards.
    QRect Rect(xViewWidgetBase* view) const;
    bool MouseOn(int x, int y, xViewWidgetBase* view) const { return m_visible && Rect(view).contains(x, y); }

private:
    QStringList m_lines;
    QColor m_color = Qt::white;
    QFont m_font;
    VolumePoint m_anchor;
    bool m_visible = true;
    std::unordered_map<xViewWidgetBase*, std::unique_ptr<ViewSprite>> m_sprites;
};
