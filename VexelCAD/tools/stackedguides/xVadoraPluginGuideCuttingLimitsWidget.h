#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/repair/SplineHandles.h"

/// Moves the two places where guides end at the back. They are the ends of a line through the implants, and the views
/// show how far they are from the outermost of these.
class xVadoraPluginGuideCuttingLimitsWidget : public xWidget {
public:
    static constexpr TTool Kind{171};

    explicit xVadoraPluginGuideCuttingLimitsWidget(xMeshLabel*);

    /// Gets the line after each drag.
    std::function<void(const std::vector<ml::vec3d>&)> Keep;
    /// `up`: the ends move across it.
    void SetLine(const std::vector<ml::vec3d>& line, const ml::vec3d& up);
    /// Bodies that the line leads through. They are clear meanwhile.
    void LookThrough(const std::vector<xMeshLabel*>& bodies);

    QString GetLabel() const override { return QObject::tr("Guide Cutting Limits"); }

private:
    std::optional<ml::vec3d> Slide(int point, int x, int y, xViewWidget* view) const;
    void ShowLengths();
    void Take();

    std::vector<std::unique_ptr<BorrowedLook>> m_clear;
    SplineHandles m_line;
    ToolLabels m_lengths;
    std::vector<ml::vec3d> m_known;
    ml::vec3d m_up{0, 0, 1};
};
