#pragma once

#include "VexelCAD/tools/area/TeethOutlines.h"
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
    /// Where each tooth stands: its body, and the way out of the gum.
    void SetTeeth(const std::vector<std::pair<xPolyData*, ml::vec3d>>& teeth) { m_outlines.Set(*m_object, teeth); }
    std::function<void()> GenerateBase, DeleteBase;
    /// Contours at another height on the teeth are wanted, in place of those that are there.
    std::function<void(float height, int smoothness)> Propose;

    QString GetLabel() const override { return QObject::tr("Gingiva Base"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    /// A contour under the mouse is the one that it draws.
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    void Add(const std::vector<ml::vec3f>& points);
    void Remove(int from, int count);
    /// The one that the mouse draws.
    void Select(int contour);

    xGingivaBaseParams m_params;
    std::vector<xCurveOnSurfaceWidget*> m_curves;
    TeethOutlines m_outlines;
    int m_active = -1;
    bool m_drags = false;
};

/// Lets the input mode make it.
void RegisterGingivaTools();
