#pragma once

#include <QPointer>
#include <QWidget>
#include <map>
#include <memory>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/views/xDataset.h"
#include "VexelCAD/views/xViewWidget.h"

class xDentalCurve;

/// The numbers of the arrangements: which views are shown, and how large.
namespace xViewLayouts {
enum : int {
    View3D = 0,
    Coronal = 1,
    Sagittal = 2,
    Axial = 3,
    Panorama = 4,
    Stacked = 5,            ///< space beside three slices
    Quarters = 6,           ///< all four alike
    SpaceOverPanorama = 7,  ///< and three small slices
    SlicesOnly = 8,         ///< the axial slice beside the two others
    Large3D = 9,            ///< space, and three small slices
    TwoSlices = 10,
    CoronalOverPanorama = 11,  ///< beside space
    Registration = 12,         ///< two views of space: what objects are matched to, and what moves
    RegistrationAtPanel = 16,  ///< the same where a tool's panel lies over the first one
    SmileSetup = 17,           ///< space, and beside it the patient's face
};
/// In the order of their frames; empty for numbers without an arrangement.
std::vector<TViewMode> GetVisibleWidgets(TViewLayout layout);
/// A view's place in an area of that size; empty when the arrangement hasn't got it. `gap` lies between neighbours.
QRect GetPlace(TViewLayout layout, TViewMode mode, QSize area, int gap);
}  // namespace xViewLayouts

/// All views of the document, in a widget that the page places. Views exist from the start; those that an arrangement
/// lacks are hidden.
class xViewLayout : public xScene, private IxResliceChangeEvent {
public:
    /// The dataset may be null; it has to outlive the views. The widget is the parent's, but goes with this.
    xViewLayout(QWidget* parent, xDataset* dataset);
    ~xViewLayout() override;

    QWidget* GetWidget() const { return m_area; }
    TViewLayout GetViewLayout() const { return m_layout; }
    void SetViewLayout(TViewLayout layout);
    /// Shows one view alone, or with the same view again the arrangement.
    void ToggleFullScreen(TViewMode mode);
    /// A view in space that only some arrangements have, until it is destroyed. One that is there already stays.
    void CreateViewWidget(TViewMode mode);
    void DestroyViewWidget(TViewMode mode);
    /// Puts what the window offers into a view that came later.
    std::function<void(xViewWidget&)> Dress;
    xViewWidget* GetViewWidget(TViewMode mode) const;
    /// Adds the panorama, which arrangements lack until then. Beside it the axial slice shows the curve in that colour.
    /// Needs a dataset.
    void SetDentalCurve(const xDentalCurve& curve, double height, const QColor& color);
    /// In the world; empty without a panorama.
    const std::vector<ml::vec3d>& GetDentalCurve() const { return m_dentalCurve; }

    /// One that stands elsewhere, in a place of its own, for as long as it exists.
    void AddView(xViewWidget* view) { m_others.emplace_back(view); }

    std::vector<xView*> GetViews() const override;
    xView* GetView(TViewMode mode) const override { return GetViewWidget(mode); }
    xView* FindView(vtkProp* actor) const override;
    bool RemoveActor(vtkProp* actor) override;
    void SceneRepaint(bool resetCamera, const TViewTarget& target,
                      const std::function<void(xView*, TViewEvent)>& callback) override;
    void SceneRefresh(const TViewTarget& target) override;
    void SceneReset(double zoom, const TViewTarget& target) override;
    void SceneReset(const double* bounds, const TViewTarget& target) override;
    void SceneLock(bool lock, const TViewTarget& target) override;
    void SetSceneRenderQuality(TRenderQuality quality, const TViewTarget& target) override;
    void SetUpdateEnabled(bool enabled) override;

private:
    class Area;
    void Take(TViewMode mode, xViewWidget* view);
    std::vector<xViewWidget*> GetAll() const;
    template <class F>
    void ForEach(const TViewTarget& target, F&& f) const;
    void Arrange();
    void OnMPRPlaneChange(IxResliceChangeEvent*, int) override {}
    void OnMPROriginChange(IxResliceChangeEvent*) override {}
    void OnDentalCurveChange(IxResliceChangeEvent*) override {}
    void OnDentalPlaneChange(IxResliceChangeEvent*, int) override {}
    void OnDentalOriginChange(IxResliceChangeEvent*) override {}
    void OnOriginChange(IxResliceChangeEvent*) override {}
    void OnEnableDisableRotations(IxResliceChangeEvent*, bool enabled) override;

    QPointer<QWidget> m_area;
    xDataset* const m_dataset;
    std::map<TViewMode, QPointer<xViewWidget>> m_views;
    std::vector<QPointer<xViewWidget>> m_others;
    std::vector<ml::vec3d> m_dentalCurve;
    QColor m_dentalCurveColor;
    TViewLayout m_layout = TViewLayout(xViewLayouts::Stacked);
    std::optional<TViewMode> m_alone;
    bool m_enabled = true;
};
