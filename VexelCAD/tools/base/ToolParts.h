#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/views/xToolInput.h"
#include "foundation/dispatch/dispatch.h"

/// What a tool is put together from: handles, curves, overlays, other tools. They are told what the tool is told. The
/// one added last is asked first, a hidden one never. Of handles that lie one before the other the nearest gets the
/// mouse. Who takes a press has it until the release. For the GUI thread.
class ToolParts : public xToolInput, private qv::enable_dispatch_t {
public:
    /// Members of the tool. Whatever draws gets the events of the views, whatever is an xToolInput those of the mouse.
    template <class... Parts>
    void Add(Parts&... members) {
        (Insert(std::shared_ptr<Parts>(std::shared_ptr<void>(), &members), false), ...);
    }
    /// Takes it over until Remove. `last`: all others are asked before it.
    template <class Part>
    Part* Own(std::unique_ptr<Part> part, bool last = false) {
        std::shared_ptr<Part> shared = std::move(part);
        Insert(shared, last);
        return shared.get();
    }
    /// Null is fine. One that was taken over goes once the current event is done, so that its own callback may do this.
    void Remove(const void* part);
    /// One that is off isn't asked, but goes on drawing.
    void SetActive(const void* part, bool active);

    void OnViewWidgetEvent(xView* view, TViewEvent event) const;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnEnter(xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    struct Entry {
        std::shared_ptr<void> part;
        xToolInput* input = nullptr;
        void (*draw)(void* part, xView* view, TViewEvent event) = nullptr;
        bool (*visible)(const void* part) = nullptr;
        bool active = true;
        bool IsAsked() const { return input && active && (!visible || visible(part.get())); }
    };

    template <class Part>
    void Insert(std::shared_ptr<Part> part, bool last) {
        Entry entry;
        if constexpr (std::is_base_of_v<xToolInput, Part>) entry.input = part.get();
        if constexpr (requires(Part & p, xView * view) { p.OnViewWidgetEvent(view, TViewEvent::Repaint); })
            entry.draw = [](void* p, xView* view, TViewEvent event) {
                static_cast<Part*>(p)->OnViewWidgetEvent(view, event);
            };
        if constexpr (requires(const Part& p) { p.IsVisible(); })
            entry.visible = [](const void* p) { return static_cast<const Part*>(p)->IsVisible(); };
        entry.part = std::move(part);
        m_entries.insert(last ? m_entries.begin() : m_entries.end(), std::move(entry));
    }
    /// Asks one after the other, until one has used the event.
    template <class Ask>
    xToolInput* FirstOf(Ask&& ask) const;
    template <class Ask>
    xToolInput* NearestOf(int x, int y, const xViewWidget* view, Ask&& ask) const;
    template <class Ask>
    static xToolInput* FirstOf(const std::vector<Entry>& entries, Ask&& ask);

    std::vector<Entry> m_entries;
    std::vector<std::shared_ptr<void>> m_leaving;
    xToolInput* m_left = nullptr;  ///< has the mouse
    xToolInput* m_right = nullptr;
};
