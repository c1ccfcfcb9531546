#pragma once

#include <functional>

#include "VexelView/panorama/TCurveSource.h"
#include "VexelView/views/TPresenterWindow2D.h"

/// Stands the sections of a cross-section window across a curve.
class TCrossSectionFunction : public CrossSectionPath {
public:
    /// `source` answers with the curve of the moment, or null; then there is no path.
    explicit TCrossSectionFunction(std::function<const TCurveSource*()> source) : m_source(std::move(source)) {}

    ViewPlane GetCrossImageVectors(const VolumePoint& origin, double offset) const override;
    Place GetPlace(const VolumePoint& origin) const override;

private:
    std::function<const TCurveSource*()> m_source;
};
