#pragma once

#include <functional>
#include <utility>

#include "VexelCAD/document/observers/xUndoStack.h"

/// Exchanges a part of a tool's state with what it was before an edit.
template <class State>
class SwapUndo : public xWidgetUndo {
public:
    SwapUndo(State& now, State before, std::function<void()> changed)
        : m_now(now), m_other(std::move(before)), m_changed(std::move(changed)) {}
    void OnUndo() override {
        std::swap(m_now, m_other);
        m_changed();
    }
    void OnRedo() override { OnUndo(); }

private:
    State& m_now;
    State m_other;
    std::function<void()> m_changed;
};
