#pragma once

#include <array>

#include "VexelCAD/library/segmentation/ToothSeparation.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/params/declare.h"

class xArticulatorExclusionAreasParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Maxilla, QObject::tr("Maxilla"), 0)
    PARAM_BUTTON(Mandible, QObject::tr("Mandible"), 1)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 5, 1, 15, 0.5f, 2)
    PARAM_BUTTON(Clear, QObject::tr("Clear"), 3)
};

/// Paints on the scans what doesn't count when the jaws meet in an articulator, such as prepared teeth, which can also
/// be clicked on. Whoever starts it calls Begin.
class xArticulatorExclusionAreasWidget : public xWidget {
public:
    static constexpr TTool Kind{121};
    /// For each point of the lower and the upper scan below 0 where it is painted; empty: nowhere.
    using Areas = std::array<std::vector<float>, 2>;

    xArticulatorExclusionAreasWidget();

    void Begin(const std::array<int, 2>& scans, const Areas& areas);
    std::function<void(const Areas& areas)> Changed;

    /// The scan without what is painted.
    static std::shared_ptr<xPolyData> WhatCounts(std::shared_ptr<xPolyData> scan, const std::vector<float>& painted);

    QString GetLabel() const override { return QObject::tr("Exclusion Areas"); }
    TWidgetParams GetParams() override { return {{"Append", &m_params, false, false}}; }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Open(std::size_t jaw);
    void Keep();
    /// Excludes it, or takes that back.
    void SwitchTooth(const ml::vec3d& place);
    bool FindTeeth(xPolyData& scan);

    xArticulatorExclusionAreasParams m_params;
    std::array<int, 2> m_scans{-1, -1};
    Areas m_areas;
    std::array<ToothLabels, 2> m_teeth;  ///< once the first was clicked
    std::size_t m_jaw = 0;
    xAreaSelectionWidget* m_brush = nullptr;  ///< among the parts
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;
};
