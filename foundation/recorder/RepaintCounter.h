#pragma once

/// A view that draws with VTK or OpenGL has one of these and reports each repaint to it. During a replay
/// the next input then waits until the view shows what the last one changed. For the GUI thread.
class RepaintCounter {
public:
    RepaintCounter() = default;
    ~RepaintCounter() { Forget(); }
    RepaintCounter(const RepaintCounter&) = delete;
    RepaintCounter& operator=(const RepaintCounter&) = delete;

    /// The view will draw itself anew.
    void Asked();
    /// The scene is drawn, into a buffer.
    void Rendered();
    /// That picture is on the screen.
    void Shown();
    /// Nothing more will come, for instance because the view was hidden.
    void Forget();

    /// Begins anew with zero.
    static void Reset();

private:
    long long m_unrendered = 0, m_unshown = 0;  ///< numbers of the repaints that are still awaited; 0: none
};
