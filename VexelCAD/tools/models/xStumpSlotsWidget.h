#pragma once

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"

/// Traces the margin lines of prepared teeth, and tells beside each stump whether it becomes a die. A click there
/// changes that.
class xStumpSlotsWidget : public xMarginLinesWidget {
public:
    static constexpr TTool Kind{108};
    struct Stump {
        int tooth;
        ml::vec3d place;  ///< in the world
        bool getsDie;
    };

    explicit xStumpSlotsWidget(xMeshLabel* scan) : xMarginLinesWidget(scan) { m_parts.Add(m_names); }

    void SetStumps(std::vector<Stump> stumps);
    std::function<void(int tooth, bool getsDie)> Chosen;

    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    std::vector<Stump> m_stumps;
    ToolLabels m_names;
};
