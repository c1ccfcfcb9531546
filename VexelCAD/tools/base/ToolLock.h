#pragma once

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"

/// While it lives, nobody switches that layer's tool off: for work behind a tool's own progress window.
class ToolLock {
public:
    explicit ToolLock(TToolLayer layer) : m_layer(layer), m_locked(xDocument::GetInputMode()->LockTool(layer)) {}
    ~ToolLock() {
        if (m_locked) xDocument::GetInputMode()->UnlockTool(m_layer);
    }
    ToolLock(const ToolLock&) = delete;
    ToolLock& operator=(const ToolLock&) = delete;

private:
    const TToolLayer m_layer;
    const bool m_locked;
};
