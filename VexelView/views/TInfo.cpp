/*
 * Keeps a label's lines, colour and anchor once and draws them through one sprite per view.
 * DrawSender creates or refreshes the sprite, and Rect works out its area afresh from the anchor
 * and the sprite's size.
 */
#include "VexelView/views/TInfo.h"

#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"

TInfo::TInfo() : m_font(ViewFont(14)) {}

TInfo::~TInfo() = default;

void TInfo::SetNumblerOfLines(int count) {
    m_lines.clear();
    for (int i = 0; i < count; ++i) m_lines << QString();
}

void TInfo::SetText(const QString& text, int line) {
    if (line >= 0 && line < m_lines.size()) m_lines[line] = text;
}

void TInfo::GetCopy(const TInfo& other) {
    m_color = other.m_color;
    m_anchor = other.m_anchor;
    // The font and the visibility stay this label's own.
    m_lines = other.m_lines;
}

QRect TInfo::Rect(xViewWidgetBase* view) const {
    const auto found = m_sprites.find(view);
    if (found == m_sprites.end()) return {};
    const DisplayPoint at = view->WorldToDisplay(m_anchor);
    const ViewSprite& sprite = *found->second;
    // The anchor is the upper left corner and y runs upwards, so an anchor at 100 with a height of
    // 30 gives 70.
    return {int(at.v[0]), int(at.v[1]) - sprite.Height(), sprite.Width(), sprite.Height()};
}

void TInfo::Move(int dx, int dy, xViewWidgetBase* view) {
    const DisplayPoint at = view->WorldToDisplay(m_anchor);
    m_anchor = view->DisplayToWorld(at.v[0] + dx, at.v[1] + dy);
}

void TInfo::DrawSender(xViewWidgetBase* view) {
    std::unique_ptr<ViewSprite>& sprite = m_sprites[view];
    if (!sprite) sprite = std::make_unique<ViewSprite>(*view);
    // The text comes first, because Rect needs the sprite's new size.
    sprite->SetText(m_lines.join('\n'), m_font, m_color);
    const QRect rect = Rect(view);
    sprite->SetPosition(rect.x(), rect.y());
    sprite->SetVisible(m_visible && !m_lines.join(QString()).isEmpty());
}

void TInfo::Remove(xViewWidgetBase* view) {
    m_sprites.erase(view);
}
