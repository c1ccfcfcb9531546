#pragma once

/// Says whether volumes may be computed on the graphics card. Nothing sets a back end yet, so the processor does it
/// all; work that needs too much memory for a card disables it for its time.
class xGPUAccelerators {
public:
    bool IsValid() const { return GetBackend() != 0; }
    int GetBackend() const { return m_disabled ? 0 : m_backend; }
    bool IsDisabled() const { return m_disabled; }
    void Disable() { m_disabled = true; }
    void Enable() { m_disabled = false; }
    void InvalidateBackend() {
        m_backend = 0;
        m_disabled = false;
    }

private:
    bool m_disabled = false;
    int m_backend = 0;
};
