#pragma once

/// What a view tells those who draw into it.
enum class TViewEvent : int {
    Shown = 0,
    Hidden = 1,
    Repaint = 2,  ///< every object adds what the view lacks
    Closed = 3,   ///< the view is going away
    Rendered = Repaint,
    Destroyed = Closed,
};
