#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"

class xViewLayout;

/// Gives a tool an arrangement of the views with some of its own, and the user his arrangement back.
class xMementoViewLayout {
public:
    xMementoViewLayout() = default;
    ~xMementoViewLayout() { Restore(); }
    xMementoViewLayout(const xMementoViewLayout&) = delete;
    xMementoViewLayout& operator=(const xMementoViewLayout&) = delete;

    /// `views`: those that are made for it, each with the one from whose camera it begins. Does nothing while applied.
    void Apply(TViewLayout layout, std::vector<std::pair<TViewMode, TViewMode>> views);
    void UpdateCameras() const;
    void Restore();

private:
    static xViewLayout* GetLayout();

    std::optional<TViewLayout> m_saved;
    std::vector<std::pair<TViewMode, TViewMode>> m_views;
};
