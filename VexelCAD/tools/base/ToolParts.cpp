/*
 * Hands a tool's view and input events on to its parts. Input goes through a copy of the entries,
 * last added first, until a part uses the event; drawing follows the list itself. Moves and left
 * presses first have the handles sorted by distance. m_left and m_right remember who took a press,
 * so that its release gets back there.
 */
#include "VexelCAD/tools/base/ToolParts.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"

void ToolParts::Remove(const void* part) {
    const auto entry = std::ranges::find_if(m_entries, [part](const Entry& e) { return part && e.part.get() == part; });
    if (entry == m_entries.end()) return;
    // A removed part must not get the rest of a drag.
    for (xToolInput** const holder : {&m_left, &m_right})
        if (*holder == entry->input) *holder = nullptr;
    // The part may be in the middle of its own callback, so it is kept alive until the dispatched
    // call. For a member of the tool this pointer owns nothing.
    m_leaving.push_back(std::move(entry->part));
    m_entries.erase(entry);
    dispatch([this] {
        m_leaving.clear();
        if (xDocumentState* const state = xDocumentContext::Get().state) state->SceneRefresh();
    });
}

// A part that already has the left button keeps getting moves and the release, even when it is
// switched off meanwhile.
void ToolParts::SetActive(const void* part, bool active) {
    for (Entry& entry : m_entries)
        if (entry.part.get() == part) entry.active = active;
}

// The copies share ownership, so a part removed during the round stays alive until its end and may
// still be asked.
template <class Ask>
xToolInput* ToolParts::FirstOf(Ask&& ask) const {
    // Those that are asked may add and remove parts.
    return FirstOf(std::vector<Entry>(m_entries.rbegin(), m_entries.rend()), ask);
}

template <class Ask>
xToolInput* ToolParts::FirstOf(const std::vector<Entry>& entries, Ask&& ask) {
    for (const Entry& entry : entries)
        if (entry.IsAsked() && ask(*entry.input)) return entry.input;
    return nullptr;
}

/// Handles under the mouse change places among themselves; all others stay in their order.
template <class Ask>
xToolInput* ToolParts::NearestOf(int x, int y, const xViewWidget* view, Ask&& ask) const {
    std::vector<Entry> entries(m_entries.rbegin(), m_entries.rend());
    std::vector<std::pair<double, Entry>> handles;
    std::vector<Entry*> places;
    // Parts that are off, hidden or without a finite distance are left out here and so keep their
    // place.
    for (Entry& entry : entries)
        if (const double away = entry.IsAsked() ? entry.input->GetCameraDistance(x, y, view) : HUGE_VAL;
            std::isfinite(away)) {
            handles.emplace_back(away, entry);
            places.push_back(&entry);
        }
    // Stable, so that of equally near handles the one added later still comes first.
    std::ranges::stable_sort(handles, {}, &std::pair<double, Entry>::first);
    // Deals the sorted handles out to the places that handles had. If A at distance 5, B without a
    // distance and C at distance 2 were to be asked in this order, it becomes C, B, A.
    for (std::size_t i = 0; i < places.size(); ++i) *places[i] = handles[i].second;
    return FirstOf(entries, ask);
}

void ToolParts::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    for (const Entry& entry : m_entries)
        if (entry.draw) entry.draw(entry.part.get(), view, event);
}

bool ToolParts::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_left) return m_left->OnMouseMove(x, y, lastX, lastY, keys, view);
    // The callback returns false throughout, so the round goes on after a part has used the move
    // and the others can drop their highlight.
    bool used = false;
    NearestOf(x, y, view, [&](xToolInput& part) {
        // Only one thing under the mouse lights up.
        if (used)
            part.OnLeave(view);
        else
            used = part.OnMouseMove(x, y, lastX, lastY, keys, view);
        return false;
    });
    return used;
}

bool ToolParts::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_left = NearestOf(x, y, view, [&](xToolInput& part) { return part.OnMouseLeftBeginDrag(x, y, keys, view); });
    return m_left;
}

bool ToolParts::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Cleared before the call, so that the part no longer holds the mouse while it handles the
    // release.
    if (xToolInput* const part = std::exchange(m_left, nullptr)) return part->OnMouseLeftEndDrag(x, y, keys, view);
    // Without a holder the release is offered to all parts, unlike that of the right button, which
    // is then ignored.
    return FirstOf([&](xToolInput& part) { return part.OnMouseLeftEndDrag(x, y, keys, view); });
}

bool ToolParts::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_right = FirstOf([&](xToolInput& part) { return part.OnMouseRightBeginDrag(x, y, keys, view); });
    return m_right;
}

bool ToolParts::OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    xToolInput* const part = std::exchange(m_right, nullptr);
    return part && part->OnMouseRightEndDrag(x, y, keys, view);
}

bool ToolParts::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    return FirstOf([&](xToolInput& part) { return part.OnMouseWheel(steps, keys, view); });
}

bool ToolParts::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    return FirstOf([&](xToolInput& part) { return part.OnKeyPress(key, autoRepeat, keys, view); });
}

bool ToolParts::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    return FirstOf([&](xToolInput& part) { return part.OnKeyRelease(key, autoRepeat, keys, view); });
}

void ToolParts::OnEnter(xViewWidget* view) {
    // The false after the comma lets every part that is on and visible hear of it.
    FirstOf([&](xToolInput& part) { return part.OnEnter(view), false; });
}

void ToolParts::OnLeave(xViewWidget* view) {
    FirstOf([&](xToolInput& part) { return part.OnLeave(view), false; });
}
