#pragma once

#include <QPointF>
#include <optional>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/xViewWidgetBase.h"

/// The values that a view's slice shows, one pixel a volume unit. Good until the view changes.
class SliceReader {
public:
    explicit SliceReader(xViewWidgetBase& view) : m_view(view), m_slice(view.UpdateSliceData()) {}

    /// The pixel that shows a place of the view's scene.
    QPointF Pixel(const VolumePoint& scene) const;
    /// Nothing outside the slice.
    std::optional<int> At(int column, int row) const {
        if (!m_slice || column < 0 || row < 0 || column >= m_slice->Width || row >= m_slice->Height)
            return std::nullopt;
        return m_slice->Values[std::size_t(row) * m_slice->Width + column];
    }

private:
    xViewWidgetBase& m_view;
    const xViewWidgetBase::SliceData* m_slice;
};
