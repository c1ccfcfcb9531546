#pragma once

#include <functional>

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "foundation/dispatch/dispatch.h"

class xCrownBridgeAbutmentsParams;
class xShrinkingAbutmentsWidget;

/// The planes that cut an anatomical abutment off: their part of its panel, and their handles.
class FlatTopsList : public qv::enable_dispatch_t {
public:
    struct Access {
        std::function<abutments::Plan()> plan;      ///< of the abutment that is worked on
        std::function<abutments::FlatTop()> start;  ///< a new plane
        /// As one step of undo. Show follows.
        std::function<void(const QString& what, const abutments::Plan& plan)> change;
    };
    FlatTopsList(xCrownBridgeAbutmentsParams& params, Access access);
    /// Null: another tool is on, which has no such handles.
    void Show(xShrinkingAbutmentsWidget* tool);

private:
    void ShowHandles(xShrinkingAbutmentsWidget& tool, const abutments::Plan& plan, const std::vector<bool>& hidden);
    void Set(const QString& what, std::vector<abutments::FlatTop> planes);
    void Add();
    void Remove(int plane);
    void Choose(int plane);

    xCrownBridgeAbutmentsParams& m_params;
    const Access m_access;
    const bool m_withList;
};
