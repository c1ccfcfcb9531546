#pragma once

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xArticulatorPlacementParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AverageManualAdjustments, QObject::tr("Average Fitting"), 0)
    PARAM_BUTTON(DefineAverageLandmarks, QObject::tr("Define Average Landmarks"), 1)
    PARAM_BUTTON(ManualAdjustments, QObject::tr("Manual Adjustments"), 2)
    PARAM_BUTTON(DefineOcclusalPlane, QObject::tr("Define Occlusal Plane"), 3)
};

/// Places an articulator against the scans of the jaws: by handles around the plane in which teeth meet, or around the
/// triangle from the condyles to the front teeth, or by three places on the teeth. Whoever starts it calls Begin.
class xArticulatorPlacementWidget : public xWidget {
public:
    static constexpr TTool Kind{118};
    enum class TMode { ManualAdjustments, AverageManualAdjustments, DefineOcclusalPlane, DefineAverageLandmarks };

    xArticulatorPlacementWidget();

    /// `parts` follow the handles, and the user clicks on `scans`; both are numbers of objects.
    void Begin(std::shared_ptr<const xArticulatorLibrary> articulator, std::vector<int> parts, std::vector<int> scans);
    /// Once it stands elsewhere in the patient.
    std::function<void(const teeth::ToothPose& place)> Placed;

    QString GetLabel() const override { return QObject::tr("Placement"); }
    TWidgetParams GetParams() override { return {{"Append", &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    bool IsClicking() const { return m_mode != TMode::ManualAdjustments && m_mode != TMode::AverageManualAdjustments; }
    void SetMode(TMode mode);
    void ShowGuide();
    void ShowPlaces();
    std::optional<ml::vec3d> Pick(int x, int y, xViewWidget* view);
    void MoveParts(const teeth::ToothPose& by) const;
    void Place(const teeth::ToothPose& place);
    void PlaceByPlaces();

    xArticulatorPlacementParams m_params;
    std::shared_ptr<const xArticulatorLibrary> m_articulator;
    std::vector<int> m_followers, m_scans;
    TMode m_mode = TMode::DefineOcclusalPlane;
    std::shared_ptr<xMeshLabel> m_guide;
    xMeshLabelTransformWidget* m_handles = nullptr;  ///< among the parts
    std::vector<ml::vec3d> m_places;
    int m_held = -1;  ///< the place that follows the mouse
    vtkNew<vtkPolyData> m_balls;
    ToolActors m_actors;
};
