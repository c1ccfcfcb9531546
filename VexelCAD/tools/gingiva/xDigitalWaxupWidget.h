#pragma once

#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/gingiva/xGingivaBaseParams.h"

/// Draws the contours on a jaw within which gum is to grow, one for each gap. Who starts it grows the gum.
class xDigitalWaxupWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{85};
    using Contours = std::vector<std::vector<ml::vec3f>>;

    explicit xDigitalWaxupWidget(xMeshLabel* jaw);

    /// `made`: the gum is there already, and its contours aren't shown.
    void Show(const Contours& contours, bool made);
    /// Without those that are empty.
    Contours GetContours() const;
    xGingivaBaseParams& GetBaseParams() { return m_params; }
    std::function<void()> GenerateBase, DeleteBase;

    QString GetLabel() const override { return QObject::tr("Gingiva Base"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Add(const std::vector<ml::vec3f>& points);
    void Remove(int from, int count);
    /// The one that the mouse draws.
    void Select(int contour);

    xGingivaBaseParams m_params;
    std::vector<xCurveOnSurfaceWidget*> m_curves;
    int m_active = -1;
};

/// Lets the input mode make it.
void RegisterGingivaTools();
